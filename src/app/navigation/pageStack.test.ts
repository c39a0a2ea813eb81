// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { defineComponent, h, onBeforeUnmount, onUnmounted } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import type { SessionRecord } from '@/api/records/session'
import App from '@/App.vue'
import AppPopup from '@/components/AppPopup.vue'
import { useSignedIn } from '@/stores/signedIn'
import { closeOnBack, showOverlay } from './overlay'
import {
  entryPage,
  goBack,
  closeOrGoBack,
  onBack,
  onHide,
  onShow,
  openForAnswer,
  openPage,
  relaunch,
  returnTo,
  router,
  stack,
  topPage,
  useAnswer,
  useLeave,
} from './pageStack'
import { usePageAnswer } from './pageState'
import { pages } from './pageTable'

vi.mock('../toasts', () => ({ toast: vi.fn(), hideLoading: vi.fn(), showLoading: vi.fn() }))
vi.mock('../update', () => ({ checkForUpdate: vi.fn() }))
vi.mock('@/chat/pushNotices', () => ({
  startNotices: vi.fn(),
  stopNotices: vi.fn(),
  createRegistrationId: vi.fn(),
}))

/** Emulates Android's back gesture. Returns false if it would leave the page. Closes all watchers at once. */
const goBackByGesture = vi.hoisted(() => {
  const active = new Set<{ onclose?: () => void }>()
  class CloseWatcher {
    onclose?: () => void
    constructor() {
      active.add(this)
    }
    destroy = () => active.delete(this)
  }
  Object.assign(globalThis, { CloseWatcher })
  return () => {
    const closed = [...active]
    active.clear()
    for (const watcher of closed.toReversed()) watcher.onclose?.()
    return closed.length > 0
  }
})

const seen: string[] = []
let popupOpen = false
let answer: (folder: string) => Promise<void>
let leave: (pause?: number) => Promise<void>
let choose: ReturnType<typeof usePageAnswer>
const folder = defineComponent({
  props: { name: { type: String, default: 'root' }, friends: { type: Array, default: () => [] } },
  setup({ name }) {
    onShow(() => seen.push(`show ${name}`))
    onHide(() => seen.push(`hide ${name}`))
    onUnmounted(() => seen.push(`close ${name}`))
    onBack(() => {
      const closes = popupOpen
      popupOpen = false
      return closes
    })
    answer = useAnswer<string>()
    leave = useLeave()
    choose = usePageAnswer(() => {})
    return () => h('input', { 'aria-label': name })
  },
})
const page = (path: string) => ({ path, component: async () => ({ default: folder }) })
for (const path of [entryPage, '/folder']) pages.set(path, page(path))
pages.set('/broken', { path: '/broken', component: () => Promise.reject(new Error('no line')) })

// As in `index.html`.
document.head.innerHTML = '<meta name="theme-color">'
useSignedIn().setToken('token')
useSignedIn().setBase({ user: { userId: '1' } } as SessionRecord)
const app = mount(App, {
  global: { plugins: [router], stubs: { NoticeBanner: true } },
  attachTo: document.body,
})
const field = (name: string) => document.querySelector<HTMLInputElement>(`[aria-label=${name}]`)!
const names = () => stack.map(({ props }) => props.name ?? 'root')

beforeEach(async () => {
  await router.isReady()
  await relaunch(entryPage)
  await flushPromises()
  seen.length = 0
})

it('keeps the pages below alive, with the entered text', async () => {
  await openPage('/folder', { name: 'a' })
  field('a').value = 'typed'
  await openPage('/folder', { name: 'b' })
  await openPage('/folder', { name: 'c' })
  expect(names()).toEqual(['root', 'a', 'b', 'c'])

  await closeOrGoBack()
  history.back()
  await vi.waitFor(() => expect(names()).toEqual(['root', 'a']))
  expect(field('a').value).toBe('typed')
  await flushPromises()
  expect(seen.slice(-6)).toEqual(['hide c', 'show b', 'close c', 'hide b', 'show a', 'close b'])
})

it("closes an open popup before the page, also with the browser's back button", async () => {
  await openPage('/folder', { name: 'a' })
  popupOpen = true
  await closeOrGoBack()
  expect([popupOpen, ...names()]).toEqual([false, 'root', 'a'])
  popupOpen = true
  history.back()
  await vi.waitFor(() => expect(popupOpen).toBe(false))
  expect(names()).toEqual(['root', 'a'])
})

it('asks the page when the user goes back while another page is loading', async () => {
  await openPage('/folder', { name: 'a' })
  let load: (module: { default: object }) => void = () => {}
  const component = () => new Promise<{ default: object }>(resolve => (load = resolve))
  pages.set('/slow', { path: '/slow', component })
  const opened = openPage('/slow')
  await flushPromises()
  popupOpen = true
  history.back()
  await vi.waitFor(() => expect(popupOpen).toBe(false))
  load({ default: folder })
  expect(await opened).toBe(false)
  expect(names()).toEqual(['root', 'a'])
  await vi.waitFor(() => expect(location.pathname, 'address after the refused back').toBe('/folder'))

  // The page has loaded just before the browser goes back.
  const answered = openForAnswer('/slow')
  await flushPromises()
  void goBack()
  load({ default: folder })
  await vi.waitFor(() => expect(names()).toEqual(['root', 'a', 'root']))
  await goBack()
  expect(await answered).toBeUndefined()
})

it("returns a page's answer to the page below, or undefined if the user went back", async () => {
  const chosen = openForAnswer<string>('/folder', { name: 'a' })
  await vi.waitFor(() => expect(names()).toEqual(['root', 'a']))
  await answer('b')
  expect(await chosen).toBe('b')
  await openPage('/folder', { name: 'a' })
  const left = openForAnswer<string>('/folder', { name: 'b' })
  await vi.waitFor(() => expect(names()).toEqual(['root', 'a', 'b']))
  void goBack()
  expect(await left).toBeUndefined()
  await goBack()
  expect(names()).toEqual(['root'])
})

it('closes no other page after a delay if the user has already left the page', async () => {
  await openPage('/folder', { name: 'a' })
  await openPage('/folder', { name: 'b' })
  const left = leave(50)
  await closeOrGoBack()
  await left
  expect(names()).toEqual(['root', 'a'])
})

it('opens no page for a field whose page the user has already left, or covered with another', async () => {
  await openPage('/folder', { name: 'a' })
  const chooseOnA = choose
  await openPage('/folder', { name: 'b' })
  void chooseOnA('/folder', { name: 'c' })
  await flushPromises()
  expect(names()).toEqual(['root', 'a', 'b'])
  await goBack(2)
  void chooseOnA('/folder', { name: 'c' })
  await flushPromises()
  expect(names()).toEqual(['root'])
})

it('hides the props of a page from the next user', async () => {
  await openPage('/folder', { friends: ['陈一诺'] })
  await goBack()
  const forward = async () => {
    history.forward()
    await vi.waitFor(() => expect(stack).toHaveLength(2))
    return topPage()!.props
  }
  expect(await forward()).toEqual({ friends: ['陈一诺'] })
  await goBack()
  useSignedIn().setBase({ user: { userId: '2' } } as SessionRecord)
  expect(await forward()).toEqual({})
})

it('finishes going back before it opens the next page', async () => {
  await openPage('/folder', { name: 'a' })
  void goBack()
  await openPage('/folder', { name: 'b' })
  await flushPromises()
  expect(names()).toEqual(['root', 'b'])
})

it('returns to an open page, or replaces the current page if it is not open', async () => {
  await openPage('/folder', { name: 'a' })
  await openPage('/folder', { name: 'b' })
  await returnTo(entryPage)
  expect(names()).toEqual(['root'])
  await relaunch('/folder', { name: 'a' })
  await returnTo(entryPage)
  expect(names()).toEqual(['root'])
})

it('opens the entry page when the browser has dropped older history entries', async () => {
  for (const name of ['a', 'b', 'c', 'd']) await openPage('/folder', { name })
  const kept = vi.spyOn(history, 'length', 'get').mockReturnValue(3)
  await openPage('/folder', { name: 'e' })
  kept.mockRestore()
  await goBack()
  await goBack()
  expect(names()).toEqual(['root', 'a', 'b', 'c'])
  await goBack()
  expect(names()).toEqual(['root'])
})

it('does not show the pages in between when it closes them all', async () => {
  await openPage('/folder', { name: 'a' })
  await openPage('/folder', { name: 'b' })
  seen.length = 0
  await relaunch('/folder', { name: 'new' })
  await flushPromises()
  expect(names()).toEqual(['new'])
  expect(seen).not.toContain('show a')
  expect(seen).not.toContain('show root')
})

it('ignores taps during a page transition, so that a double tap does not reach the next page', async () => {
  await openPage('/folder', { name: 'a' })
  expect(app.find('.shield').exists()).toBe(true)
  await vi.waitFor(() => expect(app.find('.shield').exists()).toBe(false))
  void goBack()
  await flushPromises()
  expect(app.find('.shield').exists()).toBe(true)
})

it('covers and closes overlays together with their page', async () => {
  await openPage('/folder', { name: 'a' })
  const unmounted = vi.fn()
  const back = vi.fn()
  const setup = () => onBeforeUnmount(closeOnBack(back))
  showOverlay({ setup, render: () => h('b', { class: 'over' }), unmounted }, {})
  await openPage('/folder', { name: 'b' })
  expect(document.querySelector('.covered .over')).toBeTruthy()
  await relaunch(entryPage)
  expect(unmounted).toHaveBeenCalledOnce()
  expect(back, 'questions of the closed overlay').not.toHaveBeenCalled()
})

it('closes only what is on top of the page by the back gesture, and nothing on the pages below', async () => {
  const closed: string[] = []
  const popup = (name: string) => h(AppPopup, { show: true, 'onUpdate:show': () => closed.push(name) })
  const component = { render: () => popup('popup') }
  pages.set('/popup', { path: '/popup', component: async () => ({ default: component }) })
  await openPage('/popup')
  const close = showOverlay({ inheritAttrs: false, render: () => popup('dialog') }, {})
  await openPage('/folder')
  expect(goBackByGesture()).toBe(false)
  await goBack()
  // Both popups stay open, as with unsaved text.
  for (let i = 0; i < 2; i++) expect(goBackByGesture()).toBe(true)
  close()
  expect(goBackByGesture()).toBe(true)
  expect(closed).toEqual(['dialog', 'dialog', 'popup'])
})

it('stays on the page if the next one can not be loaded', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(await openPage('/broken')).toBe(false)
  expect(await openPage('/not-built')).toBe(false)
  expect(await openForAnswer('/not-built')).toBeUndefined()
  expect(names()).toEqual(['root'])
  await openPage('/folder', { name: 'a' })
  expect(names()).toEqual(['root', 'a'])
})
