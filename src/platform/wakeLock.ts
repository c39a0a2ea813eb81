import { onForeground } from './network'

/** Keeps the screen on until the returned function is called. Web pages can't record while the phone is locked. */
export function keepScreenOn() {
  let lock: Promise<WakeLockSentinel | undefined> | undefined
  const requestLock = () => (lock = navigator.wakeLock?.request('screen').catch(() => undefined))
  void requestLock()
  // The system releases the lock when the user leaves the app.
  const stopListening = onForeground(front => front && void requestLock())
  return () => {
    stopListening()
    void lock?.then(sentinel => sentinel?.release())
  }
}
