import { randomInt } from 'node:crypto'
import { Hono } from 'hono'
import { z } from 'zod'
import { isAccountName, isPhoneNumber, isStrongPassword } from '../../src/features/sign-in/rules'
import { body, change, ok, Refused, refuseResubmit } from '../http/responses'
import { dictionaries } from '../dictionaries/dictionaries'
import { Records } from '../storage/records'
import type { RouteEnv, Services } from '../services'
import { clientAddress } from '../settings'
import { changePassword, hashPassword } from '../sign-in/passwords'
import { SmsCodes } from '../sign-in/smsCodes'

const text = z.string().trim().max(64)
const companyForm = z.object({ companyName: text.min(1) })
const registrationForm = companyForm.extend({
  industry: z.coerce.number(),
  creditCode: text,
  nickName: text.min(1),
  userName: text,
  password: z.string(),
  phonenumber: text,
  uuid: text,
  phonenuCode: text,
})
/** A request to register a company. */
const requestForm = z.object({
  name: text.min(1),
  user: text.min(1),
  phonenumber: text.min(1),
  remark: z.string().max(1000),
})

/** Characters of a company's code, with which its chat accounts begin. */
const codeLetters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

export function openRoutes(services: Services) {
  const { db, people, rateLimiter, settings } = services
  const sms = new SmsCodes(services)
  const requests = new Records<z.output<typeof requestForm>>(db, 'registrationRequest')
  /** Companies that everybody has left don't count, so their names can be registered again. */
  const isNameTaken = (companyName: string) =>
    people.companies
      .list({ where: { companyName } })
      .some(({ id: companyId }) =>
        people.accounts.find({ companyId, where: { gone: false, visitor: false } }),
      )

  function newCompanyCode(): string {
    const code = Array.from({ length: 6 }, () => codeLetters[randomInt(codeLetters.length)]).join('')
    return people.companies.find({ where: { companyCode: code } }) ? newCompanyCode() : code
  }

  return new Hono<RouteEnv>()
    .post('/admin/company/v1/checkCompanyCode', async c =>
      ok(c, isNameTaken((await body(c, companyForm)).companyName) ? 1 : 0),
    )
    .get('/getSmsCodeNew', async c => ok(c, await sms.send(c.req.query('phoneNumber') ?? '')))
    .post('/system/user/register', async c => {
      const form = await body(c, registrationForm)
      refuseResubmit(c, '刚才已注册成功，请返回登录')
      const { companyName, creditCode, nickName, userName, password, phonenumber } = form
      const industry = dictionaries
        .get('industry')
        ?.find(({ dictCode }) => dictCode === form.industry)?.dictLabel
      if (!industry) throw new Refused('请选择公司类型')
      if (!isAccountName(userName)) throw new Refused('账号只能输入英文或者数字,并且长度在6至16位数')
      if (isPhoneNumber(userName) && userName !== phonenumber)
        throw new Refused('不能使用他人的手机号码作为账号')
      if (!isStrongPassword(password)) throw new Refused('密码强度不足')
      const checkNames = () => {
        if (isNameTaken(companyName)) throw new Refused('公司名称已存在')
        const namesake = people.accounts.find({ where: { userName } })
        const isFormer = namesake?.gone && people.user(namesake.id)!.phonenumber === phonenumber
        if (namesake && !isFormer) throw new Refused('账号已存在')
      }
      checkNames()
      sms.check(phonenumber, form.phonenuCode, form.uuid)
      const passwordHash = await hashPassword(password)
      return change(c, () => {
        // Somebody else may have taken the name in the meantime.
        checkNames()
        const company = people.companies.insert(
          { companyName, companyCode: newCompanyCode(), industry, creditCode },
          { companyId: '' },
        )
        // The server's settings name companies by their codes, which no page shows.
        console.log(`${companyName} 的公司代码：${company.companyCode}`)
        const scope = { companyId: company.id }
        const department = people.departments.insert({ name: '总经办' }, scope)
        // People have one password for all companies, so this one replaces the old one. If all accounts with this
        // phone number were deleted, it may have a new owner. A new person is created, so that the former owner can't
        // sign in with WeChat.
        const [existingAccount] = people.accountsOfPhone(phonenumber)
        if (existingAccount) changePassword(services, existingAccount.personId, passwordHash)
        const person = { name: nickName, phonenumber, avatar: '', password: passwordHash }
        const personId = existingAccount?.personId ?? people.persons.insert(person, { companyId: '' }).id
        people.accounts.insert(
          { personId, userName, nickName, deptId: department.id, postName: '管理员' },
          scope,
        )
        services.migrations.run(services)
      })
    })
    .post('/system/company/request', async c => {
      const request = await body(c, requestForm)
      rateLimiter.count('companies', clientAddress(c, settings))
      return change(c, () => requests.insert(request, { companyId: '' }).id, {
        onResubmit: id => void requests.change(id, request),
      })
    })
}
