import { openPage } from '@/app/navigation/pageStack'

export const openWebPage = (url: string, title: string) =>
  openPage('/common_packages/htmlView/htmlView', { url, title })

export const openPrivacyPolicy = () => openWebPage('/static/htmls/privacy-policy.html', '隐私政策')
export const openUserAgreement = () => openWebPage('/static/htmls/user-agreement.html', '用户协议')
