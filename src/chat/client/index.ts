import type { Recording } from '@/platform/recorder'
import { companyChat } from './companyChat'
import { completeAddress } from './messages'
import type { ChatService } from './types'

export * from './types'
export { groupTipText } from './messages'

async function uploadRecording({ file }: Recording) {
  const { uploadFile } = await import('@/app/files')
  return completeAddress(await uploadFile(file))
}

const company = companyChat()

/** The one place that says which chat service the app uses. */
export const chatService: ChatService = {
  ...company,
  create() {
    const client = company.create()
    client.registerPlugin({ uploadRecording })
    return client
  },
}
