import { createStore, del, entries, get, set, type UseStore } from 'idb-keyval'
import type { ChatMessage, LocalFile } from './types'
import { uploads } from './uploads'

const held = new Map<string, LocalFile>()

/** Bytes. Larger files are lost with the end of the app. */
const largestKept = 10 * 1024 * 1024

let store: UseStore | undefined
/** The files on the phone, by the `ID` of their message. A browser may refuse to keep any. */
async function onPhone<Result>(use: (store: UseStore) => Promise<Result>) {
  if (!('indexedDB' in globalThis)) return
  try {
    return await use((store ??= createStore('chat', 'unsentFiles')))
  } catch (error) {
    console.error('unsent file', error)
  }
}

type KeptFile = LocalFile & { from?: string }

export function keepFile({ ID, from }: Pick<ChatMessage, 'ID' | 'from'>, { file, url, after }: LocalFile) {
  held.set(ID, { file, url, after })
  if (file.size <= largestKept) void onPhone(store => set(ID, { file, url, from }, store))
}

export const unsentFile = (ID: string) => held.get(ID)

export function dropFile(ID: string) {
  const unsent = held.get(ID)
  if (!unsent) return
  held.delete(ID)
  URL.revokeObjectURL(unsent.url.split('#')[0])
  void onPhone(store => del(ID, store))
}

/** The session ends. What the phone has kept waits for its user. */
export function leaveFiles() {
  held.clear()
  for (const { stop } of uploads.values()) stop()
}

/** A user leaves the phone. */
export const dropFilesOf = (userCode: string) =>
  onPhone(async store => {
    for (const [ID, { from = userCode }] of await entries<string, KeptFile>(store))
      if (from === userCode) await del(ID, store)
  })

/** The message with another address in place of the one that shows the file on this phone. */
export const withAddress = <Message extends ChatMessage>(message: Message, url: string, address: string) =>
  ({
    ...message,
    payload: JSON.parse(JSON.stringify(message.payload).replaceAll(url, address)),
  }) as Message

/** Tells of a file that only this phone has, also when it is lost. */
export const hasLocalFile = ({ type, payload }: ChatMessage) =>
  type !== 'TIMTextElem' && /blob:[^"]*[\da-f-]{36}/.test(JSON.stringify(payload))

/** After a restart of the app the former address shows nothing: the message gets a new one. */
export async function withKeptFile(message: ChatMessage) {
  const kept = await onPhone(store => get<LocalFile>(message.ID, store))
  if (!kept) return message
  const [, ending] = /(#.*)?$/.exec(kept.url)!
  const url = URL.createObjectURL(kept.file) + (ending ?? '')
  held.set(message.ID, { file: kept.file, url })
  return withAddress(message, kept.url, url)
}
