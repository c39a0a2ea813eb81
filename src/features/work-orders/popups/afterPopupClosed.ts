/** Runs the action after 500 ms, when the popup has closed and the user has seen the toast. */
export const afterPopupClosed = (action: () => void) => setTimeout(action, 500)
