import { Hono } from 'hono'
import type { SessionUser } from '../../src/api/records/session'
import { ok } from '../answers'
import type { CompanyEnv, Services } from '../services'

/** Someone in a staff list goes by the name that colleagues use, not by that of the account. */
const staffMember = ({ userId, userCode, nickName, avatar }: SessionUser) => ({
  userId,
  userCode,
  userName: nickName,
  avatar,
})

/** Who works in the caller's company. */
export function routes({ people }: Services) {
  return new Hono<CompanyEnv>()
    .get('/todos/v1/organizing', c => ok(c, people.tree(c.get('user').companyId)))
    .get('/todos/v1/getJobPersonnelList', c => {
      const { userId } = c.get('user')
      return ok(c, {
        superiorPersonnel: people.superiorsOf(userId).map(staffMember),
        subordinateStaff: people.subordinatesOf(userId).map(staffMember),
        defaultPersonnel: [],
      })
    })
}
