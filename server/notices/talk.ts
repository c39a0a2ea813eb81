import type { SampleNotices } from '../modules/sample-notices'

const call = (actionType: number, detail: object = {}, fields: object = {}) => ({
  businessID: 1,
  actionType,
  data: JSON.stringify(detail),
  ...fields,
})

export const notices: SampleNotices = ({ receiver, sender }) => ({
  reply: [
    {
      replyContent: '好的，下午发你',
      replyMsgID: 'missing',
      replyMsgUserName: receiver.nickName,
      replyText: '报告写好了吗？',
      msgType: 'text',
    },
  ],
  customMsgZ: [{ msgText: `${sender.nickName}置顶了消息`, type: 'msgStick' }],
  group_create: ['group_create'],
  order: [
    {
      data: 'order',
      extension: JSON.stringify({
        title: '会议平板',
        price: '¥ 4,999',
        imageUrl: '/oss/icon/avatar_21.png',
      }),
    },
  ],
  consultion: [
    {
      data: 'consultion',
      extension: JSON.stringify({
        title: '常见问题',
        item: [{ key: '怎么补卡？' }],
        description: '点一下查看',
      }),
    },
  ],
  evaluation: [{ data: 'evaluation', extension: JSON.stringify({ score: 4, comment: '回复很快' }) }],
  call: [
    call(1, { call_end: 65 }),
    call(2),
    call(4),
    call(5, {}, { groupID: 'missing', inviteeList: [receiver.userCode, sender.userCode] }),
  ],
  sentChatHistory: [{}],
  fromALaterVersion: [{}],
  /** Damaged notices must not break the chat. */
  approval: ['null', '{', ''],
})
