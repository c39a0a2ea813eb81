/** A file in a form that all browser databases accept. Private tabs on iPhones refuse `File` objects. */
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

/** `stored` is a `File` if the browser could store it as it was. */
export const fromStored = (stored: StoredFile | File) =>
  stored instanceof File ? stored : new File([stored.bytes], stored.name, { type: stored.type })
