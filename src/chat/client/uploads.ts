import { shallowReactive } from 'vue'
import { completeAddress } from './messages'
import type { ChatMessage } from './types'

interface Upload {
  /** From 0 to 1. */
  part: number
  cancel: () => void
}

/** Current uploads, by the `ID` of the message. */
export const uploads = shallowReactive(new Map<string, Upload>())

/** Uploads the file of a message. The progress is shown in the message, not over the page. */
export async function uploadFile(file: File, { ID }: Pick<ChatMessage, 'ID'>) {
  const { uploadFile: upload } = await import('@/app/files/upload')
  const controller = new AbortController()
  const cancel = () => controller.abort()
  const onProgress = (part: number) => uploads.set(ID, { part, cancel })
  onProgress(0)
  try {
    return completeAddress(await upload(file, { flag: 1019, onProgress, signal: controller.signal }))
  } finally {
    uploads.delete(ID)
  }
}
