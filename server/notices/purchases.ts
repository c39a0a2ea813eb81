import type { SampleNotices } from '../modules/sample-notices'

export const notices: SampleNotices = ({ sender }) => {
  const order = {
    orderName: '会议平板 20 台',
    newOrderInfoId: 'CG20250307',
    noNumber: 2,
    totalPrice: 99_980,
    shippingMethod: 5,
    productName: '会议平板',
    remarks: '价格有误',
    merchandiserNikeName: sender.nickName,
    merchandiserCode: sender.userCode,
  }
  return {
    orderReview: [
      ...[1, 2, 3, 4, 5, 6, 7, 8].map(showType => ({ ...order, showType })),
      { ...order, showType: 4, method: 1 },
      { ...order, showType: 8, disabled: true },
    ],
  }
}
