import { Hono } from 'hono'
import { z } from 'zod'
import type { GroupNotice } from '../../src/api/records/chat'
import { body, change, listQuery, ok, query, Refused, savedAlready } from '../http/responses'
import { groupThread } from '../chat/threads'
import { requiredText } from '../http/fields'
import { Records } from '../storage/records'
import type { RouteEnv, Services } from '../services'

type Notice = Omit<GroupNotice, 'id' | 'userName'> & { groupId: string }

const noticeForm = z.object({ groupId: z.string(), groupNotice: requiredText(240) })
const noticesQuery = listQuery({ groupId: z.string() })

/** Notices from the owner of a group to its members. The group shows the newest one. */
export function routes({ db, chat, people }: Services) {
  const notices = new Records<Notice>(db, 'group-notice', {
    fields: ['groupId'],
    orders: [['groupId', {}]],
  })

  return new Hono<RouteEnv>()
    .get('/im/notice/list', c => {
      const { groupId, ...page } = query(c, noticesQuery)
      chat.threads.requireMember(c.get('user').userCode, groupThread(groupId))
      const { list, total } = notices.page(page, { where: { groupId } })
      return ok(c, {
        list: list.map(notice => ({ ...notice, userName: people.nameOf(notice.createId) })),
        total,
      })
    })
    .post('/im/notice', async c => {
      const { groupId, groupNotice } = await body(c, noticeForm)
      const { userCode, userId, companyId } = c.get('user')
      const publish = () => chat.groups.update(userCode, groupId, { notification: groupNotice })
      return change(
        c,
        () => {
          const { id } = notices.insert({ groupId, groupNotice }, { companyId, ownerId: userId })
          publish()
          return id
        },
        {
          onResubmit(id) {
            const isNewest = notices.find({ where: { groupId } })?.id === id
            if (!isNewest || !notices.change(id, { groupNotice })) throw savedAlready()
            publish()
          },
        },
      )
    })
    .delete('/im/notice/:id', c => {
      const { userCode } = c.get('user')
      const notice = notices.get(c.req.param('id'))
      if (!notice) throw new Refused('公告不存在')
      const { groupId, groupNotice } = notice
      const { notification } = chat.groups.requireOwner(userCode, groupId)
      return change(c, () => {
        const isNewest = notices.find({ where: { groupId } })?.id === notice.id
        notices.remove(notice.id)
        // The group may already show another text.
        if (isNewest && notification === groupNotice) {
          const previousText = notices.find({ where: { groupId } })?.groupNotice ?? ''
          chat.groups.update(userCode, groupId, { notification: previousText }, { quiet: true })
        }
      })
    })
}
