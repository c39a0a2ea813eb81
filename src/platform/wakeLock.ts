import { onForeground } from './network'

/** Keeps the screen on until the function that it yields is called: a locked phone lets no page record. */
export function keepScreenOn() {
  let lock: Promise<WakeLockSentinel | undefined> | undefined
  const ask = () => (lock = navigator.wakeLock?.request('screen').catch(() => undefined))
  void ask()
  // The system takes it back when the app is left.
  const forget = onForeground(front => front && void ask())
  return () => {
    forget()
    void lock?.then(held => held?.release())
  }
}
