import { openPage } from '@/app/pageStack'

/** Shows a web page inside the app. */
export const openWebPage = (url: string, title: string) =>
  openPage('/common_packages/htmlView/htmlView', { url, title })

export const readPrivacyPolicy = () => openWebPage('/static/htmls/privacy-policy.html', '隐私政策')
export const readUserAgreement = () => openWebPage('/static/htmls/user-agreement.html', '用户协议')
