import { openAsBlob } from 'node:fs'
import { basename, join } from 'node:path'
import { Agent, fetch, FormData } from 'undici'
import { Refused } from './answers'
import type { Services } from './services'

/** Without it a request fails after five minutes without an answer: here `longest` says how long it may take. */
const dispatcher = new Agent({ headersTimeout: 0, bodyTimeout: 0 })

/** The words of a recording among the uploaded files, from the speech service of the settings. */
export async function wordsOf(
  path: string,
  { files, settings }: Pick<Services, 'files' | 'settings'>,
  /** Milliseconds without an answer after which it has failed. */
  longest = 30_000,
) {
  const { speechService } = settings
  if (!speechService) throw new Refused('公司尚未开通语音识别')
  try {
    const form = new FormData()
    form.append('file', await openAsBlob(join(files, basename(path))), basename(path))
    const answer = await fetch(speechService, {
      method: 'POST',
      body: form,
      signal: AbortSignal.timeout(longest),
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
