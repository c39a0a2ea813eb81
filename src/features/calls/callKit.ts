import { markRaw, onScopeDispose, shallowReactive } from 'vue'
import { answerCall, followCall, leaveCall, linkCall, refuseCall, startCall } from '@/api/calls'
import type { Call, CallLink, JoinedCall, NewCall } from '@/api/records/calls'
import { $t, hideLoading, showLoading } from '@/app/notices'
import { wait } from '@/app/timing'
import type { Signal } from '@/chat/client/types'
import { chatClient, currentClient } from '@/chat/current'
import { signalsOf } from '@/chat/signals'
import { whenAllowed } from '@/components/dialogs/whenAllowed'
import { Mesh } from '@/platform/calls/mesh'
import { openMedia } from '@/platform/calls/ownMedia'
import { ring } from '@/platform/calls/ring'
import { leaveMicrophone, takeMicrophone } from '@/platform/microphone'
import { randomId } from '@/platform/randomId'
import { useRootStore } from '@/stores/root'
import { endText } from './callTexts'

/** Milliseconds between two words to the service. It misses a phone after 15 s, so a line may be lost for 10 s. */
const pulse = 3000

const nothing = {
  /** The call that rings here or that this phone takes part in. */
  call: undefined as Call | undefined,
  /** The phone is about to take part. */
  joining: false,
  own: undefined as MediaStream | undefined,
  /** What the others send, by user id. */
  streams: {} as Record<string, MediaStream>,
  microphone: true,
  camera: true,
  /** Out of the way, so that the user can read on. */
  isSmall: false,
}

/** The phone's one call. */
export const kit = shallowReactive({ ...nothing })

export const canCall = !!globalThis.navigator?.mediaDevices && 'RTCPeerConnection' in globalThis

const busy = '你正在通话中'
const talk = { keeps: busy }

let mesh: Mesh | undefined
let device = ''
/** What rings at the user's devices, as long as it does. */
let rung: Signal<Call> | undefined
let pulsing: ReturnType<typeof setInterval> | undefined
let stopRing = () => {}
/** The screen stays on as long as there is something to see. */
let stayAwake: Promise<WakeLockSentinel | undefined> | undefined
/** What other phones have sent before this one was ready. */
let early: CallLink[] = []
/** Ends the wait of a phone that is about to take part: once the session is over, no answer comes. */
let giveUp = () => {}

const myID = () => useRootStore().user?.userCode ?? ''

/** Each device operation passes the permission prompt. It stands on the page, so the call makes room for it. */
function whenMediaAllowed(isVideo: boolean, run: () => void) {
  kit.isSmall = !!kit.call
  const goOn = () => {
    kit.isSmall = false
    run()
  }
  whenAllowed('RECORD_AUDIO', () => (isVideo ? whenAllowed('CAMERA', goOn) : goOn()))
}

/** Takes part once microphone and camera are open. `ask` tells the service. */
async function join(isVideo: boolean, ask: (device: string) => Promise<{ data: JoinedCall } | undefined>) {
  if (kit.joining) return
  const taken = takeMicrophone(talk)
  if (taken) return $t(taken)
  kit.joining = true
  void showLoading('正在接通')
  const signedOut = new Promise<undefined>(resolve => (giveUp = () => resolve(undefined)))
  const own = await openMedia(isVideo).catch(() => undefined)
  try {
    if (!own) return $t('无法使用麦克风，请检查后重试')
    device = (await chatClient()).device
    const answer = await Promise.race([ask(device), signedOut])
    if (answer) enter(answer.data, own)
  } catch {
    $t('聊天服务未连接，请稍后重试')
  } finally {
    kit.joining = false
    void hideLoading()
    if (!mesh) leaveMicrophone(talk)
    if (kit.own !== own) own?.getTracks().forEach(track => track.stop())
    followRing()
  }
}

/** Calls people: one, or members of a group. */
export function callPeople(people: Pick<NewCall, 'groupID' | 'userIDs' | 'isVideo'>) {
  if (kit.call || kit.joining) return $t(busy)
  const id = randomId()
  whenMediaAllowed(
    people.isVideo,
    () =>
      void join(people.isVideo, async device => {
        const started = await startCall({ ...people, id, device })
        // It may ring all the same, if only the answer was lost.
        if (!started) void leaveCall(id, device)
        return started
      }),
  )
}

export function answer() {
  const { call } = kit
  if (call)
    whenMediaAllowed(
      call.isVideo,
      () =>
        void join(call.isVideo, async device => {
          const joined = await answerCall(call.id, device)
          const stands = kit.call?.id === call.id
          // The user has refused meanwhile, or the service's answer was lost.
          if (joined ? !stands : !rung) void leaveCall(call.id, device)
          return stands ? joined : undefined
        }),
    )
}

function enter({ call, iceServers }: JoinedCall, own: MediaStream) {
  silence()
  // Both have called each other, the other one without picture.
  if (!call.isVideo)
    for (const track of own.getVideoTracks()) {
      track.stop()
      own.removeTrack(track)
    }
  kit.own = markRaw(own)
  kit.camera = own.getVideoTracks().length > 0
  mesh = new Mesh({
    local: own,
    iceServers,
    send: (to, description) => linkCall(call.id, { device, to, description }),
    received: (from, stream) => (kit.streams = { ...kit.streams, [from]: markRaw(stream) }),
  })
  kit.call = call
  update(call)
  for (const link of early) take(link)
  early = []
  if (!kit.call) return
  pulsing = setInterval(follow, pulse)
  if (call.isVideo) stayAwake = navigator.wakeLock?.request('screen').catch(() => undefined)
  void follow()
}

async function follow() {
  const { call, camera } = kit
  if (!call) return
  mesh?.mend()
  const answer = await followCall(call.id, { device, camera })
  if (!answer || kit.call?.id !== call.id) return
  if (answer.data) update(answer.data)
  else over(kit.call)
}

function update(call: Call) {
  if (kit.call?.id !== call.id || !mesh || call.version < kit.call.version) return
  kit.call = call
  if (call.isOver) return over(call)
  const me = call.people.find(({ userID }) => userID === myID())
  const others = call.people.filter(person => person !== me && person.state === 'in')
  // Whoever comes later offers: the others are ready by then.
  mesh.follow(others.map(({ userID, joined }) => ({ id: userID, offers: me!.joined > joined })))
}

function take(link: CallLink) {
  if (mesh && kit.call?.id === link.call) mesh.take(link.from, link.description)
  else if (kit.joining) early.push(link)
}

function over(call: Call) {
  close()
  $t(endText(call, myID()))
}

export function hangUp() {
  const { call } = kit
  if (!call) return
  void (mesh ? leaveCall(call.id, device) : refuse(call.id))
  close()
}

/** Until the service knows, the caller waits and the user's other devices ring. */
async function refuse(id: string) {
  const rings = () =>
    currentClient()
      ?.standingSignals()
      .some(({ kind, data }) => kind === 'call' && (data as Call).id === id)
  do {
    if (await refuseCall(id)) return
    await wait(2000)
  } while (rings())
}

/** Shows the call that rings, and lets go of one that rings no more. What the phone is busy with goes first. */
function followRing() {
  if (mesh || kit.joining || kit.call?.id === rung?.data.id) return
  const signal = rung
  close()
  if (!signal || !canCall) return
  rung = signal
  kit.call = signal.data
  stopRing = ring()
}

function silence() {
  stopRing()
  stopRing = () => {}
  rung = undefined
}

function close() {
  silence()
  clearInterval(pulsing)
  void stayAwake?.then(lock => lock?.release())
  stayAwake = undefined
  mesh?.close()
  mesh = undefined
  leaveMicrophone(talk)
  early = []
  kit.own?.getTracks().forEach(track => track.stop())
  Object.assign(kit, nothing, { joining: kit.joining })
}

export function switchMicrophone() {
  kit.microphone = !kit.microphone
  for (const track of kit.own?.getAudioTracks() ?? []) track.enabled = kit.microphone
}

export function switchCamera() {
  const tracks = kit.own?.getVideoTracks() ?? []
  if (!tracks.length) return $t('没有可用的摄像头')
  kit.camera = !kit.camera
  for (const track of tracks) track.enabled = kit.camera
  void follow()
}

/** Only the service itself rings: what other phones send under the same name is nothing to rely on. */
const isGenuine = ({ from }: { from: string }) => from === 'administrator'

/** Hears of calls as long as the calling component stands, which is as long as someone is signed in. */
export function startCallKit() {
  const calls = signalsOf<Call>('call')
  calls.onReceived(signal => {
    if (!isGenuine(signal)) return
    rung = signal
    followRing()
  })
  calls.onEnded(({ ID }) => {
    if (ID !== rung?.ID) return
    rung = undefined
    followRing()
  })
  signalsOf<Call>('callState').onReceived(signal => isGenuine(signal) && update(signal.data))
  signalsOf<CallLink>('callLink').onReceived(signal => isGenuine(signal) && take(signal.data))
  onScopeDispose(() => {
    close()
    giveUp()
  })
}
