import { CompanyChat } from './companyChat'
import type { ChatService } from './types'
import { uploadFile } from './uploads'

export const chatService: ChatService = {
  create() {
    const client = new CompanyChat()
    client.registerPlugin({ uploadFile })
    return client
  },
}
