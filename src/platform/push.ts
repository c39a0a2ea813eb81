import { randomId } from './randomId'
import { serverConfig } from './settings'
import { ReconnectingSocket, standardTiming } from './reconnectingSocket'
import { localGet, localSave } from './storage'

const address = `${serverConfig.apiBaseUrl}/jPush/connection`

interface PushedNotice {
  event: string
  messageID: string
}

/** Returns this phone's stored id. Creates one if there is none. */
export function registrationID() {
  const existing = localGet<string>('registerID')
  if (existing) return existing
  const id = randomId()
  localSave('registerID', id)
  return id
}

let stop = () => {}
/** Ids of received notices. The server sends a notice again if the confirmation got lost. */
const receivedIds = new Set<string>()

/** Receives push notifications for the user with this token. */
export function startPush<Notice extends PushedNotice>(token: string, onNotice: (notice: Notice) => void) {
  stop()
  const socket = new ReconnectingSocket<Notice>(address, standardTiming, {
    onOpen: () => socket.request('login', { token }, ({ code }) => (code ? stop() : socket.markConnected())),
    onEvent(notice) {
      const { messageID } = notice
      socket.request('received', { messageID })
      if (receivedIds.has(messageID)) return
      receivedIds.add(messageID)
      onNotice(notice)
    },
  })
  socket.open()
  stop = () => socket.close()
}

export const stopPush = () => stop()
