let listener: (() => void) | undefined
/** Whoever wants to hear that the server refuses the request being made. */
export const refusalListener = () => listener

/** For a request that goes out after a pause: whoever listens now hears of its refusal too. */
export function withSameListener<Result>(action: () => Result) {
  const former = listener
  return () => {
    const other = listener
    listener = former
    try {
      return action()
    } finally {
      listener = other
    }
  }
}

/**
 * Runs an action, and tells apart why it yields nothing: `refused` when the server said no to the request it began
 * with, so that the same again won't help; a lost line or a fault of the server may be over the next time.
 */
export async function withRefusal<T>(action: () => Promise<T>) {
  let refused = false
  const outer = listener
  listener = () => {
    refused = true
    outer?.()
  }
  let running
  try {
    running = action()
  } finally {
    listener = outer
  }
  return { answer: await running, refused }
}
