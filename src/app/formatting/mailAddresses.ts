const domain = String.raw`@[a-z\d-]+(\.[a-z\d-]+)*\.[a-z]`
const somewhere = new RegExp(String.raw`[^\s@<>]${domain}`, 'i')
const whole = new RegExp(String.raw`^[^\s@<>,，;；"]+${domain}[a-z\d-]*$`, 'i')

/** What people type into a line for several addresses, one by one. */
export const splitAddresses = (text: string) =>
  text
    .split(/[,，;；]/)
    .map(address => address.trim())
    .filter(Boolean)

/** A name may stand before the address: "林小满 <linxm@…>". */
export const hasAddress = (text: string) => somewhere.test(text)

/** Says which of several has none. */
export function addressProblem(addresses: string[]) {
  const wrong = addresses.find(address => !hasAddress(address))
  return wrong === undefined ? '' : `请填写正确邮箱：${wrong}`
}

/** Nothing but the address. */
export const isBareAddress = (text: string) => whole.test(text)

/** The address of "name <address>"; what has no brackets is one itself. */
export const bareAddress = (text: string) => {
  const begin = text.lastIndexOf('<') + 1
  const end = text.lastIndexOf('>')
  return text.slice(begin, end < begin ? undefined : end).trim()
}
