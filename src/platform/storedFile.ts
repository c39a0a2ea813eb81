/** A file as a browser's database takes it everywhere: in private tabs of iPhones it refuses a `File`. */
export interface StoredFile {
  bytes: ArrayBuffer
  name: string
  type: string
}

export const toStored = async (file: File): Promise<StoredFile> => ({
  bytes: await file.arrayBuffer(),
  name: file.name,
  type: file.type,
})

/** Where a browser takes it, the file itself may be stored. */
export const fromStored = (stored: StoredFile | File) =>
  stored instanceof File ? stored : new File([stored.bytes], stored.name, { type: stored.type })
