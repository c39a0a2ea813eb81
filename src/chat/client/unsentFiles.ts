import { createStore, del, get, keys, set, type UseStore } from 'idb-keyval'
import { isInUserData } from '@/platform/storage'
import { fromStored, toStored, type StoredFile } from '@/platform/storedFile'
import type { ChatMessage, LocalFile } from './types'
import { uploads } from './uploads'

const held = new Map<string, LocalFile>()

/** Bytes. Larger files are lost with the end of the app. */
const largestKept = 10 * 1024 * 1024

let store: UseStore | undefined
let last: Promise<unknown> = Promise.resolve()
/**
 * The files on the phone, by the `ID` of their message. A browser may refuse to keep any. One after the other: what is
 * dropped may still be on its way there.
 */
async function onPhone<Result>(use: (store: UseStore) => Promise<Result>) {
  if (!('indexedDB' in globalThis)) return
  const result = last.then(() => use((store ??= createStore('chat', 'unsentFiles'))))
  last = result.catch(error => console.error('unsent file', error))
  return result.catch(() => undefined)
}

export function storeUnsentFile(ID: string, { file, url, after }: LocalFile) {
  held.set(ID, { file, url, after })
  if (file.size <= largestKept)
    void onPhone(async store => set(ID, { file: await toStored(file), url }, store))
}

export const unsentFile = (ID: string) => held.get(ID)

export function deleteUnsentFile(ID: string) {
  const unsent = held.get(ID)
  if (!unsent) return
  held.delete(ID)
  URL.revokeObjectURL(unsent.url.split('#')[0])
  void onPhone(store => del(ID, store))
}

/** The session ends. The phone keeps the files of messages that still wait there for their user. */
export function releaseUnsentFiles() {
  held.clear()
  for (const { stop } of uploads.values()) stop()
  void onPhone(async store => {
    for (const ID of await keys<string>(store)) if (!isInUserData(ID)) await del(ID, store)
  })
}

/** What shows a file on this phone, in a payload as JSON. Each start of the app gives it another one. */
const localAddress = /blob:[^"\\]*[\da-f-]{36}[^"\\]*/g

/** The message with another address in place of the one that shows the file on this phone. */
export const withAddress = <Message extends ChatMessage>(message: Message, address: string) =>
  ({
    ...message,
    payload: JSON.parse(JSON.stringify(message.payload).replace(localAddress, address)),
  }) as Message

/** Tells of a file that only this phone has, also when it is lost. */
export const hasLocalFile = ({ type, payload }: ChatMessage) =>
  type !== 'TIMTextElem' && JSON.stringify(payload).search(localAddress) >= 0

/** After a restart of the app the former address shows nothing: the message gets a new one. */
export async function withStoredFile(message: ChatMessage) {
  const kept = await onPhone(store => get<{ file: StoredFile | File; url: string }>(message.ID, store))
  if (!kept) return message
  const file = fromStored(kept.file)
  const [, ending] = /(#.*)?$/.exec(kept.url)!
  const url = URL.createObjectURL(file) + (ending ?? '')
  held.set(message.ID, { file, url })
  return withAddress(message, url)
}
