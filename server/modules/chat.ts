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

const reportForm = z.object({ request: z.string() })

/** A message that the app has sent, identified by `MsgKey`, or by its group and `MsgSeq`. */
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

/** Requests of the chat that don't use its socket, such as for the message history. */
export function routes({ chat, people, access, search }: Services) {
  access.add('message', {
    find: id => chat.threads.byId(id),
    read: (message, { userCode }) => !message.revoked && chat.threads.isVisible(userCode, message),
    change: ({ sender }, { userCode }) => sender === userCode,
  })
  search.add('聊天', async (words, { userCode }) =>
    (await chat.history.search(userCode, words, 50)).flatMap(message => {
      const text = messageText(message)
      if (!text) return []
      const { nick } = chat.profiles.of(message.sender)
      const chatName = chat.threads.group(message.thread)?.name ?? '单聊'
      const at = message.time * 1000
      return {
        title: beginningOf(text, 40),
        relevantAt: at,
        content: `${nick}，${chatName}，${formatDate(at)}\n\n${text}`,
      }
    }),
  )

  return (
    new Hono<RouteEnv>()
      .post('/im/group/getGroupId', c => ok(c, newId()))
      // The chat service knows the members of its groups, so these reports of the app are ignored.
      .post('/im/group', c => ok(c))
      .post('/im/group/remove', c => ok(c))
      .delete('/im/group/:groupId', c => ok(c))
      .post('/imSync/dissolveGroup/:groupId', c =>
        change(c, () => chat.groups.dissolve(c.get('user').userCode, c.req.param('groupId'))),
      )
      // Colleagues become friends without a friend application.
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
        const { request } = await body(c, reportForm)
        const message = sentMessage.safeParse(readJson(request)).data
        if (message?.From_Account !== userCode) throw new Refused('只能同步自己的消息')
        const { MsgKey, GroupId, MsgSeq } = message
        // The user's other phones needn't reload anything, since they have the message already.
        return change(
          c,
          () => chat.history.addReported(userCode, { ID: MsgKey, groupID: GroupId, sequence: MsgSeq }),
          { isMinor: true },
        )
      })
      .get('/im/record/v1/list', c => {
        return okStream(c, streamPage(chat.history.page(c.get('user').userCode, query(c, historyQuery))))
      })
      .get('/im/record/v1/queryPageNum', c =>
        ok(c, chat.history.pageNumberOf(c.get('user').userCode, c.req.query('id') ?? '', 20)),
      )
  )
}

export const attach = ({ chat }: Services, server: Server) => attachChat(chat, server)

export const migrations = {
  'chat samples': seedChat,
  'entries of the history': ({ chat }: Services) => chat.history.migrateOldHistory(),
  'words of notices': ({ jobQueue }: Services) => jobQueue.enqueueLast(reindexNoticesJob, ''),
}
