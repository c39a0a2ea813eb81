import { setMaxListeners } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'

/** Defines the browser's `WebSocket` and `window` for Node, with a storage that stays empty. */
export async function emulateBrowser() {
  const { WebSocket } = await import('ws')
  const [window, document] = [new EventTarget(), new EventTarget()]
  setMaxListeners(0, window, document)
  Object.assign(document, { visibilityState: 'visible' })
  const sessionStorage = { getItem: () => null, setItem: () => {} }
  Object.assign(globalThis, { WebSocket, window, document, sessionStorage })
}

/** Starts a proxy to the server whose connections can fail. */
export async function openFlakyProxy(port: number) {
  const pairs = new Set<[phone: Socket, server: Socket]>()
  let isOffline = false
  let rate = Infinity
  const proxy = createServer(phone => {
    if (isOffline) return phone.destroy()
    const server = connect(port, '127.0.0.1')
    const pair: [Socket, Socket] = [phone, server]
    pairs.add(pair)
    phone.pipe(server).pipe(phone)
    for (const socket of pair)
      socket.on('data', ({ length }: Buffer) => {
        if (rate === Infinity) return
        socket.pause()
        setTimeout(() => socket.resume(), (1000 * length) / rate)
      })
    const end = () => {
      phone.destroy()
      server.destroy()
      pairs.delete(pair)
    }
    for (const socket of pair) socket.on('error', end).on('close', end)
  })
  await new Promise<void>(resolve => proxy.listen(0, '127.0.0.1', resolve))
  const cut = () => pairs.forEach(([phone]) => phone.destroy())
  return {
    port: (proxy.address() as AddressInfo).port,
    cut,
    /** Closes all connections, and refuses new ones until `goOnline`. */
    goOffline() {
      isOffline = true
      cut()
    },
    goOnline: () => (isOffline = false),
    /** Limits the rate in each direction, in bytes per second. */
    limitRate: (bytes: number) => (rate = bytes),
    /** Requests still arrive, but their responses are lost. The connection stays open. */
    loseResponses: () => pairs.forEach(([phone, server]) => server.unpipe(phone).resume()),
    /** No data arrives any more, but the connection stays open. */
    freeze: () =>
      pairs.forEach(([phone, server]) => {
        server.unpipe(phone).resume()
        phone.unpipe(server).resume()
      }),
    close() {
      cut()
      proxy.close()
    },
  }
}
