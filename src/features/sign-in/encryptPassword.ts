/** The encryptor loads while the user types. */
export const loadEncryptor = () => import('jsencrypt')

/** A password travels only under the server's key; an empty one stays empty. */
export async function encryptPassword(password: string, pk: string) {
  if (!password) return ''
  const { JSEncrypt } = await loadEncryptor()
  const encryptor = new JSEncrypt()
  encryptor.setPublicKey(pk)
  return encryptor.encrypt(password) || ''
}
