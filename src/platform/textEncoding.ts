/** Bytes of a file's beginning that tell how its text is written. */
export const encodingSampleSize = 64 * 1024

/** How a text is written, by its beginning: old files from Windows have the encoding of mainland China. */
export function detectEncoding(beginning: Uint8Array) {
  const [first, second] = beginning
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  if (first === 0xfe && second === 0xff) return 'utf-16be'
  const fits = (encoding: string) => {
    try {
      // As a stream it may end in the middle of a character.
      new TextDecoder(encoding, { fatal: true }).decode(beginning, { stream: true })
      return true
    } catch {
      return false
    }
  }
  return ['utf-8', 'gb18030'].find(fits) ?? 'utf-8'
}

export const decodeText = (bytes: Uint8Array) =>
  new TextDecoder(detectEncoding(bytes)).decode(bytes, { stream: true })
