import { shallowReactive } from 'vue'
import { completeAddress } from './messages'
import type { ChatMessage } from './types'

interface Upload {
  /** From 0 to 1. */
  part: number
  stop: () => void
}

/** Files of messages on their way, by the `ID` of the message. */
export const uploads = shallowReactive(new Map<string, Upload>())

/** Without the notice that uploads have elsewhere: the message itself shows that it is on its way. */
export async function uploadFile(file: File, { ID }: Pick<ChatMessage, 'ID'>) {
  const { uploadFile: storeFile } = await import('@/app/files/upload')
  const stopping = new AbortController()
  const stop = () => stopping.abort()
  const onProgress = (part: number) => uploads.set(ID, { part, stop })
  onProgress(0)
  try {
    return completeAddress(await storeFile(file, { flag: 1019, onProgress, signal: stopping.signal }))
  } finally {
    uploads.delete(ID)
  }
}
