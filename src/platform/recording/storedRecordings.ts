import { createStore, delMany, getMany, keys, set, type UseStore } from 'idb-keyval'

/** A recording that lies on this device until the server has it. It outlasts the session of its owner. */
export interface StoredRecording {
  /** The `userId`. */
  owner: string
  /** What it belongs to. */
  subject: string
  /** Names sort by their start. */
  name: string
  /** Milliseconds. */
  duration: number
}

/** Each piece lies by itself, so that an app that is closed loses only the last one. `end` is its place in the sound. */
type Place = [owner: string, subject: string, name: string, end: number]

let opened: UseStore | undefined
const store = () => (opened ??= createStore('recordings', 'pieces'))

export const storeChunk = (place: Place, bytes: ArrayBuffer) => set(place, bytes, store())

/** What a user's recordings left here, the earliest first. */
export async function listRecordings(user: string) {
  const sounds = new Map<string, StoredRecording>()
  for (const [owner, subject, name, duration] of await keys<Place>(store()))
    if (owner === user) sounds.set(name, { owner, subject, name, duration })
  return [...sounds.values()].sort((one, other) => (one.name < other.name ? -1 : 1))
}

const placesOf = async (sound: Pick<StoredRecording, 'name'>) =>
  (await keys<Place>(store())).filter(([, , name]) => name === sound.name)

export async function readRecording(sound: Pick<StoredRecording, 'name'>) {
  const pieces = await getMany<ArrayBuffer>(await placesOf(sound), store())
  return new File(pieces as ArrayBuffer[], `${sound.name}.mp3`, { type: 'audio/mpeg' })
}

export const deleteRecording = async (sound: Pick<StoredRecording, 'name'>) =>
  delMany(await placesOf(sound), store())
