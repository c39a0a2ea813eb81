import type { Call, CallLink, JoinedCall, NewCall } from './records/calls'
import { path, post, request } from './request'

const quietly = <Data>(url: string, data: object) => request<Data>({ url, data, method: 'POST', quiet: true })

export const startCall = (call: NewCall) => post<JoinedCall>('/calls', call)
export const answerCall = (id: string, device: string) =>
  post<JoinedCall>(path('/calls', id, 'answer'), { device })
export const refuseCall = (id: string) => quietly(path('/calls', id, 'refuse'), {})
export const leaveCall = (id: string, device: string) => quietly(path('/calls', id, 'leave'), { device })
/** Says that this phone is still there, and reads how the call stands. */
export const followCall = (id: string, here: { device: string; camera: boolean }) =>
  request<Call | null>({ url: path('/calls', id), data: here, quiet: true })
export const linkCall = (id: string, link: Pick<CallLink, 'description'> & { device: string; to: string }) =>
  quietly(path('/calls', id, 'link'), link)
