import { computed, onScopeDispose, shallowReactive, shallowRef, watchEffect } from 'vue'
import { answerCall, refuseCall, startCall } from '@/api/calls'
import type { Call, CallLink, NewCall } from '@/api/records/calls'
import { administrator } from '@/api/records/chat'
import { toast } from '@/app/toasts'
import { wait } from '@/app/timing'
import type { Signal } from '@/chat/client/types'
import { currentClient } from '@/chat/currentClient'
import { signalsOf } from '@/chat/signals'
import { withPermission } from '@/components/dialogs/withPermission'
import { ring } from '@/platform/calls/ring'
import { isRecording } from '@/platform/microphone'
import { randomId } from '@/platform/randomId'
import { busyMessage, CallSession } from './callSession'

export const canCall = !!globalThis.navigator?.mediaDevices && 'RTCPeerConnection' in globalThis

const latestSession = shallowRef<CallSession>()
/** The call that this phone has joined or is joining. */
export const callSession = computed(() => (latestSession.value?.isOver ? undefined : latestSession.value))
/** The incoming call, while it rings. A call in `callSession` has priority. */
const ringingSignal = shallowRef<Signal<Call>>()
/** The call that is shown. */
export const call = computed(() => (callSession.value ? callSession.value.call : ringingSignal.value?.data))
export const isMinimized = shallowRef(false)

/** Asks for access to microphone and camera. The prompt is part of the page, so a call that covers it is minimized. */
function withMediaPermission(isVideo: boolean, run: () => void) {
  isMinimized.value = !!call.value
  const start = () => {
    isMinimized.value = false
    if (!callSession.value) run()
  }
  withPermission('RECORD_AUDIO', () => (isVideo ? withPermission('CAMERA', start) : start()))
}

function createSession(call?: Call) {
  latestSession.value = shallowReactive(new CallSession(call))
  return latestSession.value
}

/** Calls one person, or members of a group. */
export function callPeople(people: Pick<NewCall, 'groupID' | 'userIDs' | 'isVideo'>) {
  if (callSession.value || ringingSignal.value) return toast(busyMessage)
  const id = randomId()
  withMediaPermission(
    people.isVideo,
    () => void createSession().join(id, people.isVideo, device => startCall({ ...people, id, device })),
  )
}

export function answer() {
  const signal = ringingSignal.value
  if (!signal || callSession.value) return
  const { id, isVideo } = signal.data
  withMediaPermission(
    isVideo,
    () =>
      void createSession(signal.data).join(id, isVideo, async device => {
        const joined = await answerCall(id, device)
        // Ends the ringing here, since the service's signal for it may not arrive.
        if (joined && ringingSignal.value === signal) ringingSignal.value = undefined
        return joined
      }),
  )
}

export function hangUp() {
  if (!callSession.value?.ownStream && call.value) void refuse(call.value.id)
  callSession.value?.leave()
}

/** Refuses a call. Retries while it rings, since the caller is waiting and the user's other devices ring too. */
async function refuse(id: string) {
  ringingSignal.value = undefined
  const isStillRinging = () =>
    currentClient()
      ?.activeSignals()
      .some(({ kind, data }) => kind === 'call' && (data as Call).id === id)
  do {
    if (await refuseCall(id)) return
    await wait(2000)
  } while (isStillRinging())
}

/** Only the service may start and change calls. Signals from other phones are ignored. */
const isFromService = ({ from }: { from: string }) => from === administrator

/** Handles calls while the component that uses this exists, which is as long as somebody is signed in. */
export function listenForCalls() {
  const calls = signalsOf<Call>('call')
  calls.onReceived(signal => {
    if (isFromService(signal) && canCall) ringingSignal.value = signal
  })
  calls.onEnded(({ ID }) => {
    if (ID === ringingSignal.value?.ID) ringingSignal.value = undefined
  })
  signalsOf<Call>('callState').onReceived(
    signal => isFromService(signal) && callSession.value?.update(signal.data),
  )
  signalsOf<CallLink>('callLink').onReceived(
    signal => isFromService(signal) && callSession.value?.receiveLink(signal.data),
  )
  const shouldRing = computed(() => !callSession.value && !!ringingSignal.value && !isRecording())
  watchEffect(onCleanup => shouldRing.value && onCleanup(ring()))
  onScopeDispose(() => {
    // Ends the call on this phone. The service removes users who have signed out by itself.
    callSession.value?.end()
    ringingSignal.value = undefined
  })
}
