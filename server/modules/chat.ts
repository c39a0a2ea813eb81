import type { Server } from 'node:http'
import { Hono } from 'hono'
import { z } from 'zod'
import { formatDate } from '../../src/app/formatting/dates'
import {
  body,
  change,
  listQuery,
  membersOnly,
  ok,
  okStream,
  streamPage,
  query,
  readJson,
  Refused,
} from '../http/responses'
import { reindexNoticesJob } from '../chat/chat'
import { messageText } from '../chat/historyEntries'
import { seedChat } from '../chat/seed'
import { attachChat } from '../chat/socket'
import { newId } from '../storage/records'
import { beginningOf } from '../texts'
import type { RouteEnv, Services } from '../services'

const copy = z.object({ request: z.string() })

/** Of a sent message. A group's message is known by its place. */
const sentMessage = z.object({
  From_Account: z.string(),
  MsgKey: z.string().optional(),
  GroupId: z.string().optional(),
  MsgSeq: z.number().optional(),
})

const historyQuery = listQuery({
  toAccount: z.string().default(''),
  groupId: z.string().default(''),
  msgBody: z.string().default(''),
  msgType: z.coerce.number().default(0),
})

/** What the app tells the company server of the chat, and the history that it reads back. */
export function routes({ chat, people, access, search }: Services) {
  access.add('message', {
    find: id => chat.threads.byId(id),
    read: (message, { userCode }) => !message.revoked && chat.threads.isVisible(userCode, message),
    change: ({ sender }, { userCode }) => sender === userCode,
  })
  search.add('聊天', async (words, { userCode }) =>
    (await chat.history.search(userCode, words, 50)).flatMap(message => {
      const said = messageText(message)
      if (!said) return []
      const { nick } = chat.profiles.of(message.sender)
      const place = chat.threads.group(message.thread)?.name ?? '单聊'
      const at = message.time * 1000
      return {
        title: beginningOf(said, 40),
        relevantAt: at,
        content: `${nick}，${place}，${formatDate(at)}\n\n${said}`,
      }
    }),
  )

  return (
    new Hono<RouteEnv>()
      .post('/im/group/getGroupId', c => ok(c, newId()))
      // The chat service knows the members of its groups: these reports tell it nothing and grant nothing.
      .post('/im/group', c => ok(c))
      .post('/im/group/remove', c => ok(c))
      .delete('/im/group/:groupId', c => ok(c))
      .post('/imSync/dissolveGroup/:groupId', c =>
        change(c, () => chat.groups.dissolve(c.get('user').userCode, c.req.param('groupId'))),
      )
      // Colleagues are friends when one of them wants it. Others answer an application.
      .post('/config/v1/addUserFriend', async c => {
        const { userCode, userId } = c.get('user')
        const others = await body(c, z.array(z.string().max(128)).max(500))
        const companies = people.companyCodesOf(userId)
        const isColleague = (code: string) => companies.includes(people.byCode(code)?.companyCode ?? '')
        return change(c, () => chat.friends.befriend(userCode, others.filter(isColleague)))
      })
      .post('/config/v1/syncFriend', c => ok(c))
      .post('/imCallback/v1/syncIMInfo', membersOnly, async c => {
        const { userCode } = c.get('user')
        const { request } = await body(c, copy)
        const message = sentMessage.safeParse(readJson(request)).data
        if (message?.From_Account !== userCode) throw new Refused('只能同步自己的消息')
        const { MsgKey, GroupId, MsgSeq } = message
        // The app tells it of each message that it sends: other phones have the message already.
        return change(
          c,
          () => chat.history.keep(userCode, { ID: MsgKey, groupID: GroupId, sequence: MsgSeq }),
          { isMinor: true },
        )
      })
      .get('/im/record/v1/list', c => {
        return okStream(c, streamPage(chat.history.page(c.get('user').userCode, query(c, historyQuery))))
      })
      .get('/im/record/v1/queryPageNum', c =>
        ok(c, chat.history.pagesTo(c.get('user').userCode, c.req.query('id') ?? '', 20)),
      )
  )
}

export const attach = ({ chat }: Services, server: Server) => attachChat(chat, server)

export const migrations = {
  'chat samples': seedChat,
  'entries of the history': ({ chat }: Services) => chat.history.takeOver(),
  'words of notices': ({ jobQueue }: Services) => jobQueue.enqueueLast(reindexNoticesJob, ''),
}
