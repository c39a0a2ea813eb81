import type { Server } from 'node:http'
import { attachChat } from '../chat/socket'
import type { Services } from '../services'

export const attach = ({ chat }: Services, server: Server) => attachChat(chat, server)
