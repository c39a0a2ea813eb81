import { CompanyChat } from './companyChat'
import { completeAddress } from './messages'
import type { ChatService } from './types'

/** Without the notice that uploads have elsewhere: the message itself shows that it is on its way. */
async function uploadFile(file: File) {
  const { storeFile } = await import('@/app/upload')
  return completeAddress(await storeFile(file, { flag: 1019 }))
}

/** The one place that says which chat service the app uses. */
export const chatService: ChatService = {
  create() {
    const client = new CompanyChat()
    client.registerPlugin({ uploadFile })
    return client
  },
}
