import { openAsBlob } from 'node:fs'
import { basename, join } from 'node:path'
import { Agent, fetch, FormData } from 'undici'
import { Refused } from './http/responses'
import type { Services } from './services'

/** By default, requests fail after five minutes without a response. Here `timeout` is the limit. */
const dispatcher = new Agent({ headersTimeout: 0, bodyTimeout: 0 })

/** Converts an uploaded recording to text, with the speech service of the settings. */
export async function transcribe(
  path: string,
  { filesFolder, settings }: Pick<Services, 'filesFolder' | 'settings'>,
  /** In ms. */
  timeout = 30_000,
) {
  const { speechServiceUrl } = settings
  if (!speechServiceUrl) throw new Refused('公司尚未开通语音识别')
  try {
    const form = new FormData()
    form.append('file', await openAsBlob(join(filesFolder, basename(path))), basename(path))
    const answer = await fetch(speechServiceUrl, {
      method: 'POST',
      body: form,
      signal: AbortSignal.timeout(timeout),
      dispatcher,
    })
    if (!answer.ok) throw new Error(`It answered ${answer.status}`)
    const { text } = (await answer.json()) as { text?: unknown }
    if (typeof text === 'string') return text
  } catch (error) {
    console.error('The speech service failed', error)
  }
  throw new Refused('语音识别失败')
}
