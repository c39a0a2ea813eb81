import { createStore, delMany, getMany, keys, set, type UseStore } from 'idb-keyval'

/** A recording that is stored on this device until it has been uploaded, also after its owner has signed out. */
export interface StoredRecording {
  /** The `userId`. */
  owner: string
  /** Key of the recorded meeting or memo. */
  subject: string
  /** Begins with the start time, so names sort by time. */
  name: string
  /** In ms. */
  duration: number
}

/**
 * Each chunk is stored separately, so that only the last one is lost if the app is closed. `end` is the recording's
 * duration up to the end of the chunk, in ms.
 */
type ChunkKey = [owner: string, subject: string, name: string, end: number]

let openedStore: UseStore | undefined
const store = () => (openedStore ??= createStore('recordings', 'pieces'))

export const storeChunk = (place: ChunkKey, bytes: ArrayBuffer) => set(place, bytes, store())

/** The user's recordings on this device, oldest first. */
export async function listRecordings(user: string) {
  const recordings = new Map<string, StoredRecording>()
  for (const [owner, subject, name, duration] of await keys<ChunkKey>(store()))
    if (owner === user) recordings.set(name, { owner, subject, name, duration })
  return [...recordings.values()].sort((one, other) => (one.name < other.name ? -1 : 1))
}

const chunkKeysOf = async (recording: Pick<StoredRecording, 'name'>) =>
  (await keys<ChunkKey>(store())).filter(([, , name]) => name === recording.name)

export async function readRecording(recording: Pick<StoredRecording, 'name'>) {
  const chunks = await getMany<ArrayBuffer>(await chunkKeysOf(recording), store())
  return new File(chunks as ArrayBuffer[], `${recording.name}.mp3`, { type: 'audio/mpeg' })
}

export const deleteRecording = async (recording: Pick<StoredRecording, 'name'>) =>
  delMany(await chunkKeysOf(recording), store())
