const turns = new Map<string, Promise<unknown>>()

/** What somebody asks for at once begins one after the other: what others ask for is read in between. */
export function turnOf(userId: string) {
  const before = turns.get(userId)
  const after = Promise.resolve(before).then(() => new Promise(setImmediate))
  turns.set(userId, after)
  void after.then(() => turns.get(userId) === after && turns.delete(userId))
  return before
}
