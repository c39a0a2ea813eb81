/** Data of a sign-in. `loginType`: 1 with password and captcha, 2 with an SMS code. */
export interface LoginVo {
  username: string
  password: string
  code: string
  /** Id of the captcha or SMS code. The server sends it together with the public key `pk`. */
  uuid: string
  pk: string
  loginType: 1 | 2
  companyId?: string
}
