/**
 * Does something that only one window of the app may do at a time. Yields nothing while another one does it. A window
 * that was closed has ended it.
 */
export function runInOneWindow<Result>(
  name: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  // Missing in old browsers and on plain http addresses.
  if (!navigator.locks) return work()
  return navigator.locks.request(name, { ifAvailable: true }, lock => (lock ? work() : undefined))
}
