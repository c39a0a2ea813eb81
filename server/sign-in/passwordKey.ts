import { constants, generateKeyPair, privateDecrypt, type KeyObject } from 'node:crypto'
import { promisify } from 'node:util'

/** Passwords travel encrypted under this pair, which lives as long as the server runs. */
let pair: Promise<{ publicKey: KeyObject; privateKey: KeyObject }> | undefined
const keys = () => (pair ??= promisify(generateKeyPair)('rsa', { modulusLength: 2048 }))

/** The public key as the app's encryptor takes it: base64 without frame. */
export async function publicKey() {
  const { publicKey } = await keys()
  return publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
}

/** The text that was encrypted under the public key, or nothing when it was not. */
export async function decryptPassword(encrypted: string) {
  const { privateKey } = await keys()
  try {
    const block = privateDecrypt(
      { key: privateKey, padding: constants.RSA_NO_PADDING },
      Buffer.from(encrypted, 'base64'),
    )
    return withoutPadding(block)?.toString()
  } catch {
    return undefined
  }
}

/** A block is 0, 2, at least eight random bytes other than 0, 0, then the text (PKCS #1 v1.5). */
function withoutPadding(block: Buffer) {
  const end = block.indexOf(0, 2)
  return block[0] === 0 && block[1] === 2 && end >= 10 ? block.subarray(end + 1) : undefined
}
