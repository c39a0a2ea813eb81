import { getEmailAccountList, getEmailType } from '@/api/email'
import type { FilterConfig } from '@/components/search/filterConfig'

export const mailboxLinks = [
  { name: '收件箱', icon: 'icon_03', url: '/email_packages/Email/inbox-list' },
  { name: '发件箱', icon: 'icon_02', url: '/email_packages/Email/outbox-list?boxType=1' },
  { name: '草稿箱', icon: 'icon_01', url: '/email_packages/Email/outbox-list?boxType=0' },
  { name: '邮箱账号', icon: 'icon_04', url: '/email_packages/Email/accounts' },
] as const

export const readStatusTabs = [
  { label: '全部', value: '' },
  { label: '未读', value: 0 },
  { label: '已读', value: 1 },
] as const

/** Search parameters, by default for unread mails. */
export const blankSearch = (boxType: number | string = 2, readed: 0 | 1 | '' = 0) => ({
  emailUserId: '',
  emailType: '',
  searchValue: '',
  boxType,
  readed,
})

const all = { label: '全部', value: '' }

export const filterFields: FilterConfig[] = [
  {
    name: '邮箱账号',
    key: 'emailUserId',
    view: 'Tabs',
    perLine: 1,
    async load() {
      const accounts = (await getEmailAccountList())?.data
      return (
        accounts && [all, ...accounts.map(({ id, emailAddress }) => ({ label: emailAddress, value: id }))]
      )
    },
  },
  {
    name: '邮箱类型',
    key: 'emailType',
    view: 'Tabs',
    perLine: 2,
    async load() {
      const platforms = (await getEmailType())?.data
      const choices = platforms?.map(({ emailType, emailTypeName }) => ({
        label: emailTypeName,
        value: emailType,
      }))
      return choices && [all, ...choices]
    },
  },
]
