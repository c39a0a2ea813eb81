const queues = new Map<string, { end: Promise<unknown>; length: number }>()

export const queueLength = (name: string) => queues.get(name)?.length ?? 0

/** Does what has the same name one after the other. */
export function inTurn<Result>(name: string, work: () => Promise<Result>) {
  const queue = queues.get(name) ?? { end: Promise.resolve(), length: 0 }
  queues.set(name, queue)
  queue.length++
  const result = queue.end.then(work)
  queue.end = result
    .catch(() => {})
    .then(() => {
      if (!--queue.length) queues.delete(name)
    })
  return result
}

/** A round of the event loop lets one new connection in. */
export const aRound = () => new Promise(setImmediate)

/** With one round between two requests of a stranger, those on hundreds of lines shut the others out. */
const rounds = 4
async function letOthersIn() {
  for (let round = 0; round < rounds; round++) await aRound()
}

/**
 * What to wait for before a request of somebody, or one to an address, begins. Of many that come at once each begins
 * some rounds after the one before, so that the requests of others are read in between.
 */
export function turnOf(whose: string, pause: () => Promise<unknown> = letOthersIn) {
  const before = queues.get(whose)?.end
  void inTurn(whose, pause)
  return before
}
