import type { SampleNotices } from '../modules/sample-notices'

const place = 'poiname=北京市海淀区中关村大街 27 号&lat=39.982467&lon=116.315434&dev=0'

export const notices: SampleNotices = ({ receiver, sender }) => {
  const parcel = {
    expriessName: '顺丰速运',
    expriessCode: 'shunfeng',
    logisticCode: 'SF1234567890',
    remark: '测试手机两台',
    createBy: sender.nickName,
  }
  const question = { question: '怎么补卡？', answer: '在考勤页选当天，点“补卡”。' }
  return {
    textLink: [
      { businessID: 'order', title: `${receiver.userCode}位置分享`, link: `androidamap://viewMap?${place}` },
      { businessID: 'order', title: `${receiver.userCode}位置分享`, link: `iosamap://viewMap?${place}` },
    ],
    expressShare: [
      { ...parcel, phonenumber: '0002', state: 0 },
      { ...parcel, state: 14 },
      { ...parcel, state: 9 },
    ],
    faq: [
      { ...question, picture: '/oss/icon/avatar_21.png,/files/missing.pdf', video: '/files/missing.mp4' },
      question,
    ],
    userRegister: [
      { nickName: '徐海川', company: { companyName: '海川商贸' }, createTime: '2025-03-07 09:05:00' },
    ],
  }
}
