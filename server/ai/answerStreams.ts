import type { Context } from 'hono'
import type { AnswerEvent } from '../../src/api/records/ai'
import { Refused } from '../http/responses'
import { newId } from '../storage/records'

interface RunningAnswer {
  /** The `userId`. */
  asker: string
  stop: AbortController
}

const maxAnswersPerUser = 3
/** In ms. Answers that take longer are cut off. */
const answerTimeout = 5 * 60_000
/** In ms. Phones give up after a minute without data, but some models think for longer before they write. */
const keepAliveInterval = 20_000

export class AnswerStreams {
  private readonly running = new Map<string, RunningAnswer>()

  /** Set for answers that aren't stored: once the phone has disconnected, nobody would see them. */
  private readonly stopsOnDisconnect

  constructor({ stopsOnDisconnect = false } = {}) {
    this.stopsOnDisconnect = stopsOnDisconnect
  }

  /** Refuses users who already wait for several answers. */
  checkLimit(askerId: string) {
    if (
      [...this.running.values()].filter(runningAnswer => runningAnswer.asker === askerId).length >=
      maxAnswersPerUser
    )
      throw new Refused('您还有问题正在回答，请稍后再问')
  }

  private begin(askerId: string) {
    this.checkLimit(askerId)
    const id = newId()
    const stop = new AbortController()
    this.running.set(id, { asker: askerId, stop })
    return { id, stop }
  }

  /** Loads the data for an answer. This counts as one of the user's running answers. */
  async prepare<Result>(askerId: string, read: () => Promise<Result>) {
    const { id } = this.begin(askerId)
    try {
      return await read()
    } finally {
      this.running.delete(id)
    }
  }

  /** Stops one of the user's answers. The text so far becomes the whole answer. */
  stop(id: string, askerId: string) {
    const runningAnswer = this.running.get(id)
    if (runningAnswer?.asker === askerId) runningAnswer.stop.abort()
  }

  /**
   * Streams an answer, and then the events that `onFinished` returns for the whole text. If the phone disconnects,
   * the answer is still finished, unless `stopsOnDisconnect` is set. After a failure, the stream ends without these
   * events.
   */
  stream(
    c: Context,
    askerId: string,
    common: Pick<AnswerEvent, 'conversation_id'>,
    write: (signal: AbortSignal, id: string) => AsyncIterable<string>,
    onFinished: (answer: string, id: string) => Partial<AnswerEvent>[],
  ) {
    const { id, stop } = this.begin(askerId)
    const timeout = setTimeout(() => stop.abort(), answerTimeout)
    const encoder = new TextEncoder()
    let isConnected = true

    const body = new ReadableStream<Uint8Array>({
      start: controller => {
        const enqueue = (text: string) => isConnected && controller.enqueue(encoder.encode(text))
        const send = (event: Partial<AnswerEvent>) => {
          const data = { type: 'answer', content_type: 'text', chat_id: id, ...common, ...event }
          enqueue(`data: ${JSON.stringify(data)}\n\n`)
        }
        // An empty comment, which phones ignore.
        const keepAlive = setInterval(() => enqueue(':\n\n'), keepAliveInterval)
        const run = async () => {
          const text = await writeAll(write(stop.signal, id), stop.signal, content => send({ content }))
          if (text) onFinished(text, id).forEach(send)
        }
        void run()
          .catch(error => console.error('An answer failed', error))
          .finally(() => {
            this.running.delete(id)
            clearTimeout(timeout)
            clearInterval(keepAlive)
            if (isConnected) controller.close()
          })
      },
      cancel: () => {
        isConnected = false
        if (!this.stopsOnDisconnect) return
        stop.abort()
        this.running.delete(id)
      },
    })
    return c.body(body, 200, {
      'Content-Type': 'text/event-stream',
      'Cache-Control': 'no-cache',
      // Without this, proxies would buffer the stream.
      'X-Accel-Buffering': 'no',
    })
  }
}

async function writeAll(pieces: AsyncIterable<string>, signal: AbortSignal, send: (piece: string) => void) {
  let text = ''
  try {
    for await (const piece of pieces) {
      if (signal.aborted) break
      text += piece
      send(piece)
    }
  } catch (error) {
    if (!signal.aborted) throw error
  }
  return text
}
