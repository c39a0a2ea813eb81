import { html } from 'hono/html'
import type { EmailPlatform } from '../../src/api/records/mail'

export const authCodeHelpPath = '/webView/mailCode'

/** The type of accounts on a company's own domain. */
export const companyMailType = 'MORVANTA'

/** Types of mail accounts. `authCodeDetail` is the path of a page that explains how to get the authorization code. */
export const platforms: EmailPlatform[] = [
  { emailType: companyMailType, emailTypeName: '企业邮箱', authCodeDetail: authCodeHelpPath },
  { emailType: 'OTHER', emailTypeName: '其他邮箱', authCodeDetail: '' },
]

export const authCodeHelp = {
  title: '授权码获取方式',
  text: html`<p>企业邮箱的邮件由公司服务器直接收发，不连接外部邮箱平台。</p>
    <p>绑定时请自行设定一个授权码。服务器不保存它，修改账号时重新输入即可。</p>`,
}
