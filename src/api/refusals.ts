let listener: (() => void) | undefined
/** The listener of the running `withRefusal`. A request calls it if the server refuses the request. */
export const refusalListener = () => listener

/** Binds an action to the current refusal listener, for requests that are sent after an `await`. */
export function bindRefusalListener<Result>(action: () => Result) {
  const boundListener = listener
  return () => {
    const currentListener = listener
    listener = boundListener
    try {
      return action()
    } finally {
      listener = currentListener
    }
  }
}

/**
 * Runs an action and returns its result. `refused`: the server has refused a request that the action sent before its
 * first `await`, so a retry won't help. Connection and server errors don't count.
 */
export async function withRefusal<T>(action: () => Promise<T>) {
  let refused = false
  const outerListener = listener
  listener = () => {
    refused = true
    outerListener?.()
  }
  let running
  try {
    running = action()
  } finally {
    listener = outerListener
  }
  return { answer: await running, refused }
}
