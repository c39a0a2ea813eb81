import { followCall, leaveCall, linkCall } from '@/api/calls'
import type { Call, CallLink, JoinedCall } from '@/api/records/calls'
import { toast, hideLoading, showLoading } from '@/app/toasts'
import { chatClient } from '@/chat/currentClient'
import { PeerConnections } from '@/platform/calls/peerConnections'
import { openCallMedia } from '@/platform/calls/callMedia'
import { releaseMicrophone, takeMicrophone } from '@/platform/microphone'
import { keepScreenOn } from '@/platform/wakeLock'
import { useSignedIn } from '@/stores/signedIn'
import { callEndText } from './callEndText'

/** In ms. */
const pollInterval = 3000
/** Time without contact until the user sees a warning, and until this phone leaves the call. In ms. */
const [unstableAfter, disconnectedAfter] = [5000, 15_000]

export const busyMessage = '你正在通话中'
const microphoneUse = { busyMessage }

const myID = () => useSignedIn().user?.userCode ?? ''

/** This phone's part in a call, from the tap that starts or answers it to its end. */
export class CallSession {
  ownStream?: MediaStream
  /** Streams of the other participants, by user id. */
  streams: Record<string, MediaStream> = {}
  microphone = true
  camera = true
  /** Whether neither the service nor another participant can be reached. */
  isReconnecting = false
  isOver = false

  private id = ''
  /** Id of this phone. Empty until it asks the service to join. */
  private device = ''
  private connections?: PeerConnections
  /** When the service last sent the state of the call. */
  private lastContactAt = 0
  /** Repeats what the service reported before this phone was ready, such as a person who answered at the same time. */
  private readonly earlyEvents: (() => void)[] = []
  private readonly cleanups: (() => void)[] = []

  /** For the caller, `call` is missing until the service returns it. */
  constructor(public call?: Call) {}

  /** Joins once microphone and camera are open. Leaves if `requestJoin` fails: perhaps only the response was lost. */
  async join(
    id: string,
    isVideo: boolean,
    requestJoin: (device: string) => Promise<{ data: JoinedCall } | undefined>,
  ) {
    const microphoneProblem = takeMicrophone(microphoneUse)
    if (microphoneProblem) return this.end(microphoneProblem)
    this.onEnd(() => releaseMicrophone(microphoneUse))
    void showLoading('正在接通')
    const own = await openCallMedia(isVideo).catch(() => undefined)
    if (!own) return this.end('无法使用麦克风，请检查后重试')
    this.onEnd(() => own.getTracks().forEach(track => track.stop()))
    const client = await chatClient().catch(() => undefined)
    if (!client) return this.end('聊天服务未连接，请稍后重试')
    if (this.isOver) return
    this.id = id
    this.device = client.device
    // Leaves when the app is closed, so that the others don't wait for this phone.
    const leave = () => this.leave()
    window.addEventListener('pagehide', leave)
    this.onEnd(() => window.removeEventListener('pagehide', leave))
    const answer = await requestJoin(this.device)
    this.id = answer?.data.call.id ?? id
    if (answer && !this.isOver) this.connect(answer.data, own)
    else this.leave()
  }

  private connect({ call, iceServers }: JoinedCall, own: MediaStream) {
    void hideLoading()
    // If two people call each other at once, they join one of the calls. It may have no video.
    if (!call.isVideo)
      for (const track of own.getVideoTracks()) {
        track.stop()
        own.removeTrack(track)
      }
    this.ownStream = own
    this.camera = own.getVideoTracks().length > 0
    const connections = new PeerConnections({
      local: own,
      iceServers,
      send: (to, description) => linkCall(this.id, { device: this.device, to, description }),
      received: (from, stream) => (this.streams = { ...this.streams, [from]: stream }),
    })
    this.connections = connections
    this.onEnd(() => connections.close())
    this.call = call
    this.update(call)
    this.earlyEvents.forEach(repeat => repeat())
    if (this.isOver) return

    const timers = [
      setInterval(() => void this.poll(), pollInterval),
      setInterval(() => this.checkContact(), 1000),
    ]
    this.onEnd(() => timers.forEach(clearInterval))
    this.onEnd(keepScreenOn())
    void this.poll()
  }

  private async poll() {
    this.connections?.reconnect()
    const { id, device, camera } = this
    const answer = await followCall(id, { device, camera })
    if (!answer || this.isOver) return
    if (answer.data) this.update(answer.data)
    else this.end(callEndText(this.call!, myID()))
  }

  /** Leaves the call if neither the service nor another participant can be reached for some time. */
  private checkContact() {
    const timeWithoutContact = this.connections!.isConnected() ? 0 : Date.now() - this.lastContactAt
    this.isReconnecting = timeWithoutContact > unstableAfter
    if (timeWithoutContact <= disconnectedAfter) return
    this.leave()
    toast(callEndText(this.call!, myID()))
  }

  /** Called with each new state of the call from the service. */
  update(call: Call) {
    if (!this.connections) return void this.earlyEvents.push(() => this.update(call))
    if (this.id !== call.id) return
    this.lastContactAt = Date.now()
    if (call.version < this.call!.version) return
    this.call = call
    if (call.isOver) return this.end(callEndText(call, myID()))
    const me = call.people.find(({ userID }) => userID === myID())
    const others = call.people.filter(person => person !== me && person.state === 'in')
    // The participant who joined later sends the offer, since the others are ready by then.
    this.connections.setParticipants(
      others.map(({ userID, joined }) => ({ id: userID, offers: me!.joined > joined })),
    )
  }

  receiveLink(link: CallLink) {
    if (!this.connections) this.earlyEvents.push(() => this.receiveLink(link))
    else if (this.id === link.call) this.connections.receive(link.from, link.description)
  }

  switchMicrophone() {
    this.microphone = !this.microphone
    for (const track of this.ownStream?.getAudioTracks() ?? []) track.enabled = this.microphone
  }

  switchCamera() {
    const tracks = this.ownStream?.getVideoTracks() ?? []
    if (!tracks.length) return toast('没有可用的摄像头')
    this.camera = !this.camera
    for (const track of tracks) track.enabled = this.camera
    void this.poll()
  }

  leave() {
    if (this.device) void leaveCall(this.id, this.device)
    this.end()
  }

  private onEnd(cleanup: () => void) {
    if (this.isOver) cleanup()
    else this.cleanups.push(cleanup)
  }

  end(text?: string) {
    if (this.isOver) return
    this.isOver = true
    if (!this.ownStream) void hideLoading()
    this.cleanups.forEach(undo => undo())
    if (text) toast(text)
  }
}
