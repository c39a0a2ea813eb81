import { ossUrl } from '@/platform/settings'

/** Returns the text after the last `mark`: with "/" the file name of an address, with "." its extension. */
export const afterLast = (mark: string, text: string) => text.slice(text.lastIndexOf(mark) + 1)

/** Matches extensions at the end of a name, or of an address before its query. */
const hasExtension = (extensions: string) => {
  const pattern = new RegExp(`\\.(${extensions})($|[?#&!])`, 'i')
  return (name: string | null | undefined) => pattern.test(name ?? '')
}

/** Only images that browsers can show. Others, such as TIFF and HEIC, are treated as files. */
export const isPictureName = hasExtension('bmp|jpg|png|gif|svg|webp|jpeg')
export const isVideoName = hasExtension('mp4|flv|ogg|avi|wmv|rmvb|mpg|mpeg|mov|rm|ram|swf|mkv|wma')

const officeTypes = ['docx', 'doc', 'xlsx', 'xls', 'xlsm', 'ppt', 'pptx', 'pdf']
/** Whether files with this extension can be opened online. */
export const canEditOnline = (extension?: string | null) =>
  officeTypes.includes(extension?.toLowerCase() ?? '')

/** `fileType` begins after the first "." of the name. */
export function nameAndType({ name }: { name: string }) {
  const queryStart = name.lastIndexOf('?')
  return { name, fileType: name.slice(name.indexOf('.') + 1, queryStart < 0 ? undefined : queryStart) }
}

const maxFileSize = 2048 * 1024 * 1024
/** Whether a file of this size in bytes may be uploaded. */
export const isUploadable = (size: number) => size <= maxFileSize

/** Completes the path of a profile picture. */
export const pictureAddress = (path: string) => (/^(https?:|\/\/)/i.test(path) ? path : ossUrl + path)

/** Complete addresses stay as they are. */
export const withPrefix = (prefix: string, address: string) =>
  address.startsWith(prefix) || /^(https?:\/\/|blob:|data:)/i.test(address) ? address : prefix + address

/** Matches the server's address before the path of a stored file. */
const serverAddress = /^(https?:\/\/[^/]+)?(?=\/files\/[\da-f]{32})/i
export const isStoredFile = (url: string) => serverAddress.test(url)
/** The path as it is stored in records, without the server's address: other phones may use another one. */
export const storedPath = (url: string) => url.replace(serverAddress, '')
