import { labelOf } from '@/app/formatting/values'
import { toast } from '@/app/toasts'
import { openChat } from '@/chat/openChat'
import type { ChatExtension } from '../extensions'
import { link, noticeCard, price, type CardContent } from './noticeCard'

interface Order {
  showType?: number
  orderName?: string
  newOrderInfoId?: string
  noNumber?: number
  totalPrice?: number
  shippingMethod?: number
  /** 1: the goods are returned. */
  method?: number
  productName?: string
  remarks?: string
  merchandiserNikeName?: string
  merchandiserCode?: string
  disabled?: boolean
}

const transportationTypeList = [
  { value: 1, label: '快递' },
  { value: 2, label: '物流' },
  { value: 3, label: '自提' },
  { value: 4, label: '商家配送' },
  { value: 5, label: '货拉拉' },
]

function orderStepContent(info: Order): Pick<CardContent, 'headline' | 'lines' | 'footer'> {
  const name = ['订单名称：', info.orderName]
  const numbered = [name, ['订单编号：', info.newOrderInfoId]]
  const products = [...numbered, ['出货产品：', info.productName]]
  const refused = [name, ['驳回原因：', info.remarks]]
  switch (info.showType) {
    case 1:
      return {
        headline: '订单验货异常通知',
        lines: [...numbered, ['验货异常数量：', info.noNumber]],
        footer: '验货审核',
      }
    case 2:
      return {
        headline: '订单待审核',
        lines: [...numbered, ['订单金额：', price(info.totalPrice), '元']],
        footer: '订单审核',
      }
    case 3:
      return {
        headline: '订单已发货，待收货',
        lines: [...numbered, ['发货方式：', labelOf(transportationTypeList, info.shippingMethod)]],
        footer: '待收货提醒',
      }
    case 4:
      return {
        headline: `异常订单已处理，待${info.method === 1 ? '退货' : '入库'}！`,
        lines: products,
        footer: '异常订单处理',
      }
    case 5:
      return { headline: '你发起的订单审核已被驳回，请你查看！', lines: refused, footer: '订单编辑' }
    case 6:
      return { headline: '订单供应商审核已被驳回，请你查看！', lines: refused, footer: '供应商审核' }
    case 7: {
      const ask = () => openChat(`C2C${info.merchandiserCode}`)
      return {
        headline: '已有用户下单，请你审核！',
        lines: [name, ['订单对接人：', link(info.merchandiserNikeName, ask)]],
        footer: '订单详情',
      }
    }
    case 8:
      return {
        headline: info.disabled ? '订单入库信息已重新编辑，待你查看！' : '订单已入库，待你核算！',
        lines: products,
        footer: '订单对账',
      }
  }
  return { footer: ' ' }
}

const orderCard = noticeCard<Order>(info => ({
  ...orderStepContent(info),
  tapFooter: () => toast('请在网页端查看！'),
}))

export const chat: ChatExtension = {
  cards: { orderReview: orderCard },
}
