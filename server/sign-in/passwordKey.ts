import { constants, generateKeyPair, privateDecrypt, type KeyObject } from 'node:crypto'
import { promisify } from 'node:util'

/** Keys that encrypt passwords sent by phones. Each start of the server creates new ones. */
let keyPair: Promise<{ publicKey: KeyObject; privateKey: KeyObject }> | undefined
const getKeyPair = () => (keyPair ??= promisify(generateKeyPair)('rsa', { modulusLength: 2048 }))

/** Returns the public key in the format of the app's encryptor: base64 without a header. */
export async function publicKey() {
  const { publicKey } = await getKeyPair()
  return publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
}

/** Returns undefined if the text was not encrypted with the public key. */
export async function decryptPassword(encrypted: string) {
  const { privateKey } = await getKeyPair()
  try {
    const block = privateDecrypt(
      { key: privateKey, padding: constants.RSA_NO_PADDING },
      Buffer.from(encrypted, 'base64'),
    )
    return removePadding(block)?.toString()
  } catch {
    return undefined
  }
}

/** Removes the padding of PKCS #1 v1.5: 0, 2, at least eight random bytes other than 0, and another 0. */
function removePadding(block: Buffer) {
  const end = block.indexOf(0, 2)
  return block[0] === 0 && block[1] === 2 && end >= 10 ? block.subarray(end + 1) : undefined
}
