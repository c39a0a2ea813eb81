import { randomId } from './randomId'
import { serverConfig } from './settings'
import { ReconnectingSocket, standardTiming } from './reconnectingSocket'
import { localGet, localSave } from './storage'

const address = `${serverConfig.apiBaseUrl}/jPush/connection`

interface PushedNotice {
  event: string
  messageID: string
}

/** The id of this phone at the push service, made at the first start. */
export function registrationID() {
  const known = localGet<string>('registerID')
  if (known) return known
  const id = randomId()
  localSave('registerID', id)
  return id
}

let stop = () => {}
/** Ids of the notices that came. The server repeats one whose receipt got lost. */
const taken = new Set<string>()

/** Takes the notices for whoever is signed in with the token, and no others. */
export function startPush<Notice extends PushedNotice>(token: string, onNotice: (notice: Notice) => void) {
  stop()
  const line = new ReconnectingSocket<Notice>(address, standardTiming, {
    onOpen: () => line.ask('login', { token }, ({ code }) => (code ? stop() : line.connected())),
    onEvent(notice) {
      const { messageID } = notice
      line.ask('received', { messageID })
      if (taken.has(messageID)) return
      taken.add(messageID)
      onNotice(notice)
    },
  })
  line.open()
  stop = () => line.close()
}

export const stopPush = () => stop()
