import { Hono, type Context } from 'hono'
import { z } from 'zod'
import type { KeyItem } from '../../src/api/records/keyItems'
import { formatDate } from '../../src/app/formatting/dates'
import { body, change, listQuery, ok, query, Refused } from '../http/responses'
import { attachments, id, numberFilter, text } from '../http/fields'
import { keyItemsOf, type StoredKeyItem } from '../keyItems'
import type { Stored } from '../storage/records'
import type { RouteEnv, Services } from '../services'

const sources = ['工单', '计划', '聊天', '自定义']

const longText = text(20_000)
const priority = z.number().int().min(0).max(5)
const form = z.object({
  businessId: id.nullish(),
  content: longText,
  description: longText,
  isTop: z.number().int().min(0).max(1).default(0),
  label: longText,
  priority: priority.default(0),
  source: z.number().int().min(1).max(4),
  sourceInfo: longText,
  accessory: attachments.nullish(),
  type: z.union([z.number(), z.string().max(64)]).optional(),
  recievers: z.union([z.array(id).max(5000), z.string().max(20_000)]).optional(),
})
const itemsQuery = listQuery({
  content: z.string().optional(),
  label: z
    .string()
    .optional()
    .transform(label => (label === '0' ? undefined : label)),
  source: numberFilter,
  status: numberFilter,
})

/** Items that users have noted as important. Users only see and change their own. */
export function routes(services: Services) {
  const { now } = services
  const keyItems = keyItemsOf(services)

  const show = ({ createdAt, ...item }: Stored<StoredKeyItem>): KeyItem => ({
    ...item,
    sourceName: sources[item.source - 1],
    createTime: formatDate(createdAt),
  })

  function ownItem(c: Context<RouteEnv>, itemId: string) {
    const item = keyItems.get(itemId)
    if (item?.createId !== c.get('user').userId) throw new Refused('该重点事项不存在')
    return item
  }

  const update = (c: Context<RouteEnv>, itemId: string, fields: Partial<StoredKeyItem>) =>
    change(c, () => void keyItems.change(ownItem(c, itemId).id, fields))

  return new Hono<RouteEnv>()
    .get('/marked/key/v1/list', c => {
      const { content, label, source, status, ...page } = query(c, itemsQuery)
      const { list, total } = keyItems.page(page, {
        ownerId: c.get('user').userId,
        where: { content: { contains: content }, label, source, status },
        order: { isTop: 'desc' },
      })
      return ok(c, { list: list.map(show), total })
    })
    .get('/marked/key/v1/getkeyinfo/:id', c => ok(c, show(ownItem(c, c.req.param('id')))))
    .get('/marked/key/v1/groupByStatus', c => {
      const totals = keyItems.countBy('status', { ownerId: c.get('user').userId })
      return ok(
        c,
        [1, 2, 3].map(status => ({ status, total: totals.get(status) ?? 0 })),
      )
    })
    .post('/marked/key/v1/add', async c => {
      const { userId, companyId } = c.get('user')
      const item = await body(c, form)
      if (!item.content.trim()) throw new Refused('请输入重点内容')
      const stored: StoredKeyItem = {
        ...item,
        businessId: item.businessId ?? null,
        accessory: item.accessory ? JSON.stringify(item.accessory) : '',
        status: 1,
      }
      return change(c, () => keyItems.insert(stored, { companyId, ownerId: userId, createdAt: now() }).id, {
        onResubmit: saved => void keyItems.change(ownItem(c, saved).id, stored),
      })
    })
    .put('/marked/key/v1/updateStatus', async c => {
      const item = await body(c, z.object({ id, status: z.literal([1, 2, 3]) }))
      return update(c, item.id, { status: item.status })
    })
    .put('/marked/key/v1/istop', async c => {
      const item = await body(c, z.object({ id, operation: z.literal([1, 2]) }))
      return update(c, item.id, { isTop: item.operation === 1 ? 1 : 0 })
    })
    .put('/marked/key/v1/modifypriority', async c => {
      const item = await body(c, z.object({ id, priority }))
      return update(c, item.id, { priority: item.priority })
    })
    .delete('/marked/key/v1/remove/:id', c =>
      change(c, () => keyItems.remove(ownItem(c, c.req.param('id')).id)),
    )
}
