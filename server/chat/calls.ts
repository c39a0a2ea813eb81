import {
  maxCallPeople,
  type Call,
  type CallLink,
  type CallState,
  type NewCall,
} from '../../src/api/records/calls'
import { callNoticeText } from '../../src/api/records/push'
import { TYPES } from '../../src/chat/client/types'
import type { PushService } from '../push'
import { Refused } from '../http/refused'
import type { Chat } from './chat'
import { checkReachable } from './sending'
import { groupThread } from './threads'

/** In ms. */
const ringTimeout = 60_000
/** In ms. Participants whose phone sends no heartbeat for this long are removed. */
const heartbeatTimeout = 15_000
const signalLifetime = 30_000

interface Participant {
  userID: string
  state: CallState
  device?: string
  camera: boolean
  joined: number
  /** Time of the last heartbeat, or of joining. */
  heard: number
  /** Id of the signal that makes all the user's devices ring. */
  ring?: string
  /** Id of the session of the phone that is in the call. */
  session?: string
  stopWatchingSession?: () => void
}

interface OngoingCall extends Pick<Call, 'id' | 'isVideo' | 'groupID' | 'since' | 'version'> {
  people: Participant[]
  began: number
}

interface NewLink extends Pick<CallLink, 'description'> {
  device: string
  to: string
}

const isActive = ({ state }: Participant) => state === 'in' || state === 'ringing'
const callEnded = () => new Refused('通话已结束')

/** Returns the data of a finished call's card. `actionType`: 1 talked, 2 cancelled, 4 refused, 5 no answer or busy. */
function callRecord({ groupID, since, people: [, ...others] }: OngoingCall, now: number) {
  const unanswered = others.filter(({ state }) => state === 'away' || state === 'busy')
  const isCancelled = others.some(({ state }) => state === 'ringing')
  const actionType = since ? 1 : isCancelled ? 2 : unanswered.length ? 5 : 4
  const invited = actionType === 5 ? unanswered : others
  return {
    businessID: 1,
    actionType,
    ...(groupID && { groupID, inviteeList: invited.map(({ userID }) => userID) }),
    data: JSON.stringify(since && !groupID ? { call_end: Math.round((now - since) / 1000) } : {}),
  }
}

/**
 * Audio and video calls. The server makes phones ring, knows the participants, and adds a card to the chat after the
 * call. The media bypass it.
 */
export class Calls {
  private readonly ongoingCalls = new Map<string, OngoingCall>()

  constructor(
    private readonly chat: Chat,
    private readonly push: PushService,
  ) {}

  start(user: string, session: string, { id, device, groupID, userIDs, isVideo }: NewCall) {
    const existingCall = this.ongoingCalls.get(id)
    if (existingCall) {
      this.requireParticipant(existingCall, user, device).heard = this.chat.now()
      return this.toCall(existingCall)
    }
    const thread = groupID && groupThread(groupID)
    if (thread) this.chat.threads.requireMember(user, thread)
    // Some may have left the group since the caller chose them.
    const others = [...new Set(userIDs)].filter(
      other => other !== user && (!thread || this.chat.threads.view(other, thread)?.member),
    )
    if (!others.length) throw new Refused('请选择通话成员')
    if (others.length >= maxCallPeople) throw new Refused(`最多${maxCallPeople}人通话`)
    if (!groupID && others.length > 1) throw new Refused('请在群聊中发起多人通话')
    if (!groupID && this.chat.friends.isBlocked(others[0], user)) throw new Refused('对方已拒绝')
    if (!groupID) checkReachable(this.chat, user, others[0])
    // If two people call each other at once, the second call answers the first.
    const ownCall = groupID ? undefined : this.callOf(user)
    const [caller, callee] = ownCall?.people ?? []
    if (ownCall && !ownCall.groupID && caller.userID === others[0] && callee.state === 'ringing')
      return this.answer(user, session, device, ownCall.id)
    this.endPreviousCall(user, device)

    const { friends } = this.chat
    const now = this.chat.now()
    const call: OngoingCall = { id, isVideo, groupID, version: 0, began: now, people: [] }
    const person = (userID: string, state: CallState): Participant => ({
      userID,
      state,
      camera: isVideo,
      joined: 0,
      heard: now,
    })
    call.people = [
      { ...person(user, 'in'), device, session, joined: 1 },
      ...others.map(other => {
        const isUnavailable = !!this.callOf(other) || friends.isBlocked(other, user)
        return person(other, isUnavailable ? 'busy' : 'ringing')
      }),
    ]
    this.ongoingCalls.set(id, call)
    this.leaveWithSession(call.people[0], id)
    for (const other of call.people)
      if (other.state === 'ringing') {
        this.ring(call, other)
        this.sendPushNotice(call, other)
      }
    return this.updateCall(call)
  }

  private callOf = (user: string) =>
    [...this.ongoingCalls.values()].find(({ people }) =>
      people.some(person => person.userID === user && isActive(person)),
    )

  /**
   * Leaves the user's previous call, for example after a reload of the app. Throws if the user is being called, or is
   * in a call on another connected device.
   */
  private endPreviousCall(user: string, device: string) {
    const previousCall = this.callOf(user)
    const me = previousCall?.people.find(({ userID }) => userID === user)
    if (!previousCall || !me) return
    const isElsewhere =
      me.device && me.device !== device && this.chat.phones.isDeviceConnected(user, me.device)
    if (me.state === 'ringing' || isElsewhere) throw new Refused('你正在通话中')
    this.endParticipation(previousCall, me, 'left')
  }

  private ring(call: OngoingCall, person: Participant) {
    const { userID: to, ring: ID } = person
    const data = this.toCall(call)
    person.ring = this.chat.signals.send({ ID, to, kind: 'call', data, lasts: ringTimeout }).ID
  }

  /** Reaches phones that have the app in the background. */
  private sendPushNotice(call: OngoingCall, { userID: to }: Participant) {
    const [{ userID: from }] = call.people
    const { nick } = this.chat.profiles.of(from)
    const notice = call.groupID
      ? {
          title: `${this.chat.threads.group(groupThread(call.groupID))?.name ?? ''}群聊`,
          text: `${nick}：${callNoticeText}`,
          conversationType: TYPES.GROUP,
          to: call.groupID,
        }
      : { title: nick, text: callNoticeText, conversationType: TYPES.C2C, to }
    this.chat.db.afterCommit(() => this.push.send(to, { ...notice, from, isCall: true }))
  }

  /** Joins a call, and stops the ringing on the user's other devices. */
  answer(user: string, session: string, device: string, id: string) {
    const call = this.ongoingCalls.get(id)
    const me = call?.people.find(({ userID }) => userID === user)
    if (!call || !me) throw callEnded()
    if (me.state === 'in' && me.device === device) {
      me.heard = this.chat.now()
      return this.toCall(call)
    }
    if (me.state === 'in') throw new Refused('已在其他设备接听')
    if (me.state !== 'ringing') throw callEnded()
    if (call.groupID) this.chat.threads.requireMember(user, groupThread(call.groupID))
    const now = this.chat.now()
    const joined = Math.max(...call.people.map(person => person.joined)) + 1
    Object.assign(me, { state: 'in', device, session, joined, heard: now })
    this.leaveWithSession(me, id)
    call.since ??= now
    this.stopRinging(me)
    return this.updateCall(call)
  }

  refuse(user: string, id: string) {
    const call = this.ongoingCalls.get(id)
    const me = call?.people.find(({ userID, state }) => userID === user && state === 'ringing')
    if (call && me) this.endParticipation(call, me, 'refused')
  }

  leave(user: string, device: string, id: string) {
    const call = this.ongoingCalls.get(id)
    const me = call?.people.find(person => person.userID === user && person.device === device)
    if (call && me?.state === 'in') this.endParticipation(call, me, 'left')
  }

  /** Called regularly by phones in a call. Returns null if the phone is no longer part of the call. */
  heartbeat(user: string, id: string, { device, camera }: { device: string; camera: boolean }) {
    const call = this.ongoingCalls.get(id)
    const me = call?.people.find(person => person.userID === user && person.device === device)
    if (!call || me?.state !== 'in') return null
    me.heard = this.chat.now()
    if (me.camera === camera) return this.toCall(call)
    me.camera = camera
    return this.updateCall(call)
  }

  /** Forwards a WebRTC offer or answer to another phone in the call. */
  link(user: string, id: string, { device, to, description }: NewLink) {
    const call = this.ongoingCalls.get(id)
    if (!call) throw callEnded()
    this.requireParticipant(call, user, device)
    const other = call.people.find(({ userID, state }) => userID === to && state === 'in')
    if (!other) throw callEnded()
    const data: CallLink = { call: id, from: user, description }
    this.chat.signals.send({ to, toDevice: other.device, kind: 'callLink', data, lasts: signalLifetime })
  }

  private leaveWithSession(person: Participant, id: string) {
    const { userID, device = '', session = '' } = person
    person.stopWatchingSession = this.chat.sessions.onEnd(session, () => this.leave(userID, device, id))
  }

  private requireParticipant({ people }: OngoingCall, user: string, device: string) {
    const me = people.find(person => person.userID === user && person.device === device)
    if (me?.state !== 'in') throw callEnded()
    return me
  }

  /** Restores calls after a restart of the server. Their phones may still be connected to each other. */
  resume() {
    for (const { data } of this.chat.db.all<{ data: string }>('select data from chat_call')) {
      const call = JSON.parse(data) as OngoingCall
      this.ongoingCalls.set(call.id, call)
      for (const person of call.people) {
        person.heard = this.chat.now()
        if (person.state === 'in') this.leaveWithSession(person, call.id)
        if (person.state === 'ringing') this.ring(call, person)
      }
    }
  }

  /** Removes people who don't answer, have disconnected or have left the group. */
  removeAbsent() {
    const now = this.chat.now()
    const { threads } = this.chat
    for (const call of this.ongoingCalls.values()) {
      const { groupID } = call
      const hasLeftGroup = ({ userID }: Participant) =>
        groupID && !threads.view(userID, groupThread(groupID))?.member
      const absent = call.people.filter(
        person =>
          (person.state === 'in' && person.heard + heartbeatTimeout <= now) ||
          (isActive(person) && hasLeftGroup(person)),
      )
      const unanswered = call.people.filter(
        ({ state }) => state === 'ringing' && call.began + ringTimeout <= now,
      )
      if (!absent.length && !unanswered.length) continue
      for (const person of absent) person.state = 'left'
      for (const person of unanswered) person.state = 'away'
      for (const person of [...absent, ...unanswered]) this.stopRinging(person)
      this.updateCall(call)
    }
  }

  private endParticipation(call: OngoingCall, person: Participant, state: CallState) {
    person.state = state
    this.stopRinging(person)
    this.updateCall(call)
  }

  private stopRinging(person: Participant) {
    const { ring, userID, device = '' } = person
    person.ring = undefined
    if (!ring) return
    try {
      this.chat.signals.end(ring, { by: userID, device, data: null })
    } catch {
      // The signal has expired.
    }
  }

  /** Saves a call and sends its state to the phones in it. Ends the call if nobody is left to talk to. */
  private updateCall(call: OngoingCall) {
    call.version++
    const count = (state: CallState) => call.people.filter(person => person.state === state).length
    const isCallerThere = call.people[0].state === 'in'
    const isOngoing = call.since
      ? count('in') + count('ringing') > 1 && count('in')
      : isCallerThere && count('ringing')
    if (isOngoing) this.chat.db.insert('chat_call', { id: call.id, data: JSON.stringify(call) }, 'replace')
    // If the server stops here, the call and its card must not both be lost.
    else this.chat.db.atomic(() => this.endCall(call))
    const data = this.toCall(call)
    for (const { userID: to, state, device } of call.people)
      if (state === 'in')
        this.chat.signals.send({ to, toDevice: device, kind: 'callState', data, lasts: signalLifetime })
    return data
  }

  private endCall(call: OngoingCall) {
    this.ongoingCalls.delete(call.id)
    this.chat.db.remove('chat_call', { id: call.id })
    const { groupID, people } = call
    const [{ userID: from }, ...others] = people
    others.forEach(person => this.stopRinging(person))
    people.forEach(({ stopWatchingSession }) => stopWatchingSession?.())
    if (groupID && this.chat.threads.group(groupThread(groupID))?.dissolved) return
    this.chat.sendCard({
      to: groupID ?? others[0].userID,
      conversationType: groupID ? TYPES.GROUP : TYPES.C2C,
      from,
      description: 'call',
      data: JSON.stringify(callRecord(call, this.chat.now())),
      knownTo: people.filter(({ joined }) => joined).map(({ userID }) => userID),
    })
  }

  private toCall({ id, isVideo, groupID, version, since, people }: OngoingCall): Call {
    return {
      id,
      isVideo,
      groupID,
      groupName: groupID && this.chat.threads.group(groupThread(groupID))?.name,
      version,
      since,
      isOver: !this.ongoingCalls.has(id),
      people: people.map(({ userID, state, device, camera, joined }) => ({
        ...this.chat.profiles.of(userID),
        state,
        device,
        camera,
        joined,
      })),
    }
  }
}
