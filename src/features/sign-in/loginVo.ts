/** What a form hands over to sign in: with password and captcha (1) or with an SMS code (2). */
export interface LoginVo {
  username: string
  password: string
  code: string
  /** The id of the captcha or the SMS code. The key `pk` comes with it. */
  uuid: string
  pk: string
  loginType: 1 | 2
  companyId?: string
}
