/** What has changed loads again once the popup has gone and the notice of success has been seen. */
export const afterClosing = (action: () => void) => setTimeout(action, 500)
