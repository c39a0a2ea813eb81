import { expect, it, onTestFinished, vi } from 'vitest'
import { reportsOf } from '../server/reports/reports'
import { settings } from '../server/settings'
import { TYPES } from '../src/chat/client/types'
import { fixedCode, startApp } from './app'
import { hasWebKit, openIPhone } from './iPhone'

if (!hasWebKit)
  console.warn('The journey on an iPhone is left out: it needs webkit2gtk-driver and xvfb (apt-get install)')

it.runIf(hasWebKit)(
  'scrolls up in a long chat, sends a message, and selects people above the keyboard',
  async () => {
    const app = await startApp()
    onTestFinished(app.close)
    const { chat, people } = app.services
    const [lin, chen] = ['linxm', 'chenyn'].map(name => people.byUserName(name).userCode)
    const message = { from: chen, to: lin, conversationType: TYPES.C2C, type: TYPES.TEXT }
    const said = 600
    for (let count = 1; count <= said; count++) {
      const text = `第${count}句${'，好'.repeat((count * 7) % 40)}`
      chat.threads.append({ ...message, ID: `said-${count}`, payload: { text } })
    }

    const phone = await openIPhone()
    onTestFinished(phone.close)
    await phone.go(app.url)
    await phone.type('//input[@placeholder="请输入用户名"]', 'linxm')
    await phone.type('//input[@placeholder="请输入密码"]', settings.password)
    await phone.type('//input[@placeholder="请输入验证码"]', fixedCode)
    await phone.tap('//button[.="登录"]')
    await phone.tap('//button[contains(., "陈一诺")]')
    await phone.see(`//article[contains(., "第${said}句")]`)

    // Scrolls twice into messages that have to be loaded. This must not move the visible ones.
    const fetched = vi.spyOn(chat.threads, 'history')
    const strayed = await phone.run(`
    const frame = () => new Promise(requestAnimationFrame)
    const list = document.querySelector('.page:not(.covered) .list')
    const rest = async () => {
      do await frame()
      while (list.firstElementChild.style.pointerEvents === 'none')
      await frame()
    }
    const strayed = []
    for (let fling = 0; fling < 2; fling++) {
      list.scrollTop = 2.2 * list.clientHeight
      await rest()
      for (let step = 0; step < 30; step++) {
        list.scrollTop -= 30
        await frame()
      }
      const middle = list.getBoundingClientRect().top + list.clientHeight / 2
      const row = [...list.querySelectorAll('article')].find(row => row.getBoundingClientRect().bottom > middle)
      const { top } = row.getBoundingClientRect()
      await rest()
      strayed.push(Math.round(row.getBoundingClientRect().top - top))
    }
    return strayed`)
    expect(strayed).toEqual([0, 0])
    expect(fetched.mock.calls.length).toBeLessThan(5)

    await phone.type('//textarea[contains(@placeholder, "请多发工单")]', '看到了')
    await phone.tap('//button[.="发送"]')
    await phone.see('//article[contains(., "看到了")]')
    expect(chat.threads.history(chen, TYPES.C2C + lin, '', 1).messageList).toMatchObject([
      { payload: { text: '看到了' } },
    ])

    await phone.go(`${app.url}/subPackages/report/index`)
    await phone.see('//article[4]')
    const place = await phone.run(`
    window.read = document.querySelectorAll('.page:not(.covered) article')[2]
    read.scrollIntoView()
    return read.getBoundingClientRect().top`)
    const [recipient, carbon] = ['linxm', 'zhaozx'].map(name => {
      const { userId, dept } = people.byUserName(name)
      return [[dept!.deptId, dept!.deptId, userId]]
    })
    reportsOf(app.services).save(people.byUserName('chenyn'), {
      title: '刚写的汇报',
      type: '301',
      ctype: '',
      recipient,
      carbon,
      content: '<p>完成</p>',
      formContent: '[]',
      voucher: [],
      operation: 2,
    })
    await phone.see('//article[contains(., "刚写的汇报")]')
    expect(await phone.run('return read.getBoundingClientRect().top')).toBe(place)

    await phone.goWithKeyboard(`${app.url}/common_packages/editor/index`)
    await phone.type('//*[@aria-label="正文"]', '很长的一段话'.repeat(200))
    await phone.raiseKeyboard(420)
    const below = 'return visualViewport.height - getSelection().getRangeAt(0).getBoundingClientRect().bottom'
    expect(await phone.run<number>(below)).toBeGreaterThan(0)

    await phone.goWithKeyboard(`${app.url}/project_management/addProject/index`)
    /** The space between the field and the keyboard, in px. */
    const spaceBelowField = () =>
      phone.run<number>(
        `return visualViewport.height - document.activeElement.getBoundingClientRect().bottom`,
      )
    // The field is taller than the space above the keyboard, but the current line has to be visible.
    await phone.type('//textarea[@placeholder="请输入内容"]', '很长的计划'.repeat(80))
    await phone.raiseKeyboard(420)
    expect(await spaceBelowField()).toBeGreaterThan(0)
    await phone.raiseKeyboard(0)
    await phone.tap('//input[@placeholder="请输入权重"]')
    await phone.raiseKeyboard(420)
    expect(await spaceBelowField()).toBeGreaterThan(0)

    // The first digit replaces the default value of 1.
    const frequency = '//input[@placeholder="请输入频次"]'
    await phone.tap(frequency)
    await phone.type(frequency, '25')
    expect(await phone.run('return document.activeElement.value')).toBe('25')
    await phone.tap('//*[contains(@class, "van-field")][contains(., "抄送人")]//button')
    await phone.type('//input[@placeholder="搜索姓名"]', '陈一诺')
    await phone.tap('//*[@role="checkbox"][contains(., "陈一诺")]')
    await phone.tap('//button[contains(., "确定(1)")]')
    await phone.see('//*[contains(@class, "van-field")][contains(., "抄送人")][contains(., "陈一诺")]')
    expect(app.errors).toEqual([])
  },
)
