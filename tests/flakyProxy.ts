import { setMaxListeners } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'

/** Node has no `WebSocket` of a browser, nor its window, which here remembers nothing. */
export async function emulateBrowser() {
  const { WebSocket } = await import('ws')
  const [window, document] = [new EventTarget(), new EventTarget()]
  setMaxListeners(0, window, document)
  Object.assign(document, { visibilityState: 'visible' })
  const sessionStorage = { getItem: () => null, setItem: () => {} }
  Object.assign(globalThis, { WebSocket, window, document, sessionStorage })
}

/** A way to a server that can fail as a phone's line does. */
export async function openFlakyProxy(port: number) {
  const pairs = new Set<[phone: Socket, server: Socket]>()
  let isOut = false
  let rate = Infinity
  const proxy = createServer(phone => {
    if (isOut) return phone.destroy()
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
    /** No connection until `back`. */
    goOffline() {
      isOut = true
      cut()
    },
    goOnline: () => (isOut = false),
    /** Carries only so many bytes a second, each way. */
    limitRate: (bytes: number) => (rate = bytes),
    /** What the phone says still arrives, but no answer comes back. The connection stays open. */
    loseResponses: () => pairs.forEach(([phone, server]) => server.unpipe(phone).resume()),
    /** The connection stays open, and nothing passes any more. */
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
