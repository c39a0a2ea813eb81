import type { UserProfile } from './conversations'

/** Including the caller. */
export const maxCallPeople = 6

/** "busy": in another call or has blocked the caller, so the phone doesn't ring. "away": didn't answer in time. */
export type CallState = 'ringing' | 'in' | 'refused' | 'away' | 'busy' | 'left'

export interface CallPerson extends UserProfile {
  state: CallState
  device?: string
  camera: boolean
  /** Order in which people have joined, from 1. 0 before they join. */
  joined: number
}

export interface Call {
  id: string
  isVideo: boolean
  groupID?: string
  groupName?: string
  /** The caller comes first. */
  people: CallPerson[]
  /** Rises with each change, so that phones can ignore outdated states. */
  version: number
  /** When the second person joined, by the server's clock, in ms. */
  since?: number
  isOver: boolean
}

/** A STUN or TURN server, for phones in different networks. */
export interface IceServer {
  urls: string[]
  username?: string
  credential?: string
}

export interface JoinedCall {
  call: Call
  iceServers: IceServer[]
}

export interface NewCall {
  /** Chosen by the phone, so that a retry doesn't start a second call. */
  id: string
  device: string
  groupID?: string
  userIDs: string[]
  isVideo: boolean
}

/** WebRTC description from one phone to another. */
export interface CallLink {
  call: string
  from: string
  description: { type: 'offer' | 'answer'; sdp: string }
}
