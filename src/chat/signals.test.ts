// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import type { ChatClient } from './client/types'
import { replaceClient } from './currentClient'
import { signalsOf } from './signals'

it('reports active signals to new listeners, since a call may begin while the app loads', () => {
  const standing = ['call', 'way'].map(kind => ({ ID: `a ${kind}`, kind }))
  const client = { on() {}, off() {}, destroy() {}, activeSignals: () => standing }
  replaceClient(client as unknown as ChatClient)
  const heard: string[] = []
  effectScope().run(() => signalsOf('call').onReceived(({ ID }) => heard.push(ID)))
  expect(heard).toEqual(['a call'])
})
