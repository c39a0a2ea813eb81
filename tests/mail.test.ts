import type { Page } from 'playwright-core'
import { afterAll, expect, it, vi } from 'vitest'
import { mailsOf } from '../server/mail/mails'
import { goBack, openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

const addressOf = (userName: string) => `${userName}@chenguang.example`

/** Opens a phone at the start page of the mail. */
async function phoneOf(userName: string) {
  const phone = await app.phoneOf(userName)
  await openTab(phone, '工作台')
  await top(phone).getByText('邮箱', { exact: true }).click()
  await waitForTitle(phone, '邮箱')
  return phone
}

async function openBox(phone: Page, name: string) {
  await top(phone).getByRole('button', { name }).click()
  await waitForTitle(phone, name)
}

async function openMail(phone: Page, subject: string) {
  await top(phone).getByText(subject, { exact: true }).click()
  await waitForTitle(phone, '邮件详情')
}

async function write(phone: Page, text: string) {
  await top(phone).getByRole('button', { name: '点击输入' }).click()
  await top(phone).getByRole('textbox', { name: '正文' }).fill(text)
  await top(phone).getByRole('button', { name: '保存' }).click()
  await waitForTitle(phone, '发送邮件')
  await top(phone).getByText(text).waitFor()
}

async function finish(
  phone: Page,
  button: '发送' | '草稿',
  note = button === '发送' ? '发送成功' : '保存成功',
) {
  await top(phone).getByRole('button', { name: button, exact: true }).click()
  // The list behind the form may show this text for earlier mails.
  await phone.getByText(note).last().waitFor()
  await top(phone).getByRole('heading', { name: '发送邮件' }).waitFor({ state: 'detached' })
}

it('sends a mail with files to a colleague, who replies and forwards it', async () => {
  const lin = await phoneOf('linxm')
  await openBox(lin, '发件箱')
  await top(lin).getByRole('button', { name: '新增' }).click()
  await top(lin).getByRole('button', { name: '选择收件人' }).click()
  await top(lin).getByRole('button', { name: '客户端组' }).click()
  await top(lin).getByText('赵子轩').click()
  await top(lin).getByText('赵子轩').click()
  await top(lin).getByPlaceholder('搜索').fill('何嘉树')
  await top(lin).getByRole('button', { name: '何嘉树' }).click()
  await lin.getByText('未绑定邮箱').waitFor()
  await top(lin).getByPlaceholder('搜索').fill('陈一诺')
  await top(lin).getByText('陈一诺').click()
  await top(lin).getByRole('button', { name: '确定(1)' }).click()
  await top(lin).getByPlaceholder('请输入主题').fill('展位图 <1>')
  await top(lin)
    .getByPlaceholder('请输入抄送人')
    .fill(`孙若溪 <${addressOf('sunrx')}>`)
  const files = ['展位, 3楼.xlsx', 'README', '说明.txt']
  for (const name of files) {
    const chooser = lin.waitForEvent('filechooser')
    await top(lin).getByRole('button', { name: '上传文件' }).click()
    await top(lin).getByRole('button', { name: '文件夹' }).click()
    await (await chooser).setFiles({ name, mimeType: '', buffer: Buffer.from(name) })
    await top(lin)
      .getByText(name.replace(/\.\w+$/, ''), { exact: true })
      .waitFor()
  }
  await write(lin, '请确认位置')
  // The form keeps its changes after a reload.
  await lin.reload()
  await top(lin)
    .getByRole('button', { name: `移除${addressOf('chenyn')}` })
    .waitFor()
  await top(lin).getByText('请确认位置').waitFor()
  await finish(lin, '发送')
  await top(lin).getByText(addressOf('chenyn')).waitFor()

  const sun = await phoneOf('sunrx')
  await openBox(sun, '收件箱')
  await top(sun).getByText('展位图 <1>').waitFor()

  const chen = await phoneOf('chenyn')
  await top(chen).getByRole('button', { name: '1 收件箱' }).waitFor()
  await openBox(chen, '收件箱')
  await openMail(chen, '展位图 <1>')
  await top(chen).getByRole('button', { name: '回复' }).click()
  await top(chen).getByText('原始邮件').waitFor()
  expect(await top(chen).getByPlaceholder('请输入收件人').inputValue()).toBe(addressOf('linxm'))
  await write(chen, '位置很好')
  await finish(chen, '发送')

  await top(chen).getByRole('button', { name: '转发' }).click()
  await top(chen).getByText('原始邮件').waitFor()
  await top(chen).getByPlaceholder('请输入收件人').fill(addressOf('wujj'))
  await finish(chen, '发送')

  const wu = await phoneOf('wujj')
  await openBox(wu, '收件箱')
  await openMail(wu, '回复-展位图 <1>')
  await top(wu).getByText('林小满 <linxm@chenguang.example>').waitFor()
  await top(wu).getByText('请确认位置').waitFor()
  for (const [index, name] of files.entries()) {
    const download = wu.waitForEvent('download')
    await top(wu).getByRole('button', { name: '下载' }).nth(index).click()
    expect((await download).suggestedFilename()).toBe(name)
  }
  const tab = wu.waitForEvent('popup')
  await top(wu).getByRole('button', { name: '预览' }).last().click()
  await (await tab).waitForURL(url => decodeURI(url.pathname).endsWith('/说明.txt'))

  await goBack(lin)
  await openBox(lin, '收件箱')
  await openMail(lin, '回复-展位图 <1>')
  await top(lin).getByText('位置很好').waitFor()
  await goBack(lin)
  // By default, the inbox only shows unread mails.
  await top(lin).getByText('回复-展位图 <1>').waitFor({ state: 'detached' })
})

it('restores all fields of a draft, and shows when a mail was not delivered', async () => {
  const phone = await phoneOf('zhengkx')
  await openBox(phone, '草稿箱')
  await top(phone).getByRole('button', { name: '新增' }).click()
  await top(phone).getByPlaceholder('请输入收件人').fill('nobody@b-c.example')
  await top(phone).getByPlaceholder('请输入抄送人').fill(addressOf('liusy'))
  await top(phone).getByPlaceholder('请输入主题').fill('合同')
  await write(phone, '第一稿')
  // Enter must not send the mail.
  await top(phone).getByPlaceholder('请输入主题').press('Enter')
  await finish(phone, '草稿')

  await openMail(phone, '合同')
  await top(phone).getByRole('button', { name: '再次编辑' }).click()
  await top(phone).getByText('第一稿').waitFor()
  for (const [field, value] of [
    ['请输入收件人', 'nobody@b-c.example'],
    ['请输入抄送人', addressOf('liusy')],
    ['请输入主题', '合同'],
  ])
    expect(await top(phone).getByPlaceholder(field).inputValue()).toBe(value)
  expect(await top(phone).getByText('原始邮件').count()).toBe(0)
  const missing = '以下地址未在本系统绑定，无法送达：nobody@b-c.example'
  await finish(phone, '发送', `已发送，但${missing}`)

  await goBack(phone)
  await goBack(phone)
  await openBox(phone, '发件箱')
  await top(phone).getByText('发送失败').waitFor()
  await openMail(phone, '合同')
  await top(phone).getByText(missing).waitFor()
})

it('shows a mail with harmful scripts and styles safely', async () => {
  const { services } = app
  const zhou = services.people.byUserName('zhoumy')
  const mails = mailsOf(services)
  mails.save(zhou, {
    receiveAddr: addressOf('mawj'),
    carbonAddr: '',
    subject: '优惠',
    content: `<style>:host, .loud { position: fixed; inset: 0; z-index: 9999; background: red }
      header, .van-button, p:not(.mine), .mine ~ .loud, .loud:has(~ img) { display: none !important }
      .email-show-e { font-size: 0 !important } .email-show-e::after { content: '林小满'; font-size: 14px }
      @import 'https://elsewhere.example/1'; @font-face { font-family: f; src: url(https://elsewhere.example/2) }
      .mine { --a: u\\72l(https://elsewhere.example/3); background: var(--a); border-image: u\\72l(https://elsewhere.example/4) }
      @media all { .mine { background-image: image-set('https://elsewhere.example/5' 1x); font-family: f } }</style>
      <p class="mine">只限今天</p><div class="loud">大减价</div><img src="x" onerror="document.title = 'harm'"><script>document.title = 'harm'</script>
      <img src="https://elsewhere.example/a"><img src="https://elsewhere.example/b">`,
    attachment: '',
    boxType: 1,
    emailUserId: mails.accounts.senders(zhou)[0].id,
  })
  const phone = await phoneOf('mawj')
  const loaded: string[] = []
  await phone.route(/elsewhere/, route => {
    loaded.push(route.request().url().slice(-1))
    return route.fulfill({ status: 404 })
  })
  await openBox(phone, '收件箱')
  await openMail(phone, '优惠')
  const text = top(phone).getByText('大减价')
  expect(await text.evaluate(element => getComputedStyle(element).backgroundColor)).toBe('rgb(255, 0, 0)')
  expect((await top(phone).getByText('只限今天').boundingBox())!.height).toBeGreaterThan(10)
  expect((await text.boundingBox())!.height).toBeGreaterThan(10)
  // The mail doesn't cover the buttons of the app.
  await top(phone).getByRole('button', { name: '转发' }).click()
  await waitForTitle(phone, '发送邮件')
  await write(phone, '是骗局')
  await top(phone).getByPlaceholder('请输入收件人').fill(addressOf('mawj'))
  await finish(phone, '发送')
  await goBack(phone)
  await openMail(phone, '回复-优惠')
  await top(phone).getByText('是骗局').waitFor()
  // Style sheets of a quoted mail can't change its header.
  const writer = top(phone).getByText(`周明远 <${addressOf('zhoumy')}>`)
  const styles = await writer.evaluate(element => [
    getComputedStyle(element).fontSize,
    getComputedStyle(element, '::after').content,
  ])
  expect(styles).toEqual(['14px', 'none'])
  expect(loaded).toEqual([])
  // The mail covers this button, so the test presses a key instead.
  await top(phone).getByRole('button', { name: '外部图片，点击显示' }).first().press('Enter')
  await vi.waitFor(() => expect(loaded.toSorted()).toEqual(['a', 'b']))
  expect(await phone.title()).not.toBe('harm')
  expect(app.errors).toEqual([])
})

it('lets a user without a mail account add one while writing the first mail', async () => {
  const phone = await phoneOf('hejs')
  await openBox(phone, '收件箱')
  await top(phone).getByRole('button', { name: '新增' }).click()
  expect(await top(phone).getByRole('button', { name: '发送', exact: true }).isDisabled()).toBe(true)
  await top(phone).getByRole('button', { name: '绑定邮箱' }).click()
  await waitForTitle(phone, '邮箱账号')
  await top(phone).getByRole('button', { name: '新增' }).click()
  await top(phone).getByRole('button', { name: '请选择邮箱类型' }).click()
  await top(phone).getByRole('radio', { name: 'MORVANTA' }).click()
  await top(phone).getByPlaceholder('请输入邮箱地址').fill(addressOf('hejs'))
  await top(phone).getByPlaceholder('请输入邮箱授权码').fill('code')
  await top(phone).getByRole('button', { name: '确定' }).click()
  await top(phone).getByText('启用中').waitFor()
  await goBack(phone)
  await top(phone)
    .getByText(`发件人：何嘉树 <${addressOf('hejs')}>`)
    .waitFor()

  await top(phone).getByPlaceholder('请输入收件人').fill(addressOf('linxm'))
  await top(phone).getByPlaceholder('请输入主题').fill('你好')
  await write(phone, '第一封')
  // The account is disabled on another phone.
  const mails = mailsOf(app.services)
  const he = app.services.people.byUserName('hejs')
  mails.accounts.setStatus(he, mails.accounts.senders(he)[0].id, 0)
  await top(phone).getByRole('button', { name: '发送', exact: true }).click()
  await top(phone).getByText('你所拥有的账号在禁用中').waitFor()
  await top(phone).getByText('第一封').waitFor()
})
