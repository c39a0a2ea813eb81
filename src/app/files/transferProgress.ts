import { reactive } from 'vue'
import { showOverlay } from '../navigation/overlay'
import TransferProgress, { type TransferState } from './TransferProgress.vue'

/** Connects an upload or download with the progress display. */
export interface TransferControls {
  /** From 0 to 1. */
  onProgress: (part: number) => void
  /** Aborted when the user cancels, and at the end. */
  signal: AbortSignal
  /** Asks the user whether to try again after a failed upload. */
  retry: () => Promise<boolean>
}

/** Covers the page and shows the download or upload progress while `work` runs. The user can cancel. */
export async function withTransferProgress<T>(work: (run: TransferControls) => Promise<T>, text: string) {
  const state = reactive<TransferState>({ text, part: 0 })
  const controller = new AbortController()
  const { signal } = controller
  const close = showOverlay(TransferProgress, { state, onVnodeUnmounted: () => controller.abort() })

  /** If several files fail at the same time, the user is asked only once. */
  let openQuestion: Promise<boolean> | undefined
  const askToRetry = () =>
    new Promise<boolean>(resolve => {
      state.retry = () => resolve(true)
      signal.addEventListener('abort', () => resolve(false))
    }).finally(() => (state.retry = openQuestion = undefined))

  try {
    return await work({
      onProgress: part => (state.part = part),
      signal,
      retry: () => (openQuestion ??= askToRetry()),
    })
  } finally {
    close()
  }
}
