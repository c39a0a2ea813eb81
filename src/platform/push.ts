import type { PushNotice } from '@/api/records/push'
import { randomId } from '@/app/randomId'
import { serverConfig } from '@/app/settings'
import { Line, standardTiming } from './line'
import { localGet, localSave } from './storage'

const address = `${serverConfig.apiBaseUrl}/jPush/connection`

/** This phone in the push service. */
export function registrationID() {
  const known = localGet<string>('registerID')
  if (known) return known
  const id = randomId()
  localSave('registerID', id)
  return id
}

let stop = () => {}
/** A notice comes again when its receipt got lost. */
const taken = new Set<string>()

/** Takes the notices for whoever is signed in with the token, and no others. */
export function startPush(token: string, onNotice: (notice: PushNotice) => void) {
  stop()
  const line = new Line<PushNotice>(address, standardTiming, {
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
