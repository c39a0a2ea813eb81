import { addCloudList } from '@/api/cloud'
import type { CloudFile } from '@/api/records/cloud'
import { isPictureName } from '@/app/files/fileNames'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { extensionOf } from '@/app/files/upload'
import type { ChatClient, LocalFile } from '@/chat/client/types'
import { chooseCloudFiles } from '@/components/files/chooseCloudFiles'
import { useSignedIn } from '@/stores/signedIn'
import type { InputContext, Receiver } from '../input/inputContext'
import type { YunPanFile } from '../yunPan'
import { folderFields } from './chatFolder'
import { yunPanPayload } from './yunPanPayload'

/** Puts a file into the chat. One of the phone is uploaded by that. */
const deliver = ({ chat, deliver }: InputContext, record: YunPanFile, file?: LocalFile) =>
  deliver((client: ChatClient, receiver: Receiver) => {
    const { userName = '' } = useSignedIn().user ?? {}
    const payload = yunPanPayload(record, { userName, ...chat })
    return client.createCustomMessage({ ...receiver, payload, needReadReceipt: true, file })
  })

/** Some phones give files names without an ending, by which everyone knows what they are. */
const withEnding = (file: File) =>
  /\.\w+$/.test(file.name) || !extensionOf(file)
    ? file
    : new File([file], `${file.name}.${extensionOf(file)}`, { type: file.type })

/** "_800x600" for a picture: the chat keeps its place free. */
const sizeMark = (url: string) =>
  new Promise<string>(resolve => {
    const picture = new Image()
    picture.onload = () => resolve(`_${picture.naturalWidth}x${picture.naturalHeight}`)
    picture.onerror = () => resolve('')
    picture.src = url
  })

/** The address of a file on this phone. It has the same ending as that of the stored file: size and extension. */
async function localAddress(file: File, fileType: string) {
  const url = URL.createObjectURL(file)
  return `${url}#${isPictureName(file.name) ? await sizeMark(url) : ''}.${fileType}`
}

/** Sends files of the phone in their order. When one is refused, the others still go. */
export async function sendFiles(input: InputContext, files: File[]) {
  let after: Promise<unknown> | undefined
  for (const file of files.map(withEnding)) {
    const fileType = /\.(\w+)$/.exec(file.name)?.[1] ?? ''
    const url = await localAddress(file, fileType)
    const record = { fileName: file.name, filePath: url, fileType, fileSize: file.size, fileId: '' }
    after = deliver(input, record, { file, url, after })
  }
}

/** Lets the user pick files of the drive, beginning in the chat's folder, and sends them. */
export const { run: sendCloudFiles } = useAsyncAction(async (input: InputContext) => {
  const folder = (await addCloudList(folderFields(input.chat)))?.data.pkid
  const files = await chooseCloudFiles({ type: 4, pkid: folder ?? 0 })
  for (const file of files ?? []) void deliver(input, recordOf(file, folder))
})

/** What already lies in the chat's folder keeps its place; anything else gets one there once it is sent. */
function recordOf({ pkid, parentPkid, ...file }: CloudFile, folder?: string): YunPanFile {
  const { fileShowName: fileName, fileUrl: filePath, fileType, fileSize } = file
  const isThere = String(parentPkid) === String(folder)
  return { fileName, filePath, fileType, fileSize, fileId: isThere ? pkid : '' }
}
