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
} from '../http/responses'
import { commentsOf } from '../comments'
import { batchIds } from '../http/fields'
import { Records } from '../storage/records'
import type { RouteEnv, Services } from '../services'
import { seedPeriodicTasks } from '../periodic-tasks/seed'
import {
  changedTodoForm,
  jobStatusForm,
  newTodoForm,
  flashNoteForm,
  reminderForm,
  jobReportForm,
  todosQuery,
  todoIdForm,
} from '../todos/requests'
import { openPastTodos, seedTodos } from '../todos/seed'
import { Todos } from '../todos/todos'

export function routes(services: Services) {
  const { people } = services
  const todos = new Todos(services)
  const approvals = approvalsOf(services)
  const comments = commentsOf(services)

  return new Hono<RouteEnv>()
    .post('/todos/v1/add', async c => {
      const user = c.get('user')
      const { joined, ...task } = await body(c, newTodoForm)
      if (joined) return change(c, () => todos.join(user, joined, task.recievers))
      if (!people.isColleague(user.userId, user.companyId)) throw new Refused('游客不能创建工单')
      // An approver may create the approval's to-do in the name of the person who requested it.
      if (task.sender !== user.userId && !approvals.canCreateTodoFor(user.userId, task.sender))
        throw new Refused('您不能以他人名义创建工单')
      if (task.demandStartTime > task.demandEndTime) throw new Refused('开始时间大于结束时间')
      return change(c, () => todos.add(user, task), { onResubmit: id => todos.resubmit(user, id, task) })
    })
    .post('/todos/v1/agencyJobMergeList', async c =>
      okStream(
        c,
        streamWithField({}, 'data', streamPage(todos.page(c.get('user'), await body(c, todosQuery)))),
      ),
    )
    .post('/todos/v1/agencyGroupByStatus', async c =>
      ok(c, await todos.counts(c.get('user'), await body(c, todosQuery))),
    )
    .get('/todos/v1/getInfo/:id', c => {
      const id = c.req.param('id')
      return okStream(
        c,
        streamWithField(todos.details(c.get('user'), id), 'commentInfo', comments.streamThreads(id)),
      )
    })
    .post('/todos/v1/findRecieverByCondition', async c =>
      ok(c, todos.receiversOf(c.get('user'), await body(c, todoIdForm))),
    )
    .put('/todos/v1/agencyJobMergeBatchUpd', async c => {
      const { name, changes } = await body(c, changedTodoForm)
      if (changes.demandStartTime > changes.demandEndTime) throw new Refused('开始时间大于结束时间')
      return change(c, () => todos.edit(c.get('user'), name, changes))
    })
    .put('/todos/v1/edit', async c => {
      const { jobId, ...given } = await body(c, jobReportForm)
      return change(c, () => todos.report(c.get('user'), jobId, given))
    })
    .put('/todos/v1/updAgencyStatus', async c => {
      const { jobId, status, ...review } = await body(c, jobStatusForm)
      const user = c.get('user')
      if (status === 4) return change(c, () => todos.cancel(user, jobId))
      return change(c, () => todos.review(user, jobId, review), {
        onResubmit: () => todos.review(user, jobId, review, true),
      })
    })
    .put('/todos/v1/flashNoteEdit', async c => {
      const { jobId, content, type, ...work } = await body(c, flashNoteForm)
      if (type && !(work.demandStartTime < work.demandEndTime)) throw new Refused('请选择结束时间')
      const changes = type ? { type, ...work } : { content }
      return change(c, () => todos.editNote(c.get('user'), jobId, changes), {
        onResubmit: saved =>
          saved === jobId
            ? todos.resubmitNote(c.get('user'), jobId, changes)
            : todos.editNote(c.get('user'), jobId, changes),
      })
    })
    .post('/todos/v1/remind', async c => {
      const { jobId, desc } = await body(c, reminderForm)
      refuseResubmit(c)
      return change(c, () => todos.remind(c.get('user'), jobId, desc))
    })
    .delete('/todos/v1/remove/:ids', c =>
      change(c, () => todos.remove(c.get('user'), validate(c.req.param('ids'), batchIds))),
    )
}

export const migrations = { 'to-dos of approvals as tasks': migrateTodos }
export const companyMigrations = {
  'task samples': seedTodos,
  // Created after the to-dos, since a sample links to one of them.
  'periodic task samples': seedPeriodicTasks,
}

/** Converts to-dos of approvals, which earlier versions stored separately, to normal ones. */
function migrateTodos(services: Services) {
  const todos = new Records<Required<TodoForm>>(services.db, 'todo')
  const { tasks, at, finish } = openPastTodos(services)
  for (const todo of todos.list({ isOldestFirst: true })) {
    at(todo.createdAt)
    tasks.insert(todo.companyId, {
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
