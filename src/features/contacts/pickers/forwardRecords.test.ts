import { expect, it } from 'vitest'
import type { StoredMessageContent } from '@/api/records/chat'
import { CODE, type ChatMessage } from '@/chat/client/types'
import { canForward, createForwarder } from './forwardRecords'

const text = (Text: string): StoredMessageContent => ({
  msgBody: [{ MsgType: 'TIMTextElem', MsgContent: { Text } }],
})
const picture: StoredMessageContent = { msgBody: [{ MsgType: 'TIMImageElem', MsgContent: {} }] }
const ann = { to: 'ann', conversationType: 'C2C' } as const
const team = { to: 'team', conversationType: 'GROUP' } as const

it('sends the messages to everyone: later if offline, and after a failure only what is missing', async () => {
  const sent: string[] = []
  const failures = new Map([
    ['ann one', CODE.NO_LINE],
    ['team two', CODE.BLOCKED],
  ])
  const make = (message: object) => message as never
  const records = [text('one'), picture, text('two')].filter(canForward)
  const forward = createForwarder(
    { createTextMessage: make, createCustomMessage: make },
    records,
    async message => {
      const { to, payload } = message as ChatMessage<'TIMTextElem'>
      const name = `${to} ${payload.text}`
      const code = failures.get(name)
      failures.delete(name)
      if (code) throw { code }
      sent.push(name)
    },
  )

  expect(await forward([ann, team])).toEqual([team])
  expect(sent.sort()).toEqual(['ann one', 'ann two', 'team one'])
  expect(await forward([team])).toEqual([])
  expect(sent.slice(3)).toEqual(['team two'])
})
