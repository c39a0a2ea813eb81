import { ossUrl } from '@/platform/settings'

/** What an address ends with: "/" gives the name, "." the extension. */
export const afterLast = (mark: string, text: string) => text.slice(text.lastIndexOf(mark) + 1)

/** An extension counts at the end of the name, or of the address before its query. */
const endsWith = (extensions: string) => {
  const pattern = new RegExp(`\\.(${extensions})($|[?#&!])`, 'i')
  return (name: string | null | undefined) => pattern.test(name ?? '')
}

/** Only pictures that browsers can show. Others, such as TIFF and HEIC, are offered as files. */
export const isPictureName = endsWith('bmp|jpg|png|gif|svg|webp|jpeg')
export const isVideoName = endsWith('mp4|flv|ogg|avi|wmv|rmvb|mpg|mpeg|mov|rm|ram|swf|mkv|wma')

const officeTypes = ['docx', 'doc', 'xlsx', 'xls', 'xlsm', 'ppt', 'pptx', 'pdf']
/** Whether files of this extension open in the online editor. */
export const canEditOnline = (extension?: string | null) =>
  officeTypes.includes(extension?.toLowerCase() ?? '')

/** `fileType` is what follows the first "." of the name. */
export function nameAndType({ name }: { name: string }) {
  const query = name.lastIndexOf('?')
  return { name, fileType: name.slice(name.indexOf('.') + 1, query < 0 ? undefined : query) }
}

const largestFile = 2048 * 1024 * 1024
/** Whether a file of so many bytes may be uploaded. */
export const isUploadable = (size: number) => size <= largestFile

/** The address of a picture of the app's own store. */
export const pictureAddress = (path: string) => (/^(https?:|\/\/)/i.test(path) ? path : ossUrl + path)

/** The address of a stored file; complete addresses stay as they are. */
export const withPrefix = (prefix: string, address: string) =>
  address.startsWith(prefix) || /^(https?:\/\/|blob:|data:)/i.test(address) ? address : prefix + address

/** What a phone puts before the path of a file of the server, which others may reach under another address. */
const sendersPrefix = /^(https?:\/\/[^/]+)?(?=\/files\/[\da-f]{32})/i
export const isStoredFile = (url: string) => sendersPrefix.test(url)
/** As records keep it. */
export const storedPath = (url: string) => url.replace(sendersPrefix, '')
