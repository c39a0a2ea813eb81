/**
 * Runs `work` unless another window of the app is running it: then returns undefined. Closing a window ends its run.
 */
export function runInOneWindow<Result>(
  name: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  // Missing in old browsers and on http addresses.
  if (!navigator.locks) return work()
  return navigator.locks.request(name, { ifAvailable: true }, lock => (lock ? work() : undefined))
}
