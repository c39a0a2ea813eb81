const turns = new Map<string, Promise<unknown>>()

/**
 * What somebody asks for at once begins one after the other, and so does what is asked for at one address: what others
 * ask for is read in between.
 */
export function turnOf(whose: string) {
  const before = turns.get(whose)
  const after = Promise.resolve(before).then(() => new Promise(setImmediate))
  turns.set(whose, after)
  void after.then(() => turns.get(whose) === after && turns.delete(whose))
  return before
}
