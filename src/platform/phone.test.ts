// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { pluginAnswers, installBridge } from '../../tests/androidShell'

const { calls } = installBridge(pluginAnswers)
vi.stubEnv('VITE_WECHAT_APP', 'wx-app')
const { chooseFiles, download, saveFile, openDocument, openSavedFile, removeFiles } = await import('./files')
const { getPosition } = await import('./location')
const { clearUserData } = await import('./storage')
const { saveVideo } = await import('./media')
const { allowNotices, clearNotices, showNotice } = await import('./notifications')
const { requestAndroidPermission } = await import('./permission')
const { weChatSignIn } = await import('./wechat')

beforeEach(() => void calls.splice(0))

// Capacitor's plugins must not be returned from a promise, see `onPhone`. If one is, its call never resolves.
it.each([
  ['a sign-in with WeChat', weChatSignIn, { openid: '', access_token: 'linxm-wechat' }],
  ['the place', getPosition, expect.objectContaining({ accuracy: 20 })],
  ['a permission', () => requestAndroidPermission(['location']), 1],
  ['leave to show notices', allowNotices, true],
  ['a notice', () => showNotice({ title: '陈一诺', body: '打包好了', place: 'C2CCG-1' }), true],
  ['no more notices', () => clearNotices(['C2CCG-1']), null],
])('gets an answer for %s on a phone', async (_, ask, answer) => {
  expect(await ask()).toEqual(answer)
})

it('keeps one downloaded file on a phone, and none after the session', async () => {
  const folders = new Set<unknown>()
  const look = () => {
    for (const { method, options } of calls.splice(0)) {
      if (method === 'mkdir') folders.add(options.path)
      if (method === 'rmdir')
        folders.forEach(folder => String(folder).startsWith(String(options.path)) && folders.delete(folder))
    }
    return folders.size
  }
  for (const name of ['report.zip', 'report.zip', 'plan.zip']) {
    await download('https://files/1', name)
    await openDocument()
    expect(look()).toBe(1)
  }
  await removeFiles()
  expect(look()).toBe(0)
})

it('does not open a file if the user cancels before the download has begun', async () => {
  const cancelled = download('https://files/1', 'report.zip', { signal: AbortSignal.abort() })
  await expect(cancelled).rejects.toThrow('已取消')
})

it('notices that the user has chosen no file, also with an old web view', async () => {
  vi.useFakeTimers()
  const agent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Chrome/99.0.4844.88')
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const chosen = chooseFiles()
  window.dispatchEvent(new Event('focus'))
  await vi.runAllTimersAsync()
  expect(await Promise.race([chosen, 'still waiting'])).toEqual([])
  agent.mockRestore()
  vi.useRealTimers()
})

it('saves a downloaded video in the album of a phone', async () => {
  await download('https://files/1', 'board.mp4')
  await saveVideo()
  const { method, options } = calls.at(-1)!
  expect([method, options.path]).toEqual(['saveVideo', 'file:///data/app/report.zip'])
})

it('explains in Chinese why a phone can not open a file', async () => {
  await download('https://files/1', 'drawing.dwg')
  const viewer = vi.spyOn(pluginAnswers.FileViewer, 'openDocumentFromLocalPath', 'get')
  viewer.mockImplementation(() => {
    throw Object.assign(new Error('There is no app to open this file.'), { code: 'OS-PLUG-FLVW-0010' })
  })
  await expect(openDocument()).rejects.toThrow('手机上没有能打开该文件的应用')
  viewer.mockRestore()
})

it('keeps saved files on a phone until anybody signs out', async () => {
  const removed = () => calls.filter(({ method }) => method === 'rmdir').map(({ options }) => options.path)
  // Left by a download during which the app was closed.
  pluginAnswers.Filesystem.readdir = { files: [{ name: 'half' }] }
  const { path, size } = await saveFile('https://files/1', 'a/b.zip')
  expect(removed()).toEqual(['kept/half'])
  expect([path, size]).toEqual([expect.stringMatching(/^kept\/\w+\/a_b.zip$/), 5])
  await download('https://files/2', 'plan.zip')
  await openSavedFile(path)
  const [, name] = path.split('/')
  pluginAnswers.Filesystem.readdir = { files: [{ name }] }
  localStorage.setItem('own CG-1 downloadFiles', JSON.stringify([{ fileUrl: path }]))
  await removeFiles()
  expect(removed()).not.toContain(`kept/${name}`)
  clearUserData('HC-2')
  await removeFiles()
  expect(removed()).toContain(`kept/${name}`)
})
