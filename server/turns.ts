const turns = new Map<string, Promise<unknown>>()

/**
 * What to wait for before a request of somebody, or one to an address, begins. Of many that come at once each begins
 * a round of the event loop after the one before, so that the requests of others are read in between.
 */
export function turnOf(whose: string) {
  const before = turns.get(whose)
  const after = Promise.resolve(before).then(() => new Promise(setImmediate))
  turns.set(whose, after)
  void after.then(() => turns.get(whose) === after && turns.delete(whose))
  return before
}
