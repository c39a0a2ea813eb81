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

/**
 * What to wait for before a request of somebody, or one to an address, begins. Of many that come at once each begins
 * a round of the event loop after the one before, so that the requests of others are read in between.
 */
export function turnOf(whose: string, pause: () => Promise<unknown> = () => new Promise(setImmediate)) {
  const before = queues.get(whose)?.end
  void inTurn(whose, pause)
  return before
}
