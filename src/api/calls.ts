import type { Call, CallLink, JoinedCall, NewCall } from './records/calls'
import { path, request } from './request'

/** Milliseconds. The service misses a phone after 15 s: what hangs for longer is asked anew. */
const timeout = 5000

const quietly = (url: string, data: object) => request({ url, data, method: 'POST', quiet: true })

export const startCall = (data: NewCall) =>
  request<JoinedCall>({ url: '/calls', data, method: 'POST', timeout })
export const answerCall = (id: string, device: string) =>
  request<JoinedCall>({ url: path('/calls', id, 'answer'), data: { device }, method: 'POST', timeout })
export const refuseCall = (id: string) => quietly(path('/calls', id, 'refuse'), {})
export const leaveCall = (id: string, device: string) =>
  request({
    url: path('/calls', id, 'leave'),
    data: { device },
    method: 'POST',
    quiet: true,
    keepalive: true,
  })
/** Says that this phone is still there, and reads how the call stands. */
export const followCall = (id: string, here: { device: string; camera: boolean }) =>
  request<Call | null>({ url: path('/calls', id), data: here, quiet: true, timeout })
export const linkCall = (id: string, link: Pick<CallLink, 'description'> & { device: string; to: string }) =>
  quietly(path('/calls', id, 'link'), link)
