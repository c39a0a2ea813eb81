import { Hono } from 'hono'
import type { TodoForm } from '../../src/api/records/todos'
import { approvalsOf } from '../approvals/approvals'
import {
  body,
  change,
  validate,
  ok,
  okStream,
  streamPage,
  Refused,
  refuseResubmit,
  streamWithField,
} from '../answers'
import { commentsOf } from '../comments'
import { batchIds } from '../fields'
import { Records } from '../records'
import type { CompanyEnv, Services } from '../services'
import { seedPeriodicTasks } from '../periodic-tasks/seed'
import { changedTask, newStatus, newTask, note, reminder, report, search, taskName } from '../todos/requests'
import { pastTasks, seedTasks } from '../todos/seed'
import { Tasks } from '../todos/tasks'

/** What people hand to each other to do. */
export function routes(services: Services) {
  const { people } = services
  const tasks = new Tasks(services)
  const approvals = approvalsOf(services)
  const comments = commentsOf(services)

  return new Hono<CompanyEnv>()
    .post('/todos/v1/add', async c => {
      const user = c.get('user')
      const { joined, ...task } = await body(c, newTask)
      if (joined) return change(c, () => tasks.join(user, joined, task.recievers))
      if (!people.isColleague(user.userId, user.companyId)) throw new Refused('您不能创建待办')
      // Whoever has passed an approval hands out its to-do in the sponsor's name.
      if (task.sender !== user.userId && !approvals.broughtTodo(user.userId, task.sender))
        throw new Refused('您不能以他人名义创建待办')
      if (task.demandStartTime > task.demandEndTime) throw new Refused('开始时间大于结束时间')
      return change(c, () => tasks.add(user, task), { onResubmit: id => tasks.resubmit(user, id, task) })
    })
    .post('/todos/v1/agencyJobMergeList', async c =>
      okStream(c, streamWithField({}, 'data', streamPage(tasks.page(c.get('user'), await body(c, search))))),
    )
    .post('/todos/v1/agencyGroupByStatus', async c =>
      ok(c, await tasks.counts(c.get('user'), await body(c, search))),
    )
    .get('/todos/v1/getInfo/:id', c => {
      const id = c.req.param('id')
      return okStream(
        c,
        streamWithField(tasks.details(c.get('user'), id), 'commentInfo', comments.streamThreads(id)),
      )
    })
    .post('/todos/v1/findRecieverByCondition', async c =>
      ok(c, tasks.receiversOf(c.get('user'), await body(c, taskName))),
    )
    .put('/todos/v1/agencyJobMergeBatchUpd', async c => {
      const { name, changes } = await body(c, changedTask)
      if (changes.demandStartTime > changes.demandEndTime) throw new Refused('开始时间大于结束时间')
      return change(c, () => tasks.edit(c.get('user'), name, changes))
    })
    .put('/todos/v1/edit', async c => {
      const { jobId, ...given } = await body(c, report)
      return change(c, () => tasks.report(c.get('user'), jobId, given))
    })
    .put('/todos/v1/updAgencyStatus', async c => {
      const { jobId, status, ...review } = await body(c, newStatus)
      const user = c.get('user')
      if (status === 4) return change(c, () => tasks.cancel(user, jobId))
      return change(c, () => tasks.review(user, jobId, review), {
        onResubmit: () => tasks.review(user, jobId, review, true),
      })
    })
    .put('/todos/v1/flashNoteEdit', async c => {
      const { jobId, content, type, ...work } = await body(c, note)
      if (type && !(work.demandStartTime < work.demandEndTime)) throw new Refused('请选择结束时间')
      const changes = type ? { type, ...work } : { content }
      return change(c, () => tasks.editNote(c.get('user'), jobId, changes), {
        onResubmit: saved =>
          saved === jobId
            ? tasks.editNoteAgain(c.get('user'), jobId, changes)
            : tasks.editNote(c.get('user'), jobId, changes),
      })
    })
    .post('/todos/v1/remind', async c => {
      const { jobId, desc } = await body(c, reminder)
      refuseResubmit(c)
      return change(c, () => tasks.remind(c.get('user'), jobId, desc))
    })
    .delete('/todos/v1/remove/:ids', c =>
      change(c, () => tasks.remove(c.get('user'), validate(c.req.param('ids'), batchIds))),
    )
}

export const migrations = { 'to-dos of approvals as tasks': takeOverTodos }
export const companyMigrations = {
  'task samples': seedTasks,
  // One of them leads to a to-do.
  'periodic task samples': seedPeriodicTasks,
}

/** What approvals brought before there was more to do with it than to keep it. */
function takeOverTodos(services: Services) {
  const todos = new Records<Required<TodoForm>>(services.db, 'todo')
  const { tasks, at, finish } = pastTasks(services)
  for (const todo of todos.list({ isOldestFirst: true })) {
    at(todo.createdAt)
    tasks.keep(todo.companyId, {
      type: 1,
      contentType: todo.contentType === 2 ? 2 : 1,
      content: todo.content,
      description: todo.description,
      tag: todo.tag,
      document: todo.document,
      demandStartTime: todo.demandStartTime,
      demandEndTime: todo.demandEndTime,
      sender: todo.sender,
      recievers: todo.reciever.split(','),
      voucher: todo.voucher,
    })
    todos.remove(todo.id)
  }
  finish()
}
