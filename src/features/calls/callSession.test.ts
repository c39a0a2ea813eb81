// @vitest-environment jsdom
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Call } from '@/api/records/calls'
import { CallSession } from './callSession'

const person = (userID: string, joined: number) => ({ userID, joined, state: 'in' })
const callOf = (version: number, ...people: object[]) => ({ id: 'call', version, people }) as unknown as Call
const earlierCall = callOf(1, person('caller', 1), person('me', 2))
const laterCall = callOf(2, person('caller', 1), person('me', 2), person('other', 3))
const offersFrom = vi.hoisted((): string[] => [])

vi.mock('@/stores/signedIn', () => ({ useSignedIn: () => ({ user: { userCode: 'me' } }) }))
vi.mock('@/chat/currentClient', () => ({ chatClient: async () => ({ device: 'phone' }) }))
vi.mock('@/api/calls', () => ({ followCall: async () => ({ data: laterCall }) }))
vi.mock('@/platform/calls/callMedia', () => ({
  openCallMedia: async () => ({ getTracks: () => [], getVideoTracks: () => [] }),
}))
vi.mock('@/platform/calls/peerConnections', () => ({
  /** Like the real connections, ignores offers from people who are not in the call yet. */
  PeerConnections: class {
    private ids: string[] = []
    setParticipants = (others: { id: string }[]) => (this.ids = others.map(({ id }) => id))
    has = (id: string) => this.ids.includes(id)
    receive = (id: string) => this.has(id) && offersFrom.push(id)
    isConnected = () => true
    reconnect() {}
    close() {}
  },
}))

it('connects to somebody who answers the call while the response to the own answer is on its way', async () => {
  const session = new CallSession(earlierCall)
  onTestFinished(() => session.end())
  await session.join('call', false, async () => {
    session.update(laterCall)
    session.receiveLink({ call: 'call', from: 'other', description: { type: 'offer', sdp: '' } })
    return { data: { call: earlierCall, iceServers: [] } }
  })
  await vi.waitFor(() => expect(offersFrom).toEqual(['other']))
})
