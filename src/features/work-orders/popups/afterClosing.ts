/** Runs after 500 ms: by then the popup has closed and the notice of success has been seen. */
export const afterClosing = (action: () => void) => setTimeout(action, 500)
