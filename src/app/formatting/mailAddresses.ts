const domain = String.raw`@[a-z\d-]+(\.[a-z\d-]+)*\.[a-z]`
const containedAddress = new RegExp(String.raw`[^\s@<>]${domain}`, 'i')
const addressOnly = new RegExp(String.raw`^[^\s@<>,，;；"]+${domain}[a-z\d-]*$`, 'i')

export const splitAddresses = (text: string) =>
  text
    .split(/[,，;；]/)
    .map(address => address.trim())
    .filter(Boolean)

/** Whether the text contains an address, maybe after a name: "林小满 <linxm@…>". */
export const hasAddress = (text: string) => containedAddress.test(text)

/** Error message for the first invalid address. */
export function addressProblem(addresses: string[]) {
  const invalid = addresses.find(address => !hasAddress(address))
  return invalid === undefined ? '' : `请填写正确邮箱：${invalid}`
}

/** Whether the text is an address without a name. */
export const isBareAddress = (text: string) => addressOnly.test(text)

/** Returns the address of "name <address>", or the text itself if it has no brackets. */
export const bareAddress = (text: string) => {
  const start = text.lastIndexOf('<') + 1
  const end = text.lastIndexOf('>')
  return text.slice(start, end < start ? undefined : end).trim()
}
