import { CompanyChat } from './companyChat'
import type { ChatService } from './types'
import { uploadFile } from './uploads'

/** The one place that says which chat service the app uses. */
export const chatService: ChatService = {
  create() {
    const client = new CompanyChat()
    client.registerPlugin({ uploadFile })
    return client
  },
}
