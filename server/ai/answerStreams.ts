import type { Context } from 'hono'
import type { AnswerEvent } from '../../src/api/records/ai'
import { Refused } from '../http/responses'
import { newId } from '../storage/records'

interface Writing {
  /** The `userId` of who asked. */
  asker: string
  stop: AbortController
}

/** So many answers of one asker are written at once. */
const mostAnswers = 3
/** A model that has not come to its end in so many milliseconds has lost its way. */
const longestAnswer = 5 * 60_000

/** Answers that are being written, by their id. */
export class AnswerStreams {
  private readonly writing = new Map<string, Writing>()

  /** Of some answers nothing is kept: they end when nobody listens any more. */
  private readonly endsUnheard

  constructor({ endsUnheard = false } = {}) {
    this.endsUnheard = endsUnheard
  }

  /** Refuses whoever waits for several answers already. */
  checkLimit(asker: string) {
    if ([...this.writing.values()].filter(writing => writing.asker === asker).length >= mostAnswers)
      throw new Refused('您还有问题正在回答，请稍后再问')
  }

  private begin(asker: string) {
    this.checkLimit(asker)
    const id = newId()
    const stop = new AbortController()
    this.writing.set(id, { asker, stop })
    return { id, stop }
  }

  /** Reads what an answer will rest on. It counts as one already. */
  async prepare<Result>(asker: string, read: () => Promise<Result>) {
    const { id } = this.begin(asker)
    try {
      return await read()
    } finally {
      this.writing.delete(id)
    }
  }

  /** Only for who asked. What is written so far is then the whole answer. */
  stop(id: string, asker: string) {
    const writing = this.writing.get(id)
    if (writing?.asker === asker) writing.stop.abort()
  }

  /**
   * Sends an answer as it is written, and then what `finished` makes of the whole. Unless it `endsUnheard`, it is
   * written to its end also when nobody listens any more. After a failure the stream ends without the whole answer.
   */
  stream(
    c: Context,
    asker: string,
    common: Pick<AnswerEvent, 'conversation_id'>,
    write: (stopped: AbortSignal, id: string) => AsyncIterable<string>,
    finished: (answer: string, id: string) => Partial<AnswerEvent>[],
  ) {
    const { id, stop } = this.begin(asker)
    const patience = setTimeout(() => stop.abort(), longestAnswer)
    const encoder = new TextEncoder()
    let isHeard = true

    const body = new ReadableStream<Uint8Array>({
      start: controller => {
        const send = (event: Partial<AnswerEvent>) => {
          const data = { type: 'answer', content_type: 'text', chat_id: id, ...common, ...event }
          if (isHeard) controller.enqueue(encoder.encode(`data: ${JSON.stringify(data)}\n\n`))
        }
        const run = async () => {
          const text = await writeAll(write(stop.signal, id), stop.signal, content => send({ content }))
          if (text) finished(text, id).forEach(send)
        }
        void run()
          .catch(error => console.error('An answer failed', error))
          .finally(() => {
            this.writing.delete(id)
            clearTimeout(patience)
            if (isHeard) controller.close()
          })
      },
      cancel: () => {
        isHeard = false
        if (!this.endsUnheard) return
        stop.abort()
        this.writing.delete(id)
      },
    })
    return c.body(body, 200, {
      'Content-Type': 'text/event-stream',
      'Cache-Control': 'no-cache',
      // Proxies would hold the pieces back.
      'X-Accel-Buffering': 'no',
    })
  }
}

async function writeAll(pieces: AsyncIterable<string>, stopped: AbortSignal, send: (piece: string) => void) {
  let text = ''
  try {
    for await (const piece of pieces) {
      if (stopped.aborted) break
      text += piece
      send(piece)
    }
  } catch (error) {
    if (!stopped.aborted) throw error
  }
  return text
}
