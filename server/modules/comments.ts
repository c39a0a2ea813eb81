import { Hono } from 'hono'
import { z } from 'zod'
import { maxCommentLength } from '../../src/api/records/comments'
import type { SessionUser } from '../../src/api/records/session'
import { isAdministrator } from '../../src/app/people/organization'
import { body, change, okStream, Refused } from '../http/responses'
import { commentsOf, type Comment } from '../comments'
import { attachments, id, idOrNone } from '../http/fields'
import type { Stored } from '../storage/records'
import type { RouteEnv, Services } from '../services'

const form = z.object({
  businessId: id,
  parentId: idOrNone,
  content: z.string().max(maxCommentLength).default(''),
  voucher: attachments.nullish(),
})

export function routes(services: Services) {
  const { access, people, jobQueue } = services
  const comments = commentsOf(services)
  const { records } = comments
  jobQueue.on('reply to remove', id => records.remove(id))

  /** Administrators can remove comments of people who have left the company. */
  const canRemove = ({ createId, companyId }: Stored<Comment>, user: SessionUser) =>
    createId === user.userId ||
    (companyId === user.companyId && isAdministrator(user) && !!people.user(createId)?.hasLeft)

  return new Hono<RouteEnv>()
    .get('/comment/v1/getInfoBybusinessId/:id', c => {
      const businessId = c.req.param('id')
      access.checkReadComments(businessId, c.get('user'))
      return okStream(c, comments.streamThreads(businessId))
    })
    .post('/comment/v1/reply', async c => {
      const user = c.get('user')
      const { businessId, parentId, content, voucher } = await body(c, form)
      access.checkComment(businessId, user)
      if (!content.trim() && !voucher?.length) throw new Refused('请输入评论')
      const parent = parentId ? records.get(parentId) : undefined
      if (parentId && parent?.businessId !== businessId) throw new Refused('该评论已删除')
      const comment = {
        businessId,
        threadId: parent?.threadId || (parent?.id ?? ''),
        answered: parent?.threadId ? parent.createId : undefined,
        content: content.trim(),
        voucher: voucher ?? [],
      }
      return change(c, () => comments.add(user, comment), {
        onResubmit: saved => comments.resubmit(user, saved, comment),
      })
    })
    .delete('/comment/v1/remove/:id', c => {
      const comment = records.get(c.req.param('id'))
      const user = c.get('user')
      if (!comment || !canRemove(comment, user)) throw new Refused('只能删除自己的评论')
      return change(c, () => {
        // There may be thousands of replies, so jobs remove them between other requests.
        jobQueue.enqueueAll('reply to remove', records.ids({ where: { threadId: comment.id } }))
        return records.remove(comment.id)
      })
    })
}
