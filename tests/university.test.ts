import { afterAll, expect, it } from 'vitest'
import { articlesOf } from '../server/knowledge/articles'
import { goBack, openTab, startApp, waitForTitle, top } from './app'

const app = await startApp()
afterAll(app.close)

it('scrolls through 200 videos with at most three players', async () => {
  const { records } = articlesOf(app.services)
  const [sample] = records.list({ where: { isVideo: true, kind: 'article' } })
  for (let number = 200; number; number--)
    records.insert(
      { ...sample, title: `视频${number}`, time: app.services.now() - number },
      { companyId: sample.companyId, ownerId: sample.createId },
    )
  const phone = await app.phoneOf('linxm')
  await openTab(phone, '工作台')
  await top(phone).getByRole('button', { name: '智库 团队的知识与经验' }).click()
  await top(phone).getByRole('tab', { name: '视频' }).click()
  await waitForTitle(phone, '视频')

  const video = (number: number) => top(phone).getByRole('article', { name: `视频${number}`, exact: true })
  const players = top(phone).locator('video')
  const paused = () => players.evaluateAll(all => all.map(player => (player as HTMLVideoElement).paused))
  const places = top(phone).locator('.place')
  await places.first().waitFor()
  for (let count = await places.count(); count < 200; count = await places.count()) {
    await places.last().scrollIntoViewIfNeeded()
    await expect.poll(() => places.count()).toBeGreaterThan(count)
    expect(await players.count()).toBeLessThanOrEqual(3)
  }
  await places.nth(198).scrollIntoViewIfNeeded()
  await expect.poll(paused).toEqual([true, false, true])
  await video(199).getByRole('button', { name: '点赞' }).click()
  await video(199).getByRole('button', { name: '点赞', pressed: true }).waitFor()

  // Videos that were on screen count as read.
  await goBack(phone)
  await waitForTitle(phone, '智库')
  const unread = (number: number) =>
    top(phone).getByRole('heading', { name: `(未读) 视频${number}`, exact: true })
  await unread(3).waitFor()
  await unread(1).waitFor({ state: 'detached' })
  expect(app.errors).toEqual([])
})

it('shows a lesson to a colleague, who follows its author', async () => {
  const [hejs, chen] = await Promise.all(['hejs', 'chenyn'].map(name => app.phoneOf(name)))
  await openTab(hejs, '工作台')
  await top(hejs).getByRole('button', { name: '智库 团队的知识与经验' }).click()
  await top(hejs).getByRole('button', { name: 'Morva大学' }).click()
  await waitForTitle(hejs, 'Morva大学')
  await top(hejs).getByRole('button', { name: '更多条件' }).click()
  await top(hejs).getByRole('radio', { name: '客户端' }).click()
  await top(hejs).getByRole('button', { name: '确定' }).click()
  await expect.poll(() => top(hejs).locator('article').count()).toBe(1)
  await top(hejs).getByRole('button', { name: '作者：陈一诺' }).click()
  await waitForTitle(hejs, '专家主页')
  await top(hejs).getByRole('button', { name: '关注TA' }).click()
  await top(hejs).getByRole('tab', { name: 'TA的粉丝(3)' }).click()
  await top(hejs).getByRole('button', { name: '何嘉树' }).waitFor()

  // The author withdraws all lessons. Drafts among them are not affected.
  const { records } = articlesOf(app.services)
  const written = records.find({ where: { title: '列表虚拟化' } })!
  const scope = { companyId: written.companyId, ownerId: written.createId }
  records.insert({ ...written, title: '没写完的课', status: 0 }, scope)
  await chen.goto(new URL('/subPackages/university/classroom/index', chen.url()).href)
  await top(chen).getByRole('button', { name: '我的主页' }).click()
  await waitForTitle(chen, '我的主页')
  await top(chen).getByText('没写完的课').waitFor()
  await top(chen).getByRole('checkbox', { name: '全选' }).click()
  await top(chen).getByRole('button', { name: '下架' }).click()
  await top(chen).getByRole('tab', { name: '已下架(1)' }).waitFor()

  await top(hejs).getByRole('tab', { name: 'TA的作品' }).click()
  await top(hejs).getByRole('tab', { name: 'TA的作品(0)' }).waitFor()
  expect(app.errors).toEqual([])
})
