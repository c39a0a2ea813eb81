import { selectionActions, type ChatExtension } from '../extensions'
import { checkMore } from './selection'

/** What people do with the messages of a chat. */
export const chat: ChatExtension = {
  actions: [
    {
      key: 'checkMore',
      name: '多选',
      order: 2,
      shows: () => selectionActions.length > 0,
      run: (_, chat) => checkMore(chat),
    },
  ],
}
