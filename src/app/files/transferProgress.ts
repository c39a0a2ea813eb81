import { reactive } from 'vue'
import { showOverlay } from '../navigation/overlay'
import TransferProgress, { type TransferState } from './TransferProgress.vue'

/** What a transfer has to do with the notice that covers the page meanwhile. */
export interface TransferControls {
  /** From 0 to 1. */
  onProgress: (part: number) => void
  /** Aborted when the user stops the transfer. */
  signal: AbortSignal
  /** Asks the user whether to try again after the connection broke. */
  retry: () => Promise<boolean>
}

/** Covers the page while files come or go and shows how far they are. The user can stop them. */
export async function withTransferProgress<T>(work: (run: TransferControls) => Promise<T>, text: string) {
  const state = reactive<TransferState>({ text, part: 0 })
  const stopping = new AbortController()
  const { signal } = stopping
  const close = showOverlay(TransferProgress, { state, onVnodeUnmounted: () => stopping.abort() })

  /** Files that go side by side share one question. */
  let question: Promise<boolean> | undefined
  const ask = () =>
    new Promise<boolean>(resolve => {
      state.retry = () => resolve(true)
      signal.addEventListener('abort', () => resolve(false))
    }).finally(() => (state.retry = question = undefined))

  try {
    return await work({
      onProgress: part => (state.part = part),
      signal,
      retry: () => (question ??= ask()),
    })
  } finally {
    close()
  }
}
