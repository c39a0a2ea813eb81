import { h } from 'vue'
import { timeToDate, dateFormats } from '@/app/formatting/dates'
import { toast } from '@/app/toasts'
import { openPage } from '@/app/navigation/pageStack'
import { contractStates } from '@/chat/noticeKinds'
import { parseUserCode } from '@/app/people/organization'
import { decodeSafely } from '@/app/formatting/values'
import ClockIcon from '~icons/tabler/clock'
import PinIcon from '~icons/tabler/map-pin'
import { useSignedIn } from '@/stores/signedIn'
import {
  accent,
  danger,
  link,
  noticeCard,
  success,
  type CardLine,
  type CardContent,
} from '@/features/chat/cards/noticeCard'
import type { ChatExtension } from '@/features/chat/extensions'
import { confirmPeers, refuseVisit, type Visit } from './visits/invitation'

const onWebSite = () => toast('请在网页端查看信息')

interface Audit {
  remark?: string
  createBy?: string
  customerId?: string
  /** Of the order, quotation or contract. Cards of earlier versions lack it. */
  recordId?: string
}

/** Something that waits for the receiver's audit on its own page. */
const audit = (title: string, { remark, createBy }: Audit, page: string, query: object): CardContent => ({
  headline: [h('small', `【${decodeSafely(remark || createBy)}】`), title],
  footer: accent('点击查看'),
  tap: () => openPage(page, { ...query }),
})

/** The record itself, or else the tab "待我审核" with those that wait. */
const toAudit = (name: string, { recordId }: Audit) => (recordId ? { [name]: recordId } : { queryType: 2 })

const orderCard = noticeCard<Audit>(info =>
  audit('CRM订单待你审核', info, '/custom_packages/orderMange/index', toAudit('orderInfoId', info)),
)
const quotationCard = noticeCard<Audit>(info =>
  audit('CRM报价待你审核', info, '/custom_packages/quotationMange/index', toAudit('quotationId', info)),
)
const customerCard = noticeCard<Audit>(info =>
  audit('CRM客户待你审核', info, '/custom_packages/details/index', { id: info.customerId }),
)

interface Contract {
  title?: string
  /** 1 waits, 2 passed, 3 refused. */
  status?: number
  rejectMsg?: string
  contractId?: string
}

/** What waits for an audit has no title; what tells of its outcome has one. */
const contractCard = noticeCard<Audit & Contract>(info => {
  const { title, status = 0, rejectMsg, contractId } = info
  if (!title)
    return audit('CRM合同待你审核', info, '/custom_packages/contractMange/index', toAudit('contractId', info))
  return {
    lines: [
      contractStates[status] && ['【', title, '】', contractStates[status]],
      status === 3 && ['驳回原因：', rejectMsg],
    ],
    footer: '合同审核提醒',
    tap: () => openPage('/custom_packages/contractMange/index', { contractId }),
  }
})

const visitCard = noticeCard<Visit>((info, { message }) => {
  const { confirmStatus, confirmResult, visitingRecordId, createId, peerPeopleId } = info
  const comes = confirmStatus === 1
  // Whoever passes the invitation on gets no answer there.
  const isFromInviter = message?.conversationType === 'C2C' && parseUserCode(message.from).userId === createId
  const isInvited = isFromInviter && !confirmStatus && peerPeopleId === useSignedIn().user?.userId
  const openMap = () =>
    openPage('/subPackages/map/index', { longitude: info.longitude, latitude: info.latitude })
  return {
    lines: [
      [
        accent(info.createBy),
        '邀您一起去拜访',
        accent(info.customerName),
        '的',
        accent(info.personnelName),
        '！',
      ],
      [h(ClockIcon), ' 开始时间：', info.startTime],
      [h(ClockIcon), ' 结束时间：', info.endTime],
      info.address && link([h(PinIcon), ' ', info.address], openMap),
      confirmStatus && (comes ? success('已确认同行！') : danger('婉言相拒！')),
      confirmStatus && confirmResult && [comes ? '确认结果' : '婉拒原因', '：', confirmResult],
    ],
    buttons: isInvited
      ? [
          { name: '婉言相拒', run: () => refuseVisit(info, message) },
          { name: '确定同行', run: () => confirmPeers(info, message) },
        ]
      : [],
    footer: '客户拜访-同行确认',
    tap: () => openPage('/custom_packages/visitPlan/info', { id: visitingRecordId, peerPeopleId }),
  }
})

const partners: Record<number, string> = { 1: '客户', 2: '供应商', 3: '服务商' }

const partnerCard = noticeCard<{ customerName?: string; type?: number }>(({ customerName, type = 0 }) => ({
  lines: [['创建了', partners[type], '【', customerName, '】待你确认信息！']],
  footer: [partners[type], '信息确认'],
  tapFooter: onWebSite,
}))

const sampleNoticeCard = noticeCard<{ text?: string }>(({ text }) => ({
  lines: [text],
  footer: '样品订制',
  tapFooter: onWebSite,
}))

interface Sample {
  sampleName?: string
  offer?: number | string
  requirement?: string
  requiredTime?: string
}

const sampleCard = noticeCard<Sample>(({ sampleName, offer, requirement, requiredTime }) => {
  const time = timeToDate(requiredTime)
  return {
    headline: sampleName,
    lines: [
      offer && ['费用：', offer, '元'],
      ['样品要求：', requirement],
      ['要求时间： ', time && dateFormats(time).yyMMddHHmmss],
    ],
    footer: '样品分享',
    tapFooter: onWebSite,
  }
})

interface Product {
  productName?: string
  price?: string
  productModel?: string
  inspectionStandards?: string
}

const productCard = noticeCard<Product>(({ productName, price, productModel, inspectionStandards }) => ({
  headline: productName,
  lines: [
    ['价格：', price],
    ['型号：', productModel],
    ['质检标准：', inspectionStandards],
  ],
  footer: '产品信息',
  tapFooter: onWebSite,
}))

interface Bill {
  type?: 'wait' | 'reject'
  billName?: string
  createBy?: string
  auditStatus?: number
  rejectMsg?: string
  auditName?: string
}

const verdicts: Record<number, string> = { 2: '已通过', 3: '已驳回' }

function billLines({ type, billName, createBy, auditStatus, rejectMsg, auditName }: Bill): CardLine[] {
  if (type === 'wait')
    // A status that came as a text is none.
    return [
      [
        createBy,
        '发起的账单 【',
        billName,
        '】 待你审核',
        typeof auditStatus === 'number' && verdicts[auditStatus],
      ],
    ]
  if (type === 'reject')
    return [
      ['你发起的账单 【', billName, '】 已驳回，请你查看'],
      ['原因：', rejectMsg],
      ['审核人：', auditName],
    ]
  return []
}

const billCard = noticeCard<Bill>(info => ({ lines: billLines(info), footer: '账单审核' }))

/** Customers, and the trade with them. */
export const chat: ChatExtension = {
  cards: {
    orderAudit: orderCard,
    quatationAudit: quotationCard,
    customerAudit: customerCard,
    contractAudit: contractCard,
    customVisit: visitCard,
    customerConfirm: partnerCard,
    customSample: sampleNoticeCard,
    customSampleInfo: sampleCard,
    customSampleConfirm: sampleCard,
    productInfo: productCard,
    bill: billCard,
  },
}
