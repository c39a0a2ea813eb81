const queues = new Map<string, { end: Promise<unknown>; length: number }>()

export const queueLength = (name: string) => queues.get(name)?.length ?? 0

/** Runs `work` after all earlier work in the same queue. */
export function runInQueue<Result>(name: string, work: () => Promise<Result>) {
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

/** Waits for one iteration of the event loop, in which the server accepts one connection. */
export const eventLoopTick = () => new Promise(setImmediate)

/** With only one tick between two requests, a client with hundreds of connections shuts the others out. */
const ticksBetweenRequests = 4
export async function waitSeveralTicks() {
  for (let tick = 0; tick < ticksBetweenRequests; tick++) await eventLoopTick()
}

/**
 * Fair scheduling: returns a promise for which a request has to wait. Requests of one client, or to one path, begin
 * some ticks apart, so that those of others are read in between.
 */
export function waitForTurn(name: string, pause: () => Promise<unknown>) {
  const previousWork = queues.get(name)?.end
  void runInQueue(name, pause)
  return previousWork
}
