import type { Call, CallLink, JoinedCall, NewCall } from './records/calls'
import { path, request } from './request'

/** In ms. The server removes phones that don't call `followCall` for 15 s, so requests have to fail early. */
const timeout = 5000

const postQuietly = (url: string, data: object) => request({ url, data, method: 'POST', quiet: true })

export const startCall = (data: NewCall) =>
  request<JoinedCall>({ url: '/calls', data, method: 'POST', timeout })
export const answerCall = (id: string, device: string) =>
  request<JoinedCall>({ url: path('/calls', id, 'answer'), data: { device }, method: 'POST', timeout })
export const refuseCall = (id: string) => postQuietly(path('/calls', id, 'refuse'), {})
export const leaveCall = (id: string, device: string) =>
  request({
    url: path('/calls', id, 'leave'),
    data: { device },
    method: 'POST',
    quiet: true,
    keepalive: true,
  })
/** Tells the server that this phone is still connected, and returns the state of the call. */
export const followCall = (id: string, phone: { device: string; camera: boolean }) =>
  request<Call | null>({ url: path('/calls', id), data: phone, quiet: true, timeout })
export const linkCall = (id: string, link: Pick<CallLink, 'description'> & { device: string; to: string }) =>
  postQuietly(path('/calls', id, 'link'), link)
