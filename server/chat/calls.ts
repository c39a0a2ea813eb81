import {
  mostPeople,
  type Call,
  type CallLink,
  type CallState,
  type NewCall,
} from '../../src/api/records/calls'
import { callNotice } from '../../src/api/records/push'
import { TYPES } from '../../src/chat/client/types'
import type { PushService } from '../push'
import { Refused } from '../http/refused'
import type { Chat } from './chat'
import { checkReachable } from './sending'
import { groupThread } from './threads'

/** Milliseconds. */
const timeToAnswer = 60_000
/** A phone that says nothing for so long has left. */
const silence = 15_000
const timeToConnect = 30_000

interface Person {
  userID: string
  state: CallState
  device?: string
  camera: boolean
  joined: number
  /** When their phone was last heard of. */
  heard: number
  /** The signal that rings at all their devices. */
  ring?: string
  /** That of the phone they talk on. */
  session?: string
  /** They leave with the end of their session, until this is called. */
  stay?: () => void
}

interface Running extends Pick<Call, 'id' | 'isVideo' | 'groupID' | 'since' | 'version'> {
  people: Person[]
  began: number
}

interface NewLink extends Pick<CallLink, 'description'> {
  device: string
  to: string
}

const isBusy = ({ state }: Person) => state === 'in' || state === 'ringing'
const isOver = () => new Refused('通话已结束')

/** What the chat says of a call: 1 they have talked, 2 taken back, 4 refused, 5 no answer. */
function recordOf({ groupID, since, people: [, ...others] }: Running, now: number) {
  const unanswered = others.filter(({ state }) => state === 'away' || state === 'busy')
  const isTakenBack = others.some(({ state }) => state === 'ringing')
  const actionType = since ? 1 : isTakenBack ? 2 : unanswered.length ? 5 : 4
  const invited = actionType === 5 ? unanswered : others
  return {
    businessID: 1,
    actionType,
    ...(groupID && { groupID, inviteeList: invited.map(({ userID }) => userID) }),
    data: JSON.stringify(since && !groupID ? { call_end: Math.round((now - since) / 1000) } : {}),
  }
}

/**
 * The calls under way. The phones talk with each other; the service rings them, knows who takes part, and writes
 * one record into the chat at the end.
 */
export class Calls {
  private readonly running = new Map<string, Running>()

  constructor(
    private readonly chat: Chat,
    private readonly push: PushService,
  ) {}

  /** `session` is that of the phone. */
  start(user: string, session: string, { id, device, groupID, userIDs, isVideo }: NewCall) {
    const known = this.running.get(id)
    if (known) {
      this.mustBeIn(known, user, device).heard = this.chat.now()
      return this.view(known)
    }
    const thread = groupID && groupThread(groupID)
    if (thread) this.chat.threads.requireMember(user, thread)
    // Whoever has left the group since the caller looked is left out.
    const others = [...new Set(userIDs)].filter(
      other => other !== user && (!thread || this.chat.threads.view(other, thread)?.member),
    )
    if (!others.length) throw new Refused('请选择通话成员')
    if (others.length >= mostPeople) throw new Refused(`最多${mostPeople}人通话`)
    if (!groupID && others.length > 1) throw new Refused('请在群聊中发起多人通话')
    if (!groupID && this.chat.friends.isBlocked(others[0], user)) throw new Refused('对方已拒绝')
    if (!groupID) checkReachable(this.chat, user, others[0])
    // Two who call each other at the same moment talk at once.
    const theirs = groupID ? undefined : this.callOf(user)
    const [caller, called] = theirs?.people ?? []
    if (theirs && !theirs.groupID && caller.userID === others[0] && called.state === 'ringing')
      return this.answer(user, session, device, theirs.id)
    this.leaveFormer(user, device)

    const { friends } = this.chat
    const now = this.chat.now()
    const call: Running = { id, isVideo, groupID, version: 0, began: now, people: [] }
    const person = (userID: string, state: CallState): Person => ({
      userID,
      state,
      camera: isVideo,
      joined: 0,
      heard: now,
    })
    call.people = [
      { ...person(user, 'in'), device, session, joined: 1 },
      ...others.map(other => {
        const isTaken = !!this.callOf(other) || friends.isBlocked(other, user)
        return person(other, isTaken ? 'busy' : 'ringing')
      }),
    ]
    this.running.set(id, call)
    this.follows(call.people[0], id)
    for (const other of call.people)
      if (other.state === 'ringing') {
        this.ring(call, other)
        this.announce(call, other)
      }
    return this.settle(call)
  }

  private callOf = (user: string) =>
    [...this.running.values()].find(({ people }) =>
      people.some(person => person.userID === user && isBusy(person)),
    )

  /** After a reload the app begins anew: the call of its former run is over. */
  private leaveFormer(user: string, device: string) {
    const former = this.callOf(user)
    const me = former?.people.find(({ userID }) => userID === user)
    if (!former || !me) return
    const isElsewhere =
      me.device && me.device !== device && this.chat.phones.isDeviceConnected(user, me.device)
    if (me.state === 'ringing' || isElsewhere) throw new Refused('你正在通话中')
    this.depart(former, me, 'left')
  }

  private ring(call: Running, person: Person) {
    const { userID: to, ring: ID } = person
    const data = this.view(call)
    person.ring = this.chat.signals.send({ ID, to, kind: 'call', data, lasts: timeToAnswer }).ID
  }

  /** Sends a push notice: phones with the app in the background do not ring by themselves. */
  private announce(call: Running, { userID: to }: Person) {
    const [{ userID: from }] = call.people
    const { nick } = this.chat.profiles.of(from)
    const about = call.groupID
      ? {
          title: `${this.chat.threads.group(groupThread(call.groupID))?.name ?? ''}群聊`,
          text: `${nick}：${callNotice}`,
          conversationType: TYPES.GROUP,
          to: call.groupID,
        }
      : { title: nick, text: callNotice, conversationType: TYPES.C2C, to }
    this.push.send(to, { ...about, from, isCall: true })
  }

  /** The first answer silences the other devices. */
  answer(user: string, session: string, device: string, id: string) {
    const call = this.running.get(id)
    const me = call?.people.find(({ userID }) => userID === user)
    if (!call || !me) throw isOver()
    if (me.state === 'in' && me.device === device) {
      me.heard = this.chat.now()
      return this.view(call)
    }
    if (me.state === 'in') throw new Refused('已在其他设备接听')
    if (me.state !== 'ringing') throw isOver()
    if (call.groupID) this.chat.threads.requireMember(user, groupThread(call.groupID))
    const now = this.chat.now()
    const joined = Math.max(...call.people.map(person => person.joined)) + 1
    Object.assign(me, { state: 'in', device, session, joined, heard: now })
    this.follows(me, id)
    call.since ??= now
    this.silence(me)
    return this.settle(call)
  }

  refuse(user: string, id: string) {
    const call = this.running.get(id)
    const me = call?.people.find(({ userID, state }) => userID === user && state === 'ringing')
    if (call && me) this.depart(call, me, 'refused')
  }

  leave(user: string, device: string, id: string) {
    const call = this.running.get(id)
    const me = call?.people.find(person => person.userID === user && person.device === device)
    if (call && me?.state === 'in') this.depart(call, me, 'left')
  }

  /** A phone says that it is still there. Yields nothing when the call goes on without it. */
  follow(user: string, id: string, { device, camera }: { device: string; camera: boolean }) {
    const call = this.running.get(id)
    const me = call?.people.find(person => person.userID === user && person.device === device)
    if (!call || me?.state !== 'in') return null
    me.heard = this.chat.now()
    if (me.camera === camera) return this.view(call)
    me.camera = camera
    return this.settle(call)
  }

  /** Carries what two phones of the call agree on. */
  link(user: string, id: string, { device, to, description }: NewLink) {
    const call = this.running.get(id)
    if (!call) throw isOver()
    this.mustBeIn(call, user, device)
    const other = call.people.find(({ userID, state }) => userID === to && state === 'in')
    if (!other) throw isOver()
    const data: CallLink = { call: id, from: user, description }
    this.chat.signals.send({ to, toDevice: other.device, kind: 'callLink', data, lasts: timeToConnect })
  }

  private follows(person: Person, id: string) {
    const { userID, device = '', session = '' } = person
    person.stay = this.chat.sessions.onEnd(session, () => this.leave(userID, device, id))
  }

  private mustBeIn({ people }: Running, user: string, device: string) {
    const me = people.find(person => person.userID === user && person.device === device)
    if (me?.state !== 'in') throw isOver()
    return me
  }

  /** Goes on with the calls that ran when the server stopped: their phones have not. */
  resume() {
    for (const { data } of this.chat.db.all<{ data: string }>('select data from chat_call')) {
      const call = JSON.parse(data) as Running
      this.running.set(call.id, call)
      for (const person of call.people) {
        person.heard = this.chat.now()
        if (person.state === 'in') this.follows(person, call.id)
        if (person.state === 'ringing') this.ring(call, person)
      }
    }
  }

  /** Ends what has rung long enough, and takes out phones that are gone and people who have left the group. */
  check() {
    const now = this.chat.now()
    const { threads } = this.chat
    for (const call of this.running.values()) {
      const { groupID } = call
      const isOut = ({ userID }: Person) => groupID && !threads.view(userID, groupThread(groupID))?.member
      const gone = call.people.filter(
        person =>
          (person.state === 'in' && person.heard + silence <= now) || (isBusy(person) && isOut(person)),
      )
      const away = call.people.filter(({ state }) => state === 'ringing' && call.began + timeToAnswer <= now)
      if (!gone.length && !away.length) continue
      for (const person of gone) person.state = 'left'
      for (const person of away) person.state = 'away'
      for (const person of [...gone, ...away]) this.silence(person)
      this.settle(call)
    }
  }

  private depart(call: Running, person: Person, state: CallState) {
    person.state = state
    this.silence(person)
    this.settle(call)
  }

  private silence(person: Person) {
    const { ring, userID, device = '' } = person
    person.ring = undefined
    if (!ring) return
    try {
      this.chat.signals.end(ring, { by: userID, device, data: null })
    } catch {
      // Its time has run out: the phones know.
    }
  }

  /** Ends the call once nobody is left to talk with, and tells those who take part how it stands. */
  private settle(call: Running) {
    call.version++
    const count = (state: CallState) => call.people.filter(person => person.state === state).length
    const isCallerThere = call.people[0].state === 'in'
    const goesOn = call.since
      ? count('in') + count('ringing') > 1 && count('in')
      : isCallerThere && count('ringing')
    if (goesOn) this.chat.db.insert('chat_call', { id: call.id, data: JSON.stringify(call) }, 'replace')
    else this.finish(call)
    const data = this.view(call)
    for (const { userID: to, state, device } of call.people)
      if (state === 'in')
        this.chat.signals.send({ to, toDevice: device, kind: 'callState', data, lasts: timeToConnect })
    return data
  }

  private finish(call: Running) {
    this.running.delete(call.id)
    this.chat.db.remove('chat_call', { id: call.id })
    const { groupID, people } = call
    const [{ userID: from }, ...others] = people
    others.forEach(person => this.silence(person))
    people.forEach(({ stay }) => stay?.())
    if (groupID && this.chat.threads.group(groupThread(groupID))?.dissolved) return
    this.chat.put({
      to: groupID ?? others[0].userID,
      conversationType: groupID ? TYPES.GROUP : TYPES.C2C,
      from,
      description: 'call',
      data: JSON.stringify(recordOf(call, this.chat.now())),
      knownTo: people.filter(({ joined }) => joined).map(({ userID }) => userID),
    })
  }

  private view({ id, isVideo, groupID, version, since, people }: Running): Call {
    return {
      id,
      isVideo,
      groupID,
      groupName: groupID && this.chat.threads.group(groupThread(groupID))?.name,
      version,
      since,
      isOver: !this.running.has(id),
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
