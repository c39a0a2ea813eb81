import type { Recording } from '@/platform/recorder'
import { companyChat } from './companyChat'
import { completeAddress } from './messages'
import type { ChatService } from './types'

/** In the background: the message itself shows that it is on its way. */
async function uploadRecording({ file }: Recording) {
  const { storeFile } = await import('@/app/upload')
  return completeAddress(await storeFile(file, { flag: 1019 }))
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
