import { effectScope } from 'vue'
import { uploadFileCloud } from '@/api/cloud'
import { isPictureName } from '@/app/files/fileNames'
import { retryUntilAnswered } from '@/app/requests/retryUntilAnswered'
import { changeData } from '@/chat/changeData'
import { EVENT, TYPES, type ChatMessage } from '@/chat/client/types'
import { onChat } from '@/chat/currentClient'
import { serverConfig } from '@/platform/settings'
import { localGet, localSave } from '@/platform/storage'
import { chatFileOf } from '../chatFiles'

/** Fields by which the drive identifies a chat's folder. It is created when first needed. */
export const folderFields = ({ to, isGroup }: { to: string; isGroup: boolean }) => ({
  listType: 4,
  cooperateType: isGroup ? 2 : 1,
  cooperateAuther: to,
})

/** Messages whose files are not in the chat's folder yet. Stored, to continue after a restart of the app. */
const storageKey = 'filesToList'
const getUnregistered = () => localGet<ChatMessage[]>(storageKey) ?? []

/**
 * Adds a sent file to the folder of its chat, and its new id to the message. By this id, everyone in the chat can
 * edit the file online. Skips pictures and files that are stored elsewhere.
 */
async function addToChatFolder(message: ChatMessage) {
  const file = chatFileOf(message)
  if (!file || file.fileId || isPictureName(file.filePath)) return
  const { pathname: filePath } = new URL(file.filePath, serverConfig.webViewUrl)
  if (!/^\/(files|folders)\//.test(filePath)) return
  const { fileName, fileType, fileSize } = file
  const { ID, to, conversationType } = message
  const otherUnregistered = () => getUnregistered().filter(other => other.ID !== ID)
  localSave(storageKey, [...otherUnregistered(), message])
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
    localSave(storageKey, otherUnregistered())
  }
}

export const registerFile = (message: ChatMessage) =>
  void addToChatFolder(message).catch(error => console.error('file of a chat', error))

/** Adds the file of each sent message to the folder of its chat, whichever page has sent the message. */
export function registerSentFiles() {
  getUnregistered().forEach(registerFile)
  effectScope(true).run(() => onChat(EVENT.MESSAGE_SENT, ({ data }) => data.forEach(registerFile)))
}
