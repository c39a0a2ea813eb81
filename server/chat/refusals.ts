import { CODE } from '../../src/chat/client/types'
import { Refused } from '../http/refused'

/** Thrown to refuse an operation. Users see the message. */
export class ChatRefusal extends Refused {
  constructor(code: number, message: string) {
    super(message, code)
  }
}

export const notAllowed = (message: string) => new ChatRefusal(CODE.NOT_ALLOWED, message)
export const notFound = (message: string) => new ChatRefusal(CODE.NOT_FOUND, message)
