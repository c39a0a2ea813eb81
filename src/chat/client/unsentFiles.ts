import { createStore, del, get, keys, set, type UseStore } from 'idb-keyval'
import { isInUserData } from '@/platform/storage'
import { fromStored, toStored, type StoredFile } from '@/platform/storedFile'
import type { ChatMessage, LocalFile } from './types'
import { uploads } from './uploads'

const unsentFiles = new Map<string, LocalFile>()

/** In bytes. Larger files are lost when the app is closed. */
const maxStoredSize = 10 * 1024 * 1024

let store: UseStore | undefined
let latestAccess: Promise<unknown> = Promise.resolve()
/**
 * Runs `use` with the database of unsent files, which are stored by the `ID` of their message. Returns undefined if
 * the browser refuses. Calls run one after the other, so that a file isn't deleted before it is stored.
 */
async function withStore<Result>(use: (store: UseStore) => Promise<Result>) {
  if (!('indexedDB' in globalThis)) return
  const result = latestAccess.then(() => use((store ??= createStore('chat', 'unsentFiles'))))
  latestAccess = result.catch(error => console.error('unsent file', error))
  return result.catch(() => undefined)
}

export function storeUnsentFile(ID: string, { file, url, after }: LocalFile) {
  unsentFiles.set(ID, { file, url, after })
  if (file.size <= maxStoredSize)
    void withStore(async store => set(ID, { file: await toStored(file), url }, store))
}

export const unsentFile = (ID: string) => unsentFiles.get(ID)

export function deleteUnsentFile(ID: string) {
  const unsent = unsentFiles.get(ID)
  if (!unsent) return
  unsentFiles.delete(ID)
  URL.revokeObjectURL(unsent.url.split('#')[0])
  void withStore(store => del(ID, store))
}

/** Called at the end of the session. Keeps the files of messages that the user can still send later. */
export function releaseUnsentFiles() {
  unsentFiles.clear()
  for (const { cancel } of uploads.values()) cancel()
  void withStore(async store => {
    for (const ID of await keys<string>(store)) if (!isInUserData(ID)) await del(ID, store)
  })
}

/** Matches object URLs in JSON. They are only valid until the app is closed. */
const objectUrl = /blob:[^"\\]*[\da-f-]{36}[^"\\]*/g

/** Replaces the object URL in a message by `address`. */
export const withAddress = <Message extends ChatMessage>(message: Message, address: string) =>
  ({
    ...message,
    payload: JSON.parse(JSON.stringify(message.payload).replace(objectUrl, address)),
  }) as Message

/** Whether a message contains a file that has not been uploaded. The file itself may be lost. */
export const hasLocalFile = ({ type, payload }: ChatMessage) =>
  type !== 'TIMTextElem' && JSON.stringify(payload).search(objectUrl) >= 0

/** Gives the message a new object URL, since the old one is invalid after a restart of the app. */
export async function withStoredFile(message: ChatMessage) {
  const stored = await withStore(store => get<{ file: StoredFile | File; url: string }>(message.ID, store))
  if (!stored) return message
  const file = fromStored(stored.file)
  const [, ending] = /(#.*)?$/.exec(stored.url)!
  const url = URL.createObjectURL(file) + (ending ?? '')
  unsentFiles.set(message.ID, { file, url })
  return withAddress(message, url)
}
