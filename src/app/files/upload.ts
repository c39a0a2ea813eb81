import type { AttachmentItem } from '@/api/records/common'
import { sessionToken } from '@/api/currentSession'
import { requestEvents, type ServerResponse } from '@/api/request'
import { upload } from '@/platform/files'
import { randomId } from '@/platform/randomId'
import { isUploadable } from './fileNames'
import { sysToast, type ToastIcon } from '../toasts'
import { serverConfig } from '@/platform/settings'
import { withTransferProgress, type TransferControls } from './transferProgress'

/** Part of the app to which a file belongs. The company server ignores this. */
export type UploadFlag = string | number

export interface UploadOptions extends Partial<TransferControls> {
  flag?: UploadFlag
  /** Form fields to send instead of `flag`. */
  fields?: Record<string, unknown>
  /** Name of the file's form field. Default: "file". */
  name?: string
  /** The URL to upload to. Default: the company's file storage. */
  api?: string
}

/** An error whose message is meant for the user. */
export class UploadFailure extends Error {
  constructor(
    message: string,
    readonly reason: 'size' | 'refused' | 'transfer' | 'stopped',
  ) {
    super(message)
  }
}

/** Uploads a file. Returns the data of the server's response, normally the stored path. */
export async function uploadFile<Data = string>(
  file: File,
  { flag = '1001', fields = { flag }, name, api, onProgress, signal, retry }: UploadOptions = {},
): Promise<Data> {
  if (!isUploadable(file.size)) throw new UploadFailure('文件超过2048M', 'size')
  const token = sessionToken.value
  const address = api || `${serverConfig.apiBaseUrl}/storage/v1/uploadAvatar`
  // Retries have the same key, so the server stores the file only once if a response got lost.
  const headers = { Authorization: token, 'Idempotency-Key': randomId() }
  const options = { fields, name, headers, onProgress, signal }

  async function send(): Promise<string> {
    try {
      return await upload(address, file, options)
    } catch (error) {
      if (signal?.aborted || !(await retry?.())) throw error
      return send()
    }
  }

  let answer: ServerResponse<Data>
  try {
    answer = JSON.parse(await send())
  } catch (error) {
    if (signal?.aborted) throw new UploadFailure('已取消上传', 'stopped')
    console.error(file.name, error)
    throw new UploadFailure('上传失败', 'transfer')
  }
  if (answer.code === 1002 || answer.code === 1004)
    requestEvents.emit('sessionOver', { token, text: answer.msg })
  if (String(answer.code) !== '1000') throw new UploadFailure(answer.msg || '上传失败', 'refused')
  return answer.data
}

/** Shows why an upload failed, unless the user has cancelled it. Rethrows errors of other kinds. */
export function showUploadFailure(error: unknown) {
  if (!(error instanceof UploadFailure)) throw error
  if (error.reason === 'stopped') return
  const icon: ToastIcon = error.reason === 'size' ? 'error' : 'none'
  void sysToast(error.message, icon, 2000)
}

export const withUploadProgress = <T>(work: (run: TransferControls) => Promise<T>, text = '上传中...') =>
  withTransferProgress(work, text)

/** Uploads files one after the other and returns the results. Stops at the first failure, and shows it to the user. */
export async function uploadAll<Stored>(
  files: File[],
  store: (file: File, run: TransferControls) => Promise<Stored>,
  text?: string,
) {
  const stored: Stored[] = []
  try {
    await withUploadProgress(async run => {
      for (const [index, file] of files.entries()) {
        const onProgress = (part: number) => run.onProgress((index + part) / files.length)
        stored.push(await store(file, { ...run, onProgress }))
        if (run.signal.aborted) break
      }
    }, text)
  } catch (error) {
    showUploadFailure(error)
  }
  return stored
}

/** Returns the MIME subtype of pictures and videos, and the name's extension of other files. */
export function extensionOf({ type, name }: Pick<File, 'type' | 'name'>) {
  const media = /^(?:image|video)\/([\w-]+)/.exec(type)
  return media ? media[1] : name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : ''
}

/** Returns what records store for an uploaded file. */
export const toAttachment = (file: File, url: string): AttachmentItem => ({
  uid: Date.now(),
  name: file.name,
  status: 'success',
  url,
  type: extensionOf(file),
  size: file.size,
})
