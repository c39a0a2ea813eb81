import { h } from 'vue'
import { dateFormats } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { openPage } from '@/app/navigation/pageStack'
import AttachmentList from '@/components/files/AttachmentList.vue'
import { parcelStates } from '@/components/plainPages/parcelStates'
import type { ChatExtension } from '../extensions'
import PlaceCard from './PlaceCard.vue'
import { noticeCard } from './noticeCard'

interface Parcel {
  expriessName?: string
  expriessCode?: string
  logisticCode?: string
  phonenumber?: string
  remark?: string
  createBy?: string
  state?: number
}

const parcelCard = noticeCard<Parcel>(info => {
  const { expriessName, expriessCode, logisticCode, phonenumber, remark, createBy } = info
  const state = parcelStates[String(info.state)]
  const params = { logisticCode, phonenumber, code: expriessCode, remark, expriessName, createBy }
  return {
    lines: [
      ['公司：', expriessName, state && h('small', ` (${state}) `)],
      ['单号：', logisticCode],
      phonenumber && ['手机后四位：', phonenumber],
      ['备注：', remark],
      ['创建人：', createBy],
    ],
    footer: '快递分享',
    tap: () => openPage('/common_packages/Express/index', { params: JSON.stringify(params) }),
  }
})

interface Question {
  question?: string
  answer?: string
  /** URLs, as a list or joined by ",". */
  picture?: string | string[]
  video?: string
}

function filesOf({ picture = [], video }: Question) {
  const pictures = typeof picture === 'string' ? picture.split(',') : picture
  return [...pictures, video ?? '']
    .filter(url => url)
    .map((url, uid) => {
      const type = url.slice(url.lastIndexOf('.') + 1)
      return { uid, url, name: type, type }
    })
}

const questionCard = noticeCard<Question>(info => ({
  lines: [
    ['问题：', info.question],
    ['解答：', info.answer],
    '相关视频/图片/文件',
    h(AttachmentList, { modelValue: filesOf(info), disabled: true, canDelete: false }),
  ],
  footer: '产品信息',
  tapFooter: () => toast('请在网页端查看信息'),
}))

interface Registration {
  nickName?: string
  company?: { companyName?: string }
  createTime?: string | number
}

const registrationCard = noticeCard<Registration>(({ nickName, company, createTime }) => ({
  headline: company?.companyName,
  lines: [
    ['来自于', nickName, '注册的', company?.companyName],
    ['注册时间：', createTime && dateFormats(createTime).yyMMddHHmmss],
  ],
  footer: '注册自动提醒',
}))

export const chat: ChatExtension = {
  cards: {
    textLink: PlaceCard,
    expressShare: parcelCard,
    faq: questionCard,
    userRegister: registrationCard,
  },
}
