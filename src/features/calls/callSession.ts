import { followCall, leaveCall, linkCall } from '@/api/calls'
import type { Call, CallLink, JoinedCall } from '@/api/records/calls'
import { toast, hideLoading, showLoading } from '@/app/toasts'
import { chatClient } from '@/chat/currentClient'
import { PeerConnections } from '@/platform/calls/peerConnections'
import { openCallMedia } from '@/platform/calls/callMedia'
import { releaseMicrophone, takeMicrophone } from '@/platform/microphone'
import { useSignedIn } from '@/stores/signedIn'
import { endText } from './callTexts'

/** Milliseconds between two words to the service. */
const pulse = 3000
/** Milliseconds without an answer after which the user is told, and those after which the service has let go. */
const [unsteady, lost] = [5000, 15_000]

export const busy = '你正在通话中'
const talking = { keeps: busy }

const myID = () => useSignedIn().user?.userCode ?? ''

/** This phone's part in one call, from the tap that begins it to its end. */
export class CallSession {
  own?: MediaStream
  /** What the others send, by user id. */
  streams: Record<string, MediaStream> = {}
  microphone = true
  camera = true
  /** Neither the service nor any of the others is heard. */
  isCutOff = false
  isOver = false

  private id = ''
  /** This phone. Empty until the service is asked. */
  private device = ''
  private mesh?: PeerConnections
  /** When the service was last heard of. */
  private heard = 0
  /** What other phones have sent before this one was ready. */
  private early: CallLink[] = []
  private readonly undo: (() => void)[] = []

  /** `call` is as the service tells it, or as it rang here. The caller has none yet. */
  constructor(public call?: Call) {}

  /** Takes part once microphone and camera are open. `ask` tells the service, which may have heard it in any case. */
  async join(
    id: string,
    isVideo: boolean,
    ask: (device: string) => Promise<{ data: JoinedCall } | undefined>,
  ) {
    const taken = takeMicrophone(talking)
    if (taken) return this.end(taken)
    this.atEnd(() => releaseMicrophone(talking))
    void showLoading('正在接通')
    const own = await openCallMedia(isVideo).catch(() => undefined)
    if (!own) return this.end('无法使用麦克风，请检查后重试')
    this.atEnd(() => own.getTracks().forEach(track => track.stop()))
    const client = await chatClient().catch(() => undefined)
    if (!client) return this.end('聊天服务未连接，请稍后重试')
    if (this.isOver) return
    this.id = id
    this.device = client.device
    // The others need not wait until the service misses this phone.
    const leave = () => this.leave()
    window.addEventListener('pagehide', leave)
    this.atEnd(() => window.removeEventListener('pagehide', leave))
    const answer = await ask(this.device)
    this.id = answer?.data.call.id ?? id
    if (answer && !this.isOver) this.enter(answer.data, own)
    else this.leave()
  }

  private enter({ call, iceServers }: JoinedCall, own: MediaStream) {
    void hideLoading()
    // Both have called each other, the other one without picture.
    if (!call.isVideo)
      for (const track of own.getVideoTracks()) {
        track.stop()
        own.removeTrack(track)
      }
    this.own = own
    this.camera = own.getVideoTracks().length > 0
    const mesh = new PeerConnections({
      local: own,
      iceServers,
      send: (to, description) => linkCall(this.id, { device: this.device, to, description }),
      received: (from, stream) => (this.streams = { ...this.streams, [from]: stream }),
    })
    this.mesh = mesh
    this.atEnd(() => mesh.close())
    this.call = call
    this.update(call)
    this.early.forEach(link => this.take(link))
    if (this.isOver) return

    const timers = [setInterval(() => void this.follow(), pulse), setInterval(() => this.listen(), 1000)]
    this.atEnd(() => timers.forEach(clearInterval))
    // The screen stays on as long as there is something to see.
    const awake = call.isVideo ? navigator.wakeLock?.request('screen').catch(() => undefined) : undefined
    this.atEnd(() => void awake?.then(lock => lock?.release()))
    void this.follow()
  }

  private async follow() {
    this.mesh?.mend()
    const { id, device, camera } = this
    const answer = await followCall(id, { device, camera })
    if (!answer || this.isOver) return
    if (answer.data) this.update(answer.data)
    else this.end(endText(this.call!, myID()))
  }

  /** While the others are heard, only the service is away: the talk goes on. */
  private listen() {
    const silence = this.mesh!.isConnected() ? 0 : Date.now() - this.heard
    this.isCutOff = silence > unsteady
    if (silence <= lost) return
    this.leave()
    toast(endText(this.call!, myID()))
  }

  /** The service tells how the call stands. */
  update(call: Call) {
    if (!this.mesh || this.id !== call.id) return
    this.heard = Date.now()
    if (call.version < this.call!.version) return
    this.call = call
    if (call.isOver) return this.end(endText(call, myID()))
    const me = call.people.find(({ userID }) => userID === myID())
    const others = call.people.filter(person => person !== me && person.state === 'in')
    // Whoever comes later offers: the others are ready by then.
    this.mesh.follow(others.map(({ userID, joined }) => ({ id: userID, offers: me!.joined > joined })))
  }

  /** Another phone of the call wants to connect. */
  take(link: CallLink) {
    if (!this.mesh) this.early.push(link)
    else if (this.id === link.call) this.mesh.take(link.from, link.description)
  }

  switchMicrophone() {
    this.microphone = !this.microphone
    for (const track of this.own?.getAudioTracks() ?? []) track.enabled = this.microphone
  }

  switchCamera() {
    const tracks = this.own?.getVideoTracks() ?? []
    if (!tracks.length) return toast('没有可用的摄像头')
    this.camera = !this.camera
    for (const track of tracks) track.enabled = this.camera
    void this.follow()
  }

  leave() {
    if (this.device) void leaveCall(this.id, this.device)
    this.end()
  }

  private atEnd(undo: () => void) {
    if (this.isOver) undo()
    else this.undo.push(undo)
  }

  end(text?: string) {
    if (this.isOver) return
    this.isOver = true
    if (!this.own) void hideLoading()
    this.undo.forEach(undo => undo())
    if (text) toast(text)
  }
}
