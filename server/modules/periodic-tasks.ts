import { Hono } from 'hono'
import { body, change, ok, okStream, streamPage, query, Refused } from '../http/responses'
import { periodicTasksOf } from '../periodic-tasks/periodicTasks'
import { changedTaskForm, membersQuery, taskForm, tasksQuery } from '../periodic-tasks/requests'
import type { RouteEnv, Services } from '../services'

/** Tasks of which people are reminded once or regularly. Only their creators and administrators see them. */
export function routes(services: Services) {
  const tasks = periodicTasksOf(services)

  return new Hono<RouteEnv>()
    .get('/periodictask/list', c => okStream(c, streamPage(tasks.page(c.get('user'), query(c, tasksQuery)))))
    .get('/periodictask/remindeduser/list', c => ok(c, tasks.members(c.get('user'), query(c, membersQuery))))
    .get('/periodictask/:id', c => ok(c, tasks.open(c.get('user'), c.req.param('id'))))
    .post('/periodictask', async c => {
      const { userId, companyId } = c.get('user')
      if (!services.people.isColleague(userId, companyId)) throw new Refused('游客不能新增周期事务')
      const form = await body(c, taskForm)
      return change(c, () => tasks.save(c.get('user'), form), {
        onResubmit: id => tasks.resubmit(c.get('user'), form, id),
      })
    })
    .put('/periodictask', async c => {
      const { periodicTaskId, ...form } = await body(c, changedTaskForm)
      return change(c, () => tasks.save(c.get('user'), form, periodicTaskId))
    })
    .delete('/periodictask/remindeduser/:id', c =>
      change(c, () => tasks.removeMember(c.get('user'), c.req.param('id'))),
    )
    .delete('/periodictask/:id', c => change(c, () => tasks.remove(c.get('user'), c.req.param('id'))))
}
