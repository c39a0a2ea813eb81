import { Hono } from 'hono'
import { z } from 'zod'
import type { TodoForm } from '../../src/api/records/todos'
import { approvalsOf } from '../approvals/approvals'
import { body, change, Refused } from '../answers'
import { files, filled, id, ids, moment, text } from '../fields'
import { Records } from '../records'
import type { CompanyEnv, Services } from '../services'

const form = z.object({
  content: filled(5000),
  description: text(20_000),
  sender: id,
  reciever: ids.transform(list => list.join()).pipe(z.string().min(1)),
  demandStartTime: moment,
  demandEndTime: moment,
  tag: z.coerce.string().max(20).default(''),
  schedule: z.coerce.number().default(0),
  voucher: files,
  document: files,
  contentType: z.number().optional(),
})

/** What people hand to each other to do. */
export function routes(services: Services) {
  const { db, people, now } = services
  const todos = new Records<TodoForm>(db, 'todo', {
    people: ({ sender, reciever = '' }) => [
      { person: sender, role: 'sender' },
      ...reciever.split(',').map(person => ({ person, role: 'receiver' })),
    ],
  })
  const approvals = approvalsOf(services)

  return new Hono<CompanyEnv>().post('/todos/v1/add', async c => {
    const { userId, companyId } = c.get('user')
    const todo = await body(c, form)
    // Whoever has passed an approval hands out its to-do in the sponsor's name.
    if (todo.sender !== userId && !approvals.broughtTodo(userId, todo.sender))
      throw new Refused('您不能以他人名义创建待办')
    if (todo.reciever.split(',').some(id => !people.isColleague(id, companyId)))
      throw new Refused('负责人已不在公司，请重新选择')
    if (todo.demandStartTime > todo.demandEndTime) throw new Refused('开始时间大于结束时间')
    return change(c, () => todos.insert(todo, { company: companyId, owner: todo.sender, at: now() }).id)
  })
}
