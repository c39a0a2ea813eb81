import type { UserProfile } from './conversations'

/** Besides the caller five more. */
export const mostPeople = 6

/** "busy": rung by nobody, since they are in another call. "away": they did not answer in time. */
export type CallState = 'ringing' | 'in' | 'refused' | 'away' | 'busy' | 'left'

export interface CallPerson extends UserProfile {
  state: CallState
  /** The device they talk on. */
  device?: string
  /** The picture of their camera is on its way. */
  camera: boolean
  /** Their place among those who have come in, from 1 on. */
  joined: number
}

/** A call as all who take part see it. */
export interface Call {
  id: string
  isVideo: boolean
  /** Calls in a group have one. */
  groupID?: string
  groupName?: string
  /** The caller first. */
  people: CallPerson[]
  /** Rises with each change, so that an older state that comes late is known. */
  version: number
  /** Since when two have talked: milliseconds by the service's clock. */
  since?: number
  isOver: boolean
}

/** Through what the phones find each other when they are in different networks. */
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
  /** Sent again with the same one it stays one call. */
  id: string
  device: string
  /** A group calls some of its members. */
  groupID?: string
  /** Whom to ring. */
  userIDs: string[]
  isVideo: boolean
}

/** What two phones agree on for their connection. */
export interface CallLink {
  call: string
  /** The user who sends it. */
  from: string
  description: { type: 'offer' | 'answer'; sdp: string }
}
