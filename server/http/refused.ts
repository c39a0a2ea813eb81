/** A request that the user may not make, or that is invalid. The message is shown to the user. */
export class Refused extends Error {
  constructor(
    message: string,
    readonly code = 1001,
    /** The invalid field, for developers of the form. */
    readonly field?: string,
  ) {
    super(message)
  }
}

/** For guests who try to change something. They share an account, so all of them would see the change. */
export const signInRequired = '请登录后操作'
