/** Bytes at the beginning of a file that are enough to detect its encoding. */
export const encodingSampleSize = 64 * 1024

/** Detects the encoding of a text. Old files from Chinese Windows use GB 18030. */
export function detectEncoding(sample: Uint8Array) {
  const [first, second] = sample
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  if (first === 0xfe && second === 0xff) return 'utf-16be'
  const canDecode = (encoding: string) => {
    try {
      // `stream` allows the sample to end in the middle of a character.
      new TextDecoder(encoding, { fatal: true }).decode(sample, { stream: true })
      return true
    } catch {
      return false
    }
  }
  return ['utf-8', 'gb18030'].find(canDecode) ?? 'utf-8'
}

export const decodeText = (bytes: Uint8Array) =>
  new TextDecoder(detectEncoding(bytes)).decode(bytes, { stream: true })
