/** How long to collect ICE candidates, in ms. The call must not wait for an ICE server that doesn't answer. */
const gatheringTimeout = 2000
/** Time until an offer is repeated if there is no connection, in ms. */
const connectTimeout = 8000

interface Peer {
  connection: RTCPeerConnection
  /** Whether this side sends the offers, also after the connection broke. */
  offers: boolean
  offeredAt: number
  /** Offers and answers are handled one after the other. */
  queue: Promise<unknown>
}

type Description = { type: 'offer' | 'answer'; sdp: string }

/** The WebRTC connections to all others in a call. */
export class PeerConnections {
  private readonly peers = new Map<string, Peer>()

  constructor(
    private readonly options: {
      local: MediaStream
      iceServers: RTCIceServer[]
      send: (to: string, description: Description) => Promise<unknown>
      received: (from: string, stream: MediaStream) => void
    },
  ) {}

  /** Connects to new participants and disconnects from those who have left the call. */
  setParticipants(others: { id: string; offers: boolean }[]) {
    for (const [id, { connection }] of this.peers)
      if (!others.some(other => other.id === id)) {
        connection.close()
        this.peers.delete(id)
      }
    for (const { id, offers } of others) {
      if (this.peers.has(id)) continue
      this.connect(id, offers)
      if (offers) this.offer(id)
    }
  }

  private connect(id: string, offers: boolean) {
    const { local, iceServers, received } = this.options
    const connection = new RTCPeerConnection({ iceServers })
    for (const track of local.getTracks()) connection.addTrack(track, local)
    // A phone without a camera still receives the videos of the others.
    if (offers && !local.getVideoTracks().length)
      connection.addTransceiver('video', { direction: 'recvonly' })
    connection.ontrack = ({ streams: [stream] }) => received(id, stream)
    this.peers.set(id, { connection, offers, offeredAt: 0, queue: Promise.resolve() })
  }

  private offer(id: string) {
    this.peers.get(id)!.offeredAt = Date.now()
    this.enqueue(id, async connection => {
      const restart = connection.signalingState !== 'stable' || !!connection.remoteDescription
      await connection.setLocalDescription(await connection.createOffer({ iceRestart: restart }))
      await this.sendDescription(id, connection)
    })
  }

  receive(id: string, description: Description) {
    this.enqueue(id, async connection => {
      // A repeated offer may get two answers. Only the first counts.
      if (description.type === 'answer' && connection.signalingState !== 'have-local-offer') return
      await connection.setRemoteDescription(description)
      if (description.type === 'answer') return
      await connection.setLocalDescription()
      await this.sendDescription(id, connection)
    })
  }

  /** Sends new offers for connections that broke or were never established. */
  reconnect() {
    for (const [id, { connection, offers, offeredAt }] of this.peers) {
      const isOverdue = offeredAt + connectTimeout < Date.now()
      if (offers && isOverdue && connection.connectionState !== 'connected') this.offer(id)
    }
  }

  /** Whether at least one participant is connected. */
  isConnected = () =>
    [...this.peers.values()].some(({ connection }) => connection.connectionState === 'connected')

  private enqueue(id: string, negotiate: (connection: RTCPeerConnection) => Promise<unknown>) {
    const peer = this.peers.get(id)
    if (!peer) return
    peer.queue = peer.queue
      .then(() => negotiate(peer.connection))
      .catch(error => {
        if (peer.connection.signalingState !== 'closed') console.warn('call', id, error)
      })
  }

  private async sendDescription(id: string, connection: RTCPeerConnection) {
    await candidatesGathered(connection)
    const { type, sdp } = connection.localDescription!
    await this.options.send(id, { type: type as Description['type'], sdp })
  }

  close() {
    for (const { connection } of this.peers.values()) connection.close()
    this.peers.clear()
  }
}

const candidatesGathered = (connection: RTCPeerConnection) =>
  new Promise<void>(resolve => {
    if (connection.iceGatheringState === 'complete') return resolve()
    connection.addEventListener('icegatheringstatechange', () => {
      if (connection.iceGatheringState === 'complete') resolve()
    })
    setTimeout(resolve, gatheringTimeout)
  })
