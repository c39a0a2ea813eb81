import { isHarmless } from './isHarmless'
import { openLink } from './links'
import type { TransferOptions } from './phoneFiles'
import { randomId } from './randomId'
import { networkTimeout } from './settings'
import { isInUserData } from './storage'
import { fromStored, toStored, type StoredFile } from './storedFile'
import { onPhone } from './system'
import { detectEncoding, encodingSampleSize } from './textEncoding'

let lastChooserAt = -Infinity

/** Lets the user choose files. Returns an empty list if they cancel. */
export async function chooseFiles({ accept = '', count = 1, camera = false } = {}): Promise<File[]> {
  // A double tap must not open a second file chooser behind the first.
  const now = performance.now()
  if (now - lastChooserAt < 700) return []
  lastChooserAt = now
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = accept
  input.multiple = count > 1 && !camera
  if (camera) input.capture = 'environment'
  input.hidden = true
  document.body.append(input)
  let onFocus: () => unknown
  return new Promise<File[]>(resolve => {
    input.onchange = () => resolve([...(input.files ?? [])].slice(0, count))
    input.oncancel = () => resolve([])
    // Chromium has this event since version 113. Before, chosen files arrive soon after the app has the focus again.
    onFocus = () => setTimeout(() => document.hasFocus() && resolve([]), 3000)
    if (Number(/Chrome\/(\d+)/.exec(navigator.userAgent)?.[1]) < 113)
      window.addEventListener('focus', onFocus)
    input.click()
  }).finally(() => {
    window.removeEventListener('focus', onFocus)
    input.remove()
    lastChooserAt = -Infinity
  })
}

/** Sends a request and reports its progress. Fails if no data has moved for `networkTimeout`. */
function sendRequest<Answer>(
  address: string,
  kind: 'blob' | 'text',
  { headers = {}, onProgress, signal }: TransferOptions,
  form?: FormData,
): Promise<Answer> {
  const request = new XMLHttpRequest()
  request.open(form ? 'POST' : 'GET', address)
  request.responseType = kind
  for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
  const cancel = () => request.abort()
  signal?.addEventListener('abort', cancel)
  let timeoutId = 0
  return new Promise<Answer>((resolve, reject) => {
    const fail = (text: string, name = 'NetworkError') => reject(new DOMException(text, name))
    const restartTimeout = () => {
      clearTimeout(timeoutId)
      timeoutId = window.setTimeout(() => {
        fail('网络超时')
        cancel()
      }, networkTimeout)
    }
    const reportProgress = ({ lengthComputable, loaded, total }: ProgressEvent) => {
      restartTimeout()
      if (lengthComputable && total) onProgress?.(loaded / total)
    }
    request.upload.onprogress = form ? reportProgress : null
    request.onprogress = form ? restartTimeout : reportProgress
    request.onload = () => (request.status < 400 ? resolve(request.response) : fail('网络异常'))
    request.onerror = () => fail('网络异常')
    request.onabort = () => fail('已取消', 'AbortError')
    restartTimeout()
    if (signal?.aborted) fail('已取消', 'AbortError')
    else request.send(form)
  }).finally(() => {
    clearTimeout(timeoutId)
    signal?.removeEventListener('abort', cancel)
  })
}

/** Uploads one file as multipart form data and returns the response text. */
export function upload(
  address: string,
  file: File,
  {
    fields = {},
    name = 'file',
    ...options
  }: TransferOptions & {
    fields?: Record<string, unknown>
    /** Name of the file's form field. */
    name?: string
  } = {},
) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value))
  form.append(name, file, file.name)
  return sendRequest<string>(address, 'text', options, form)
}

/** The downloaded file, in browsers only. Phones store it on disk. */
let downloadedFile: File | undefined

/** Downloads a file for `openDocument`. Replaces the last downloaded file. */
export async function download(address: string, name: string, options: TransferOptions = {}) {
  if (onPhone) return (await import('./phoneFiles')).download(address, name, options)
  const content = await sendRequest<Blob>(address, 'blob', options)
  downloadedFile = new File([content], name, { type: content.type })
}

/** Opens the downloaded file. If that fails, the error message is meant for the user. */
export async function openDocument() {
  if (onPhone) return (await import('./phoneFiles')).open()
  if (!downloadedFile) throw new Error('文件不存在')
  await showFile(downloadedFile)
}

async function savedFilesDatabase() {
  const database = await import('idb-keyval')
  return { ...database, store: database.createStore('files', 'kept') }
}

/**
 * Downloads a file and saves it on this device. When a session ends, saved files are deleted unless a user's data
 * refers to them. Returns the path and the size in bytes.
 */
export async function saveFile(address: string, name: string, options: TransferOptions = {}) {
  if (onPhone) return (await import('./phoneFiles')).save(address, name, options)
  const content = await sendRequest<Blob>(address, 'blob', options)
  const file = new File([content], name, { type: content.type })
  const path = randomId()
  const { set, store } = await savedFilesDatabase()
  // Private tabs on iPhones refuse `File` objects, without saying why.
  await set(path, file, store).catch(async (error: DOMException | null) => {
    if (error?.name === 'QuotaExceededError') throw error
    await set(path, await toStored(file), store)
  })
  return { path, size: file.size }
}

export async function openSavedFile(path: string) {
  if (onPhone) return (await import('./phoneFiles')).open(path)
  const { get, store } = await savedFilesDatabase()
  const stored = await get<StoredFile | File>(path, store)
  if (!stored) throw new Error('文件不存在')
  await showFile(fromStored(stored))
}

export async function deleteSavedFile(path: string) {
  if (onPhone) return (await import('./phoneFiles')).deleteSaved(path)
  const { del, store } = await savedFilesDatabase()
  await del(path, store)
}

/** Deletes downloaded files, and saved files to which no user's data refers. */
export async function removeFiles() {
  downloadedFile = undefined
  if (onPhone) await (await import('./phoneFiles')).removeAll()
  else if (globalThis.indexedDB) {
    // Earlier versions stored opened files in this database.
    indexedDB.deleteDatabase('keyval-store')
    const { keys, delMany, store } = await savedFilesDatabase()
    const unused = (await keys<string>(store)).filter(path => !isInUserData(path))
    await delMany(unused, store)
  }
}

/** Adds the encoding to the type of a text file: browsers often guess it wrong. */
async function withEncoding(file: File) {
  if (!file.type.startsWith('text/plain')) return file
  const sample = new Uint8Array(await file.slice(0, encodingSampleSize).arrayBuffer())
  return new File([file], file.name, { type: `text/plain;charset=${detectEncoding(sample)}` })
}

/** For browsers: opens a file in a new tab, or downloads it if the browser can't show it safely. */
async function showFile(file: File) {
  const address = URL.createObjectURL(await withEncoding(file))
  if (!isHarmless(file.type) || !window.open(address, '_blank')) saveAs(address, file.name)
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

/**
 * For browsers: downloads a file of our own server under this name. Files of other servers are opened in a new tab,
 * since the browser would replace the app with them.
 */
export function saveAs(address: string, name: string) {
  const { protocol, origin, href } = new URL(address, location.href)
  if (protocol !== 'data:' && origin !== location.origin) {
    if (/^https?:$/.test(protocol)) void openLink(href)
    return
  }
  const link = document.createElement('a')
  link.href = address
  link.download = name
  link.click()
}
