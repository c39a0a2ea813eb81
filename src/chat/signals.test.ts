// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import type { ChatClient } from './client/types'
import { replaceClient } from './currentClient'
import { signalsOf } from './signals'

it('tells whoever begins to listen of what stands already: a call rings while the app still loads', () => {
  const standing = ['call', 'way'].map(kind => ({ ID: `a ${kind}`, kind }))
  const client = { on() {}, off() {}, destroy() {}, standingSignals: () => standing }
  replaceClient(client as unknown as ChatClient)
  const heard: string[] = []
  effectScope().run(() => signalsOf('call').onReceived(({ ID }) => heard.push(ID)))
  expect(heard).toEqual(['a call'])
})
