/** A request that the user may not make or that can't be understood. The text is shown to the user. */
export class Refused extends Error {
  constructor(
    message: string,
    readonly code = 1001,
    /** The field that was not right, for whoever writes the form. */
    readonly field?: string,
  ) {
    super(message)
  }
}

/** Guests share an account: what one changes, all would see. */
export const guestsOnlyRead = '请登录后操作'
