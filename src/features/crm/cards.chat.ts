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
import { acceptVisit, refuseVisit, type VisitInvitation } from './visits/invitation'

const showWebsiteHint = () => toast('请在网页端查看信息')

interface Audit {
  remark?: string
  createBy?: string
  customerId?: string
  /** Id of the order, quotation or contract. Missing in old cards. */
  recordId?: string
}

/** Card for a record that the receiver has to audit. */
const auditNotice = (
  title: string,
  { remark, createBy }: Audit,
  page: string,
  query: object,
): CardContent => ({
  headline: [h('small', `【${decodeSafely(remark || createBy)}】`), title],
  footer: accent('点击查看'),
  tap: () => openPage(page, { ...query }),
})

/** Cards without the record's id open the tab "待我审核". */
const auditQuery = (name: string, { recordId }: Audit) => (recordId ? { [name]: recordId } : { queryType: 2 })

const orderCard = noticeCard<Audit>(info =>
  auditNotice('CRM订单待你审核', info, '/custom_packages/orderMange/index', auditQuery('orderInfoId', info)),
)
const quotationCard = noticeCard<Audit>(info =>
  auditNotice(
    'CRM报价待你审核',
    info,
    '/custom_packages/quotationMange/index',
    auditQuery('quotationId', info),
  ),
)
const customerCard = noticeCard<Audit>(info =>
  auditNotice('CRM客户待你审核', info, '/custom_packages/details/index', { id: info.customerId }),
)

interface Contract {
  title?: string
  /** 1: pending, 2: passed, 3: rejected. */
  status?: number
  rejectMsg?: string
  contractId?: string
}

/** Notices with a title are about the result of an audit. The others request an audit. */
const contractCard = noticeCard<Audit & Contract>(info => {
  const { title, status = 0, rejectMsg, contractId } = info
  if (!title)
    return auditNotice(
      'CRM合同待你审核',
      info,
      '/custom_packages/contractMange/index',
      auditQuery('contractId', info),
    )
  return {
    lines: [
      contractStates[status] && ['【', title, '】', contractStates[status]],
      status === 3 && ['驳回原因：', rejectMsg],
    ],
    footer: '合同审核提醒',
    tap: () => openPage('/custom_packages/contractMange/index', { contractId }),
  }
})

const visitCard = noticeCard<VisitInvitation>((info, { message }) => {
  const { confirmStatus, confirmResult, visitingRecordId, createId, peerPeopleId } = info
  const isComing = confirmStatus === 1
  // Forwarded invitations can't be answered.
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
      confirmStatus && (isComing ? success('已确认同行！') : danger('婉言相拒！')),
      confirmStatus && confirmResult && [isComing ? '确认结果' : '婉拒原因', '：', confirmResult],
    ],
    buttons: isInvited
      ? [
          { name: '婉言相拒', run: () => refuseVisit(info, message) },
          { name: '确定同行', run: () => acceptVisit(info, message) },
        ]
      : [],
    footer: '客户拜访-同行确认',
    tap: () => openPage('/custom_packages/visitPlan/info', { id: visitingRecordId, peerPeopleId }),
  }
})

const partnerTypes: Record<number, string> = { 1: '客户', 2: '供应商', 3: '服务商' }

const partnerCard = noticeCard<{ customerName?: string; type?: number }>(({ customerName, type = 0 }) => ({
  lines: [['创建了', partnerTypes[type], '【', customerName, '】待你确认信息！']],
  footer: [partnerTypes[type], '信息确认'],
  tapFooter: showWebsiteHint,
}))

const sampleNoticeCard = noticeCard<{ text?: string }>(({ text }) => ({
  lines: [text],
  footer: '样品订制',
  tapFooter: showWebsiteHint,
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
    tapFooter: showWebsiteHint,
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
  tapFooter: showWebsiteHint,
}))

interface Bill {
  type?: 'wait' | 'reject'
  billName?: string
  createBy?: string
  auditStatus?: number
  rejectMsg?: string
  auditName?: string
}

const auditResults: Record<number, string> = { 2: '已通过', 3: '已驳回' }

function billLines({ type, billName, createBy, auditStatus, rejectMsg, auditName }: Bill): CardLine[] {
  if (type === 'wait')
    // A status that is a text isn't shown.
    return [
      [
        createBy,
        '发起的账单 【',
        billName,
        '】 待你审核',
        typeof auditStatus === 'number' && auditResults[auditStatus],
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
