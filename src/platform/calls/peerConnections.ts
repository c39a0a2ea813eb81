/** Milliseconds to look for ways to this phone. An unreachable server must not hold up those that are known. */
const timeToGather = 2000
/** Milliseconds from an offer to the next one, when there is still no connection. */
const timeToConnect = 8000

interface Peer {
  connection: RTCPeerConnection
  /** This side begins, also after a break. */
  offers: boolean
  offered: number
  /** One agreement after the other. */
  queue: Promise<unknown>
}

type Description = { type: 'offer' | 'answer'; sdp: string }

/** The connections of this phone to each other one in a call. */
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

  /** Connects with those who are new in the call and lets go of those who are not in it any more. */
  follow(others: { id: string; offers: boolean }[]) {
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
    // Without a camera of its own the phone still shows those of the others.
    if (offers && !local.getVideoTracks().length)
      connection.addTransceiver('video', { direction: 'recvonly' })
    connection.ontrack = ({ streams: [stream] }) => received(id, stream)
    this.peers.set(id, { connection, offers, offered: 0, queue: Promise.resolve() })
  }

  private offer(id: string) {
    this.peers.get(id)!.offered = Date.now()
    this.inTurn(id, async connection => {
      const restart = connection.signalingState !== 'stable' || !!connection.remoteDescription
      await connection.setLocalDescription(await connection.createOffer({ iceRestart: restart }))
      await this.tell(id, connection)
    })
  }

  /** Another phone has offered or answered. */
  take(id: string, description: Description) {
    this.inTurn(id, async connection => {
      // The answer to an offer that a newer one has replaced.
      if (description.type === 'answer' && connection.signalingState !== 'have-local-offer') return
      await connection.setRemoteDescription(description)
      if (description.type === 'answer') return
      await connection.setLocalDescription()
      await this.tell(id, connection)
    })
  }

  /** Connections that broke, or never came about, begin anew. */
  mend() {
    for (const [id, { connection, offers, offered }] of this.peers) {
      const isLate = offered + timeToConnect < Date.now()
      if (offers && isLate && connection.connectionState !== 'connected') this.offer(id)
    }
  }

  /** At least one of the others is heard. */
  isConnected = () =>
    [...this.peers.values()].some(({ connection }) => connection.connectionState === 'connected')

  private inTurn(id: string, agree: (connection: RTCPeerConnection) => Promise<unknown>) {
    const peer = this.peers.get(id)
    if (!peer) return
    peer.queue = peer.queue
      .then(() => agree(peer.connection))
      .catch(error => {
        if (peer.connection.signalingState !== 'closed') console.warn('call', id, error)
      })
  }

  private async tell(id: string, connection: RTCPeerConnection) {
    await gathered(connection)
    const { type, sdp } = connection.localDescription!
    await this.options.send(id, { type: type as Description['type'], sdp })
  }

  close() {
    for (const { connection } of this.peers.values()) connection.close()
    this.peers.clear()
  }
}

const gathered = (connection: RTCPeerConnection) =>
  new Promise<void>(resolve => {
    if (connection.iceGatheringState === 'complete') return resolve()
    connection.addEventListener('icegatheringstatechange', () => {
      if (connection.iceGatheringState === 'complete') resolve()
    })
    setTimeout(resolve, timeToGather)
  })
