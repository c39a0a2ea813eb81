import { addCloudList } from '@/api/cloud'
import type { CloudFile } from '@/api/records/cloud'
import { isPictureName } from '@/app/files/fileNames'
import { extensionOf } from '@/app/files/upload'
import { topPage } from '@/app/navigation/pageStack'
import { hideLoading, showLoading } from '@/app/toasts'
import type { ChatClient, LocalFile } from '@/chat/client/types'
import { chooseCloudFiles } from '@/components/files/chooseCloudFiles'
import { useSignedIn } from '@/stores/signedIn'
import type { InputContext, Receiver } from '../input/inputContext'
import type { ChatFile } from '../chatFiles'
import { folderFields } from './chatFolder'
import { chatFilePayload } from './chatFilePayload'

/** Sends a message with a file, which is uploaded first if it is on the phone. */
const sendFile = ({ chat, sendMessage }: InputContext, record: ChatFile, file?: LocalFile) =>
  sendMessage((client: ChatClient, receiver: Receiver) => {
    const { userName = '' } = useSignedIn().user ?? {}
    const payload = chatFilePayload(record, { userName, ...chat })
    return client.createCustomMessage({ ...receiver, payload, needReadReceipt: true, file })
  })

/** Adds a missing extension. Some phones leave it out, but receivers recognize the type of a file by it. */
const withExtension = (file: File) =>
  /\.\w+$/.test(file.name) || !extensionOf(file)
    ? file
    : new File([file], `${file.name}.${extensionOf(file)}`, { type: file.type })

/** Returns the size of a picture as "_800x600", so that the chat can reserve space for it. */
const sizeSuffix = (url: string) =>
  new Promise<string>(resolve => {
    const picture = new Image()
    picture.onload = () => resolve(`_${picture.naturalWidth}x${picture.naturalHeight}`)
    picture.onerror = () => resolve('')
    picture.src = url
  })

/** Creates a URL for a file on this phone. Like the URL of the stored file, it ends with size and extension. */
async function localAddress(file: File, fileType: string) {
  const url = URL.createObjectURL(file)
  return `${url}#${isPictureName(file.name) ? await sizeSuffix(url) : ''}.${fileType}`
}

/** Sends files from the phone in their order. If one fails, the others are still sent. */
export async function sendFiles(input: InputContext, files: File[]) {
  let after: Promise<unknown> | undefined
  for (const file of files.map(withExtension)) {
    const fileType = /\.(\w+)$/.exec(file.name)?.[1] ?? ''
    const url = await localAddress(file, fileType)
    const record = { fileName: file.name, filePath: url, fileType, fileSize: file.size, fileId: '' }
    after = sendFile(input, record, { file, url, after })
  }
}

/** Lets the user choose files from the drive, starting in the chat's folder, and sends them. */
export async function sendCloudFiles(input: InputContext) {
  const page = topPage()
  void showLoading()
  const answer = await addCloudList(folderFields(input.chat)).finally(hideLoading)
  const folder = answer?.data.pkid
  // On another chat's page, the drive would look as if the files were sent there.
  if (page !== topPage()) return
  const files = await chooseCloudFiles({ type: 4, pkid: folder ?? 0 })
  for (const file of files ?? []) void sendFile(input, toChatFile(file, folder))
}

/** Only files from the chat's folder keep their id. Others, except for pictures, get one from `addToChatFolder`. */
function toChatFile({ pkid, parentPkid, ...file }: CloudFile, folder?: string): ChatFile {
  const { fileShowName: fileName, fileUrl: filePath, fileType, fileSize } = file
  const isInChatFolder = String(parentPkid) === String(folder)
  return { fileName, filePath, fileType, fileSize, fileId: isInChatFolder ? pkid : '' }
}
