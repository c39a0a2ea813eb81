import { expect, it } from 'vitest'
import type { ChatMessage } from '@/chat/client/types'
import { forwarder, type KeptRecord } from './forwarding'

const text = (Text: string): KeptRecord => ({ msgBody: [{ MsgType: 'TIMTextElem', MsgContent: { Text } }] })
const picture: KeptRecord = { msgBody: [{ MsgType: 'TIMImageElem', MsgContent: {} }] }
const targets = [
  { to: 'ann', conversationType: 'C2C' },
  { to: 'team', conversationType: 'GROUP' },
] as const

it('sends every record to everyone, and after a refusal only what is missing', async () => {
  const sent: string[] = []
  let broken = true
  const make = (message: object) => message as never
  const forward = forwarder({ createTextMessage: make, createCustomMessage: make }, async message => {
    const { to, payload } = message as ChatMessage<'TIMTextElem'>
    if (broken && to === 'team' && payload.text === 'two') throw new Error('no line')
    sent.push(`${to} ${payload.text}`)
  })
  const records = [text('one'), text('two'), picture]

  expect(await forward(records, targets)).toEqual({ sent: 3, refused: 1, leftOut: 2 })
  broken = false
  expect(await forward(records, targets)).toEqual({ sent: 4, refused: 0, leftOut: 2 })
  expect(sent).toEqual(['ann one', 'ann two', 'team one', 'team two'])
})
