import { createServer, type AddressInfo } from 'node:net'

/** For programs that can't choose a free port themselves. */
export async function freePort() {
  const server = createServer()
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  await new Promise(resolve => server.close(resolve))
  return port
}
