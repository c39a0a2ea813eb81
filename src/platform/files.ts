import { isHarmless } from './isHarmless'
import { openLink } from './links'
import type { TransferOptions } from './phoneFiles'
import { randomId } from './randomId'
import { networkTimeout } from './settings'
import { isInUserData } from './storage'
import { fromStored, toStored, type StoredFile } from './storedFile'
import { onPhone } from './system'
import { detectEncoding, encodingSampleSize } from './textEncoding'

let lastChoice = -Infinity

/** Lets the user choose files of the phone. An empty list when the user cancels. */
export async function chooseFiles({ accept = '', count = 1, camera = false } = {}): Promise<File[]> {
  // The second half of a double tap would open a second chooser behind the first.
  const now = performance.now()
  if (now - lastChoice < 700) return []
  lastChoice = now
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = accept
  input.multiple = count > 1 && !camera
  if (camera) input.capture = 'environment'
  input.hidden = true
  document.body.append(input)
  return new Promise<File[]>(resolve => {
    input.onchange = () => resolve([...(input.files ?? [])].slice(0, count))
    input.oncancel = () => resolve([])
    input.click()
  }).finally(() => {
    input.remove()
    lastChoice = -Infinity
  })
}

/** A request with progress. It fails when nothing has moved for the network's time limit. */
function transfer<Answer>(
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
  let patience = 0
  return new Promise<Answer>((resolve, reject) => {
    const fail = (text: string, name = 'NetworkError') => reject(new DOMException(text, name))
    const wait = () => {
      clearTimeout(patience)
      patience = window.setTimeout(() => {
        fail('网络超时')
        cancel()
      }, networkTimeout)
    }
    const report = ({ lengthComputable, loaded, total }: ProgressEvent) => {
      wait()
      if (lengthComputable && total) onProgress?.(loaded / total)
    }
    request.upload.onprogress = form ? report : null
    request.onprogress = form ? wait : report
    request.onload = () => (request.status < 400 ? resolve(request.response) : fail('网络异常'))
    request.onerror = () => fail('网络异常')
    request.onabort = () => fail('已取消', 'AbortError')
    wait()
    if (signal?.aborted) fail('已取消', 'AbortError')
    else request.send(form)
  }).finally(() => {
    clearTimeout(patience)
    signal?.removeEventListener('abort', cancel)
  })
}

/** Sends one file as multipart form data and yields the answer's text. */
export function upload(
  address: string,
  file: File,
  {
    fields = {},
    name = 'file',
    ...options
  }: TransferOptions & {
    fields?: Record<string, unknown>
    /** What the form calls the file. */ name?: string
  } = {},
) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) form.append(name, String(value))
  form.append(name, file, file.name)
  return transfer<string>(address, 'text', options, form)
}

/** What a browser holds for `openDocument`; phones have it on their disk. */
let fetched: File | undefined

/** Fetches a file for `openDocument`. It takes the place of the one before. */
export async function download(address: string, name: string, options: TransferOptions = {}) {
  if (onPhone) return (await import('./phoneFiles')).download(address, name, options)
  const content = await transfer<Blob>(address, 'blob', options)
  fetched = new File([content], name, { type: content.type })
}

/** Opens the fetched file in the system's viewer. Fails with a readable text when that is not possible. */
export async function openDocument() {
  if (onPhone) return (await import('./phoneFiles')).open()
  if (!fetched) throw new Error('文件不存在')
  await showFile(fetched)
}

/** A browser's database of the files that the user keeps. */
async function keptFiles() {
  const database = await import('idb-keyval')
  return { ...database, store: database.createStore('files', 'kept') }
}

/**
 * Fetches a file that stays on this device until the session ends or, when something that belongs to the user names
 * it, until they sign out. Yields where it lies and its bytes.
 */
export async function saveFile(address: string, name: string, options: TransferOptions = {}) {
  if (onPhone) return (await import('./phoneFiles')).save(address, name, options)
  const content = await transfer<Blob>(address, 'blob', options)
  const file = new File([content], name, { type: content.type })
  const path = randomId()
  const { set, store } = await keptFiles()
  // Private tabs of iPhones refuse a file without naming an error.
  await set(path, file, store).catch(async (error: DOMException | null) => {
    if (error?.name === 'QuotaExceededError') throw error
    await set(path, await toStored(file), store)
  })
  return { path, size: file.size }
}

export async function openSavedFile(path: string) {
  if (onPhone) return (await import('./phoneFiles')).open(path)
  const { get, store } = await keptFiles()
  const stored = await get<StoredFile | File>(path, store)
  if (!stored) throw new Error('文件不存在')
  await showFile(fromStored(stored))
}

export async function deleteSavedFile(path: string) {
  if (onPhone) return (await import('./phoneFiles')).deleteSaved(path)
  const { del, store } = await keptFiles()
  await del(path, store)
}

/** Nothing that was opened or kept stays on this device, but for what belongs to a user who has not signed out. */
export async function removeFiles() {
  fetched = undefined
  if (onPhone) await (await import('./phoneFiles')).removeAll()
  else if (globalThis.indexedDB) {
    // Earlier versions kept opened files there.
    indexedDB.deleteDatabase('keyval-store')
    const { keys, delMany, store } = await keptFiles()
    const left = (await keys<string>(store)).filter(path => !isInUserData(path))
    await delMany(left, store)
  }
}

/** Browsers read a text as that of another country where its type does not say how it is written. */
async function withEncoding(file: File) {
  if (!file.type.startsWith('text/plain')) return file
  const beginning = new Uint8Array(await file.slice(0, encodingSampleSize).arrayBuffer())
  return new File([file], file.name, { type: `text/plain;charset=${detectEncoding(beginning)}` })
}

/** In a browser: opens a file in a tab of its own, or downloads what can't be shown there. */
async function showFile(file: File) {
  const address = URL.createObjectURL(await withEncoding(file))
  if (!isHarmless(file.type) || !window.open(address, '_blank')) saveAs(address, file.name)
  setTimeout(() => URL.revokeObjectURL(address), 60_000)
}

/**
 * In a browser: downloads an address of this page's server under the given name. Browsers would open one from
 * elsewhere in place of the app.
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
