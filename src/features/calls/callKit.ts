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
import { busy, CallSession } from './callSession'

export const canCall = !!globalThis.navigator?.mediaDevices && 'RTCPeerConnection' in globalThis

const latest = shallowRef<CallSession>()
/** The call that this phone takes part in, or is about to. */
export const callSession = computed(() => (latest.value?.isOver ? undefined : latest.value))
/** What rings at the user's devices, as long as it does. What the phone is busy with goes first. */
const rung = shallowRef<Signal<Call>>()
/** The call that the user sees. */
export const call = computed(() => (callSession.value ? callSession.value.call : rung.value?.data))
/** Out of the way, so that the user can read on. */
export const isSmall = shallowRef(false)

/** Each device operation passes the permission prompt. It stands on the page, so the call makes room for it. */
function whenMediaAllowed(isVideo: boolean, run: () => void) {
  isSmall.value = !!call.value
  const goOn = () => {
    isSmall.value = false
    if (!callSession.value) run()
  }
  withPermission('RECORD_AUDIO', () => (isVideo ? withPermission('CAMERA', goOn) : goOn()))
}

function begin(call?: Call) {
  latest.value = shallowReactive(new CallSession(call))
  return latest.value
}

/** Calls people: one, or members of a group. */
export function callPeople(people: Pick<NewCall, 'groupID' | 'userIDs' | 'isVideo'>) {
  if (callSession.value || rung.value) return toast(busy)
  const id = randomId()
  whenMediaAllowed(
    people.isVideo,
    () => void begin().join(id, people.isVideo, device => startCall({ ...people, id, device })),
  )
}

export function answer() {
  const signal = rung.value
  if (!signal || callSession.value) return
  const { id, isVideo } = signal.data
  whenMediaAllowed(
    isVideo,
    () =>
      void begin(signal.data).join(id, isVideo, async device => {
        const joined = await answerCall(id, device)
        // Without a line its end would not arrive here.
        if (joined && rung.value === signal) rung.value = undefined
        return joined
      }),
  )
}

export function hangUp() {
  if (!callSession.value?.own && call.value) void refuse(call.value.id)
  callSession.value?.leave()
}

/** Until the service knows, the caller waits and the user's other devices ring. */
async function refuse(id: string) {
  rung.value = undefined
  const rings = () =>
    currentClient()
      ?.standingSignals()
      .some(({ kind, data }) => kind === 'call' && (data as Call).id === id)
  do {
    if (await refuseCall(id)) return
    await wait(2000)
  } while (rings())
}

/** Only the service itself rings: what other phones send under the same name is nothing to rely on. */
const isGenuine = ({ from }: { from: string }) => from === administrator

/** Hears of calls as long as the calling component stands, which is as long as someone is signed in. */
export function listenForCalls() {
  const calls = signalsOf<Call>('call')
  calls.onReceived(signal => {
    if (isGenuine(signal) && canCall) rung.value = signal
  })
  calls.onEnded(({ ID }) => {
    if (ID === rung.value?.ID) rung.value = undefined
  })
  signalsOf<Call>('callState').onReceived(
    signal => isGenuine(signal) && callSession.value?.update(signal.data),
  )
  signalsOf<CallLink>('callLink').onReceived(
    signal => isGenuine(signal) && callSession.value?.take(signal.data),
  )
  const rings = computed(() => !callSession.value && !!rung.value && !isRecording())
  watchEffect(onCleanup => rings.value && onCleanup(ring()))
  onScopeDispose(() => {
    // The service ends it with the session.
    callSession.value?.end()
    rung.value = undefined
  })
}
