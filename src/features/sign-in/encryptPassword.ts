/** Also called at the first tap into the form, to load the library early. */
export const loadEncryptor = () => import('jsencrypt')

/** Encrypts a password with the server's public key. An empty password stays empty. */
export async function encryptPassword(password: string, pk: string) {
  if (!password) return ''
  const { JSEncrypt } = await loadEncryptor()
  const encryptor = new JSEncrypt()
  encryptor.setPublicKey(pk)
  return encryptor.encrypt(password) || ''
}
