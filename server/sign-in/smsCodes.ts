import { randomInt } from 'node:crypto'
import { isPhoneNumber } from '../../src/features/sign-in/rules'
import { Refused } from '../http/responses'
import type { Services } from '../services'
import { isLoopback } from '../settings'
import { publicKey } from './passwordKey'

/** Codes that prove who owns a phone number. */
export class SmsCodes {
  constructor(private readonly services: Pick<Services, 'settings' | 'oneTimeCodes' | 'rateLimiter'>) {}

  /** There is no SMS gateway, so the code is printed on the console. Only servers on localhost allow this. */
  async send(phonenumber: string) {
    const { settings, oneTimeCodes, rateLimiter } = this.services
    if (!isPhoneNumber(phonenumber)) throw new Refused('手机号格式不正确')
    if (!isLoopback(settings)) throw new Refused('短信服务未开通，请联系管理员')
    rateLimiter.count('smsSent', phonenumber)
    // Nine digits, since a stranger can guess for a thousand phone numbers at once: with six, one got in within hours.
    const code = settings.fixedCode ?? String(randomInt(1e8, 1e9))
    if (!settings.fixedCode) console.log(`${phonenumber} 的验证码：${code}`)
    return {
      msg: '短信未开通，请向管理员索取验证码',
      uuid: oneTimeCodes.issue('sms', { phonenumber, code }),
      pk: await publicKey(),
    }
  }

  check(phonenumber: string, code: string, uuid: string) {
    const { oneTimeCodes, rateLimiter } = this.services
    // Limits attempts per phone number: a limit per code could be avoided with a new code.
    rateLimiter.count('smsCode', phonenumber)
    if (!oneTimeCodes.redeem('sms', uuid, sent => sent.phonenumber === phonenumber && sent.code === code))
      throw new Refused('验证码错误或已失效')
    rateLimiter.reset('smsCode', phonenumber)
  }
}
