import { afterAll, expect, it } from 'vitest'
import { Approvals } from '../server/approvals/approvals'
import { approvalForm } from '../server/approvals/requests'
import { goBack, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const { people } = app.services
const approvals = new Approvals(app.services)

/** Creates an approval from a template, like its form does. */
function createApproval(userName: string, templateName: string, form: object) {
  const sponsor = people.byUserName(userName)
  const where = { workflowTemplateName: templateName }
  const template = approvals.templates.records.find({ companyId: sponsor.companyId, where })!
  const fields = approvals.templates.fieldsOf(template).map(({ workflowTemplateFieldId }) => ({
    workflowTemplateFieldId,
    textContent: '键盘',
  }))
  return approvals.create(
    sponsor,
    approvalForm.parse({ workflowTemplateId: template.id, workflowFieldContentBos: fields, ...form }),
  )
}

async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  const page = () => top(phone)
  const popup = page().locator('.van-popup').filter({ visible: true })
  const button = (name: string) => page().getByRole('button', { name, exact: true })
  return {
    phone,
    page,
    popup,
    button,
    async openWaiting(name: string) {
      await phone.goto(`${app.url}/examine_packages/examine/index`)
      await page().getByText(name).click()
      await waitForTitle(phone, '工作流详情')
    },
    /** Opens an approval from its notice in the chat with `from`. */
    async openNotice(from: string, text: string) {
      await app.openChat(phone, from)
      await page().getByText(text).last().click()
      await waitForTitle(phone, '工作流详情')
    },
    async pass() {
      await button('完成').click()
      await popup.getByText('确认', { exact: true }).click()
    },
    seeText: (text: string) => phone.getByText(text).last().waitFor(),
  }
}

const day = (date: string) => ({
  stime: `2025-03-${date} 09:00:00`,
  etime: `2025-03-${date} 18:00:00`,
  duration: 450,
  leaveDate: `2025-03-${date}`,
})

it('passes a leave through two approvers, and notifies the second and the requester', async () => {
  createApproval('chenyn', '事假申请', {
    extendTitle: '回家搬家',
    upLimitTime: [1],
    leaveInfoEditBo: {
      ...day('07'),
      etime: day('10').etime,
      duration: 900,
      reason: '搬家',
      leaveInfoDetailEditBos: [day('07'), day('10')],
    },
  })
  const lin = await phoneOf('linxm')
  await lin.phone.clock.install({ time: Date.now() + 120_000 })
  await lin.openWaiting('回家搬家')
  await lin.page().getByText('03-10 09:00 - 03-10 18:00').waitFor()
  // The next approver is notified although the response is lost. The retry contains a longer overdue time.
  await lin.phone.route('**/workflow/v1/**', async route => {
    if (route.request().method() === 'PUT') await route.fetch()
    await route.abort()
  })
  await lin.pass()
  await lin.seeText('网络错误，请重试！')
  await lin.phone.unroute('**/workflow/v1/**')
  await lin.phone.clock.fastForward('01:00')
  await lin.pass()
  await lin.seeText('编辑成功')
  await lin.button('完成').waitFor({ state: 'detached' })
  await goBack(lin.phone)
  await lin.page().getByText('回家搬家').waitFor({ state: 'detached' })

  const ma = await phoneOf('mawj')
  await ma.openNotice('linxm', '待你处理')
  await ma.pass()
  await ma.seeText('编辑成功')

  const chen = await phoneOf('chenyn')
  await chen.openNotice('mawj', '已处理完成')
  await chen.page().getByAltText('已通过').waitFor()
  expect(app.errors).toEqual([])
})

it('notifies the requester of a rejection, who submits the overtime again and deletes the old approval', async () => {
  const span = { stime: '2025-03-05 19:00:00', etime: '2025-03-05 21:00:00', duration: 120 }
  createApproval('chenyn', '加班申请', {
    extendTitle: '夜间切换',
    overtimeRecordEditBo: {
      ...span,
      reason: '上线',
      exchangeMethod: 1,
      detailEditBos: [{ ...span, overtimeDate: '2025-03-05' }],
    },
  })
  const lin = await phoneOf('linxm')
  await lin.openWaiting('夜间切换')
  await lin.button('驳回').click()
  const reason = lin.phone.getByPlaceholder('请输入内容')
  const confirm = lin.phone.getByRole('button', { name: '确认', exact: true }).filter({ visible: true })
  await reason.fill('否')
  await confirm.click()
  await lin.seeText('长度在2-200个字符之间')
  await reason.fill('请改到周末')
  // chenyn is notified although the response is lost.
  await lin.phone.route(
    '**/updWorkflowStaus',
    async route => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await confirm.click()
  await lin.seeText('编辑成功')
  await lin.page().getByText('驳回原因：请改到周末').waitFor()

  const chen = await phoneOf('chenyn')
  await chen.openNotice('linxm', '已驳回，请重新发起')
  await chen.button('再次发起').click()
  await waitForTitle(chen.phone, '加班申请')
  await chen.page().getByText('加班费').click()
  await chen.button('提交').click()
  await waitForTitle(chen.phone, '工作流')
  await lin.openNotice('chenyn', '刚刚发起了 【加班申请】待你处理')
  await lin.page().getByText('加班费').waitFor()

  await goBack(chen.phone)
  await chen.button('删除').click()
  await chen.phone.getByText('确定删除此条工作流吗？').waitFor()
  await chen.phone.getByRole('button', { name: '确定', exact: true }).filter({ visible: true }).click()
  await chen.seeText('操作成功')
  await chen.button('删除').waitFor({ state: 'detached' })
  expect(app.errors).toEqual([])
})

it('requires files for a step, and creates its to-do', async () => {
  const id = createApproval('chenyn', '采购申请', { extendTitle: '新键盘' })
  const decide = { status: 2, completionProgress: 80, voucher: '', timeoutTime: '' } as const
  const lin = await phoneOf('linxm')
  await lin.openWaiting('新键盘')
  // In the meantime, linxm passes the step on another phone.
  approvals.decide(people.byUserName('linxm'), { ...decide, workflowDetailId: `${id}-1` })
  await lin.pass()
  await lin.seeText('您没有权限，或工作流已有变化，请刷新后重试')
  await lin.button('驳回').waitFor({ state: 'detached' })
  expect(await lin.phone.getByText('编辑成功').count()).toBe(0)

  const he = await phoneOf('hejs')
  await he.openWaiting('新键盘')
  await he.pass()
  await he.popup.getByRole('button', { name: '确定' }).click()
  await he.popup.getByText('请上传附件').waitFor()
  const chooser = he.phone.waitForEvent('filechooser')
  await he.popup.getByText('上传文件').click()
  await he.popup.getByText('文件夹').click()
  await (await chooser).setFiles({ name: '报价 1.txt', mimeType: 'text/plain', buffer: Buffer.from('99') })
  await he.popup.getByText('报价 1').waitFor()
  // The form for the to-do opens although the user goes back twice, and the response is lost.
  await he.phone.route(
    '**/workflowAgencyjobByTemplateId/**',
    async route => {
      for (let taps = 0; taps < 2; taps++) {
        await he.phone.evaluate(() => history.back())
        await he.phone.waitForTimeout(400)
      }
      await route.continue()
    },
    { times: 1 },
  )
  await he.phone.route('**/updWorkflowStaus', async route => {
    await route.fetch()
    await route.abort()
  })
  await he.popup.getByRole('button', { name: '确定' }).click()

  await he.popup.getByText('工单详情').waitFor()
  await expect.poll(() => he.popup.getByPlaceholder('请选择工单类别').inputValue()).toBe('行政事务')
  expect(await he.popup.getByPlaceholder('请输入内容').inputValue()).toBe('下单并登记入库')
  // The file popup may still be closing.
  await he.popup.getByRole('button', { name: '确定' }).last().click()
  await he.seeText('创建工单成功')
  await he.page().getByText('报价 1').waitFor()
  await he.phone.goto(`${app.url}/subPackages/Work-order/index`)
  await he.page().getByRole('button', { name: '未开始(1)' }).click()
  await he.page().getByRole('button', { name: '下单并登记入库' }).waitFor()

  const chen = await phoneOf('chenyn')
  await chen.phone.goto(`${app.url}/examine_packages/examine/details?id=${id}`)
  await chen.button('特批').click()
  await chen.phone.getByRole('button', { name: '确定', exact: true }).filter({ visible: true }).click()
  await chen.page().getByText('特批完成', { exact: true }).waitFor()
  expect(app.errors).toEqual([])
})

it('notifies the next approver after a phone has crashed, and after an approver has left the company', async () => {
  const chen = await phoneOf('chenyn')
  await chen.phone.goto(`${app.url}/examine_packages/examine/create/select-template`)
  await chen.page().getByText('通用申请').click()
  const title = chen.page().getByPlaceholder('请输入标题')
  await title.fill('借用演示手机')
  // Closes the phone as soon as the server has stored the approval.
  const saved = new Promise<void>(resolve => {
    void chen.phone.route('**/workflow/v1/addWorkflow', async route => {
      await route.fetch()
      resolve()
    })
  })
  // Unlike a click, a tap leaves the keyboard open.
  await chen.button('提交').tap()
  await saved
  await chen.phone.keyboard.insertText('，周五归还')
  expect(await title.inputValue(), 'text that would be lost').toBe('借用演示手机')
  await chen.phone.context().close()

  const lin = await phoneOf('linxm')
  await lin.openNotice('chenyn', '刚刚发起了 【通用申请】待你处理')
  await lin.page().getByText('借用演示手机').waitFor()
  app.services.people.leave(people.byUserName('linxm').userId)
  await app.services.jobQueue.settle()

  const zhou = await phoneOf('zhoumy')
  await zhou.openNotice('chenyn', '待你处理')
  await zhou.page().getByText('借用演示手机').waitFor()
  await zhou.pass()
  await zhou.seeText('编辑成功')
  const restarted = await phoneOf('chenyn')
  await restarted.openNotice('zhoumy', '已处理完成')
  expect(app.errors).toEqual([])
})
