import { Hono } from 'hono'
import { z } from 'zod'
import { longestComment, type CommentItem } from '../../src/api/records/comments'
import type { AttachmentItem } from '../../src/api/records/common'
import { formatDate } from '../../src/app/dates'
import { body, ok, Refused } from '../answers'
import { Records, type Stored } from '../records'
import type { CompanyEnv, Services } from '../services'

interface Comment {
  /** The record that is commented on. */
  businessId: string
  /** The comment at the top of the thread; empty for such a one. */
  threadId: string
  /** Who is answered, when that is not the thread's own author. */
  answered?: string
  content: string
  voucher: AttachmentItem[]
}

const id = z.coerce.string().max(64)
const attachment = z.object({
  uid: z.union([z.string(), z.number()]).default(0),
  name: z.string().max(300).default(''),
  url: z.string().max(2000).default(''),
  type: z.string().max(100).default(''),
  fileUrl: z.string().max(2000).optional(),
  pkid: id.optional(),
  size: z.number().optional(),
})
const form = z.object({
  businessId: id.min(1),
  parentId: id.nullish(),
  content: z.string().max(longestComment).default(''),
  voucher: z.array(attachment).max(500).nullish(),
})

/** Comments on the records of every domain. */
export function routes({ db, people, access, now }: Services) {
  const comments = new Records<Comment>(db, 'comment', { fields: ['businessId', 'threadId'] })

  access.add('comment', {
    find: id => comments.get(id),
    read: ({ businessId }, user) => access.canRead(businessId, user),
    change: ({ createId }, { userId }) => createId === userId,
  })

  const show = (comment: Stored<Comment>, all: Stored<Comment>[]): CommentItem => {
    const author = people.user(comment.createId)
    return {
      id: comment.id,
      commentator: comment.createId,
      commentatorName: author?.nickName ?? '',
      commentIcon: author?.avatar ?? '',
      commentPost: author?.postName ?? '',
      commentTime: formatDate(comment.createdAt),
      answeredName: comment.answered && people.user(comment.answered)?.nickName,
      content: comment.content,
      voucherInfo: comment.voucher.map((file, index) => ({ id: `${comment.id}-${index}`, ...file })),
      commentDetailInfo: all.filter(({ threadId }) => threadId === comment.id).map(reply => show(reply, all)),
    }
  }

  return new Hono<CompanyEnv>()
    .get('/comment/v1/getInfoBybusinessId/:id', c => {
      const businessId = c.req.param('id')
      access.checkRead(businessId, c.get('user'))
      const all = comments.list({ where: { businessId }, oldestFirst: true })
      const threads = all.filter(({ threadId }) => !threadId).reverse()
      return ok(
        c,
        threads.map(comment => show(comment, all)),
      )
    })
    .post('/comment/v1/reply', async c => {
      const { userId, companyId } = c.get('user')
      const { businessId, parentId, content, voucher } = await body(c, form)
      access.checkComment(businessId, c.get('user'))
      if (!content.trim() && !voucher?.length) throw new Refused('请输入评论')
      const parent = parentId ? comments.get(parentId) : undefined
      if (parentId && parent?.businessId !== businessId) throw new Refused('该评论已删除')
      const comment = {
        businessId,
        threadId: parent?.threadId || (parent?.id ?? ''),
        answered: parent?.threadId ? parent.createId : undefined,
        content: content.trim(),
        voucher: voucher ?? [],
      }
      return ok(c, comments.insert(comment, { company: companyId, owner: userId, at: now() }).id)
    })
    .delete('/comment/v1/remove/:id', c => {
      const comment = comments.get(c.req.param('id'))
      if (!comment || comment.createId !== c.get('user').userId) throw new Refused('只能删除自己的评论')
      for (const reply of comments.list({ where: { threadId: comment.id } })) comments.remove(reply.id)
      return ok(c, comments.remove(comment.id))
    })
}
