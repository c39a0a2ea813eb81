import { effectScope } from 'vue'
import { uploadFileCloud } from '@/api/cloud'
import { isPictureName } from '@/app/files/fileNames'
import { retryUntilAnswered } from '@/app/requests/retryUntilAnswered'
import { changeData } from '@/chat/changeData'
import { EVENT, TYPES, type ChatMessage } from '@/chat/client/types'
import { onChat } from '@/chat/currentClient'
import { serverConfig } from '@/platform/settings'
import { localGet, localSave } from '@/platform/storage'
import { yunPanFile } from '../yunPan'

/** How the drive knows a chat: its folder is made when it is first needed. */
export const folderFields = ({ to, isGroup }: { to: string; isGroup: boolean }) => ({
  listType: 4,
  cooperateType: isGroup ? 2 : 1,
  cooperateAuther: to,
})

/** Messages whose files are still to be listed. They wait on the phone, also when the app ends. */
const key = 'filesToList'
const waiting = () => localGet<ChatMessage[]>(key) ?? []

/**
 * Lists a sent file in the folder of its chat and writes its place there into the message: by that, everyone
 * in the chat can edit it online. Pictures have no place, nor has what lies elsewhere.
 */
async function register(message: ChatMessage) {
  const file = yunPanFile(message)
  if (!file || file.fileId || isPictureName(file.filePath)) return
  const { pathname: filePath } = new URL(file.filePath, serverConfig.webViewUrl)
  if (!/^\/(files|folders)\//.test(filePath)) return
  const { fileName, fileType, fileSize } = file
  const { ID, to, conversationType } = message
  const others = () => waiting().filter(other => other.ID !== ID)
  localSave(key, [...others(), message])
  try {
    const listing = {
      ...folderFields({ to, isGroup: conversationType === TYPES.GROUP }),
      fileShowName: fileName,
      fileNickName: fileName,
      filePath,
      fileType,
      fileSize,
      sort: 1,
      message: ID,
    }
    const answer = await retryUntilAnswered(() => uploadFileCloud(listing, { quiet: true }))
    if (!answer) return
    const { pkid: fileId, filePath: sourceFile } = answer.data
    await changeData(message, { fileId, sourceFile })
  } finally {
    localSave(key, others())
  }
}

export const registerFile = (message: ChatMessage) =>
  void register(message).catch(error => console.error('file of a chat', error))

/** Also what is sent again after a refusal, from any page. */
export function registerSentFiles() {
  waiting().forEach(registerFile)
  effectScope(true).run(() => onChat(EVENT.MESSAGE_SENT, ({ data }) => data.forEach(registerFile)))
}
