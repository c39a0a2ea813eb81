import {
  h,
  inject,
  markRaw,
  nextTick,
  onScopeDispose,
  reactive,
  ref,
  shallowReactive,
  shallowRef,
  type Component,
  type ComponentInternalInstance,
  type InjectionKey,
} from 'vue'
import { createRouter, createWebHistory } from 'vue-router'
import { sessionRecord, sessionToken } from '@/api/currentSession'
import { isRecording } from '@/platform/microphone'
import { hasNetwork, onForeground, onOnline } from '@/platform/network'
import { clearAllPageValues, clearPageValues, getPageValues, savePageValue } from '@/platform/pageStorage'
import { leaveApp } from '@/platform/system'
import { onAppEvent } from '../events'
import { toast, hideLoading, showLoading } from '../toasts'
import { findPage, pages, type PageRecord } from './pageTable'
import { debounce, wait } from '../timing'

export const entryPage = '/pages/tabbar/tabbar'
export const signInPage = '/tui_packages/TUI-Login/login'

type Query = Record<string, unknown>
type Hook = 'show' | 'hide' | 'refresh' | 'refused'
export type Navigation = 'open' | 'replace' | 'back' | 'relaunch'

let lastPageId = 0
/** A page of the stack. Pages below the top one stay mounted. */
export class OpenPage {
  readonly id = ++lastPageId
  readonly shown = ref(false)
  readonly title = ref('')
  /** Popups are mounted here, outside the component that opened them. */
  readonly element = shallowRef<HTMLElement>()
  readonly hooks: Record<Hook, Set<() => unknown>> = {
    show: new Set(),
    hide: new Set(),
    refresh: new Set(),
    refused: new Set(),
  }
  /** Called when the user goes back, latest first, until one returns true: then the page stays open. */
  readonly backActions: (() => boolean)[] = []
  /** Called before another tab replaces the forms on the page. Each asks whether to discard unsaved changes. */
  readonly leaveChecks = new Set<() => Promise<boolean>>()
  /** Fields that open other pages and take their answers, see `usePageAnswer`. */
  readonly awaitingFields = new Set<ComponentInternalInstance>()
  answer: unknown
  resolveAnswer?: (answer: unknown) => void

  constructor(
    readonly record: PageRecord,
    readonly component: Component,
    readonly props: Query,
    /** The page's index in the browser history. */
    readonly position: number,
  ) {
    this.title.value = record.title ?? 'Morvanta'
  }

  mounted(element: HTMLElement) {
    this.element.value = element
    if (topPage() === this) this.show()
  }

  run(hook: Hook) {
    return Promise.all([...this.hooks[hook]].map(action => action()))
  }

  show() {
    if (this.shown.value) return
    this.shown.value = true
    void this.run('show')
  }

  hide() {
    if (!this.shown.value) return
    this.shown.value = false
    void this.run('hide')
  }

  handleBack() {
    return this.backActions.toReversed().some(action => action())
  }
}

export const stack = shallowReactive<OpenPage[]>([])
export const topPage = () => stack.at(-1)

/**
 * The latest page change. `running` is true for 300 ms: taps in this time were meant for the page before and are
 * ignored.
 */
export const pageTransition = reactive({ kind: 'relaunch' as Navigation, running: false })

let transitionTimer: ReturnType<typeof setTimeout> | undefined
function startTransition() {
  pageTransition.running = true
  clearTimeout(transitionTimer)
  transitionTimer = setTimeout(() => (pageTransition.running = false), 300)
}

/** When the app is newly opened, the browser history has no state for the current address. */
const isReload = !!history.state

export const router = createRouter({
  history: createWebHistory(),
  routes: [{ path: '/:path(.*)*', component: {} }],
})

const userId = () => sessionRecord.value?.user.userId
/** If the app was closed during the sign-in, there is a token without a session record. */
const hasSession = () => !!sessionToken.value && !!sessionRecord.value

/** Key for page state that only the current user may see. */
export const userKey = (name: string) => `${userId()} ${name}`

/** Props of the current page from the browser history, which outlasts the session: other users get nothing. */
function storedProps() {
  const state = history.state as { props?: Query; userId?: string } | null
  return state?.userId === userId() ? state?.props : undefined
}

/** Returns those props that the page declares, from its address and from the browser history. */
function propsFor(component: Component, query: Query) {
  const values = { ...query, ...storedProps() }
  const declared = Object.keys((component as { props?: object }).props ?? {})
  return Object.fromEntries(declared.filter(name => name in values).map(name => [name, values[name]]))
}

/** Adds props that the current page gets after a reload. */
export function persistProps(props: Query) {
  history.replaceState({ ...history.state, props: { ...storedProps(), ...props }, userId: userId() }, '')
}

const navigationListeners = new Set<(kind: Navigation) => void>()
/** Calls `listener` after each successful page change. */
export const afterNavigation = (listener: (kind: Navigation) => void) => navigationListeners.add(listener)

/** The page change that the app itself has started. Undefined for the browser's back and forward buttons. */
let appNavigation: { kind: Navigation; path?: string; resolveAnswer?: (answer: unknown) => void } | undefined
/** Set while `relaunch` goes back through the browser history: pages on the way are not shown. */
let isRelaunching = false
let endHistoryMove: (() => void) | undefined

const historyIndex = () => (history.state as { position?: number } | null)?.position ?? 0
/**
 * Index of this app's first page in the browser history. Stored with each entry, for reloads. Earlier entries may
 * belong to an earlier start of the app or to another site.
 */
let firstIndex = (history.state as { bottom?: number } | null)?.bottom ?? historyIndex()
if (!isReload) {
  // An earlier start of the app may have left state for a page with this index.
  if (hasSession()) clearPageValues(historyIndex())
  // Another window may have signed out.
  else clearAllPageValues()
}

/** Shown if the app's first page can't be loaded. */
const errorPage = markRaw({
  render: () => h('button', { style: 'flex: 1', onClick: () => location.reload() }, '页面加载失败，点击重试'),
})

/**
 * Whether a reload may help after a page failed to load. Some browsers remember a failed download until a reload. The
 * server only has the files of the app's last two versions (404).
 */
const mayReloadHelp = () =>
  fetch(import.meta.url, { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok, status }) => ok || status === 404,
    () => false,
  )
/**
 * Whether the app can reload without losing typed text or ending a recording or call. The entry page has no text to
 * lose, nor the sign-in page once there is a session.
 */
const canReload = ({ record }: OpenPage) =>
  [entryPage, signInPage].includes(record.path) && hasSession() && !isRecording()

/** After 300 ms, shows the loading indicator over the current page. */
async function loadComponent({ component }: PageRecord) {
  let showsLoading = false
  const loadingTimer = setTimeout(() => {
    showsLoading = !!topPage()
    if (showsLoading) void showLoading()
  }, 300)
  try {
    return markRaw((await component()).default)
  } finally {
    clearTimeout(loadingTimer)
    if (showsLoading) void hideLoading()
  }
}

router.beforeEach(async to => {
  if (isRelaunching) return true
  // False if the user goes back while the app is loading another page.
  const isOwn = !appNavigation?.path || appNavigation.path === (to.redirectedFrom ?? to).path
  const navigation = (to.meta.navigation = isOwn ? appNavigation : undefined)
  if (to.path === '/') return { path: hasSession() ? entryPage : signInPage, replace: true }
  const top = topPage()
  const goesBack = top && historyIndex() < top.position
  if (goesBack && !navigation && top.handleBack()) return false
  // Signed-in users get to the entry page instead of the sign-in page.
  if (to.path === signInPage && hasSession()) return { path: entryPage, replace: true }
  try {
    const page = await findPage(to.path)
    if (!page) {
      toast('该功能暂未开放')
      return top ? false : { path: entryPage, replace: true }
    }
    if (!page.signedOut && !hasSession()) {
      // Stays on the sign-in page: after a sign-out, the browser's forward button still leads to the old pages.
      if (stack.some(({ record }) => record.path === signInPage)) return false
      return { path: signInPage, replace: true }
    }
    to.meta.component = await loadComponent(page)
  } catch (error) {
    console.error(to.path, error)
    if (top) {
      // If the file is still missing after a reload, the user gets a message instead of another reload.
      const hasReloaded = getPageValues(top.position).reloadedFor === to.path
      const willReload = !hasReloaded && canReload(top) && (await mayReloadHelp())
      savePageValue(top.position, 'reloadedFor', willReload ? to.path : undefined)
      if (willReload) location.reload()
      else toast('页面加载失败，请检查网络或刷新后重试')
      return false
    }
    to.meta.component = errorPage
  }
  return true
})

router.afterEach((to, _from, failure) => {
  if (failure || isRelaunching) return endHistoryMove?.()
  const newIndex = historyIndex()
  const navigation = to.meta.navigation as typeof appNavigation
  // Browsers keep about 50 history entries and drop the oldest, so there is no way back to those.
  firstIndex = Math.max(firstIndex, newIndex - history.length + 1)
  const previousPage = topPage()
  if (previousPage) startTransition()
  const remainingPages =
    navigation?.kind === 'relaunch' ? [] : stack.filter(page => page.position <= newIndex)
  const isAlreadyOpen = remainingPages.length < stack.length && remainingPages.at(-1)?.position === newIndex
  pageTransition.kind =
    navigation?.kind ?? (!previousPage ? 'relaunch' : newIndex < previousPage.position ? 'back' : 'open')

  if (!isAlreadyOpen) {
    if (remainingPages.at(-1)?.position === newIndex) remainingPages.pop()
    previousPage?.hide()
    const component = to.meta.component as Component
    // If the page lists can't be loaded, the component is the error page.
    const record = pages.get(to.path) ?? { path: to.path, component: async () => ({ default: component }) }
    const page = new OpenPage(record, component, propsFor(component, to.query), newIndex)
    page.resolveAnswer = navigation?.resolveAnswer
    remainingPages.push(page)
  }
  const closedPages = stack.filter(page => !remainingPages.includes(page))
  for (const { position } of closedPages) clearPageValues(position)
  // Before a reload, another page may have had this index and stored its state.
  if (navigation && navigation.kind !== 'back') clearPageValues(newIndex)
  stack.splice(0, stack.length, ...remainingPages)
  for (const page of closedPages) {
    page.hide()
    page.resolveAnswer?.(page.answer)
  }
  if (isAlreadyOpen) {
    // The loading indicator may belong to the page that was closed.
    void hideLoading()
    topPage()!.show()
  }
  endHistoryMove?.()
  for (const listener of navigationListeners) listener(pageTransition.kind)
})

/** Leaves out lists and objects, which don't fit into an address. The browser history stores them for reloads. */
const toAddressQuery = (query: Query) =>
  Object.fromEntries(
    Object.entries(query).flatMap(([name, value]) =>
      ['string', 'number', 'boolean'].includes(typeof value) ? [[name, String(value)]] : [],
    ),
  )

/**
 * Returns whether the page was opened. False if it doesn't exist or can't be loaded, or if another page change was
 * faster.
 */
async function navigate(
  kind: Navigation,
  target: string,
  query: Query = {},
  resolveAnswer?: (answer: unknown) => void,
) {
  const [path, search] = target.split('?')
  const props = { ...Object.fromEntries(new URLSearchParams(search)), ...query }
  while (historyMove) await historyMove
  const failure = await runAppNavigation({ kind, path: router.resolve(path).path, resolveAnswer }, () =>
    router.push({
      path,
      query: toAddressQuery(props),
      // The browser history stores the props with their types, for reloads.
      state: { props: JSON.parse(JSON.stringify(props)), userId: userId(), bottom: firstIndex },
      force: true,
      replace: kind !== 'open',
    }),
  )
  if (failure) return false
  await nextTick()
  return true
}

async function runAppNavigation<T>(navigation: typeof appNavigation, start: () => Promise<T>) {
  appNavigation = navigation
  try {
    return await start()
  } finally {
    if (appNavigation === navigation) appNavigation = undefined
  }
}

/** Set while the browser moves through its history. Other page changes wait for this. */
let historyMove: Promise<void> | undefined
const historyGo = (delta: number) =>
  (historyMove = new Promise<void>(resolve => {
    const end = () => {
      if (endHistoryMove === end) endHistoryMove = historyMove = undefined
      resolve()
    }
    endHistoryMove = end
    // If the browser has dropped the entry, nothing happens, so the wait ends after a second.
    setTimeout(end, 1000)
    router.go(delta)
  }))

/** Opens a page on top. Returns false after an error message, or if another page change was faster. */
export const openPage = (path: string, query?: Query) => navigate('open', path, query)

export const replacePage = (path: string, query?: Query) => navigate('replace', path, query)

/** Goes back to the open page with this path. If there is none, replaces the current page. */
export async function returnTo(path: string, query?: Query) {
  const openedPage = stack.findLast(({ record }) => record.path === path)
  if (!openedPage) return replacePage(path, query)
  await goBack(topPage()!.position - openedPage.position)
  return true
}

/** Closes all pages and opens one. */
export async function relaunch(path: string, query?: Query) {
  hideLoading()
  while (historyMove) await historyMove
  const steps = historyIndex() - firstIndex
  if (steps > 0) {
    isRelaunching = true
    await historyGo(-steps).finally(() => (isRelaunching = false))
  }
  return navigate('relaunch', path, query)
}

/** Goes back without calling `backActions`. Resolves when the page below is shown. */
export async function goBack(count = 1) {
  // `relaunch` closes all pages anyway.
  if (isRelaunching) return
  startTransition()
  while (historyMove) await historyMove
  if (topPage()?.record.isQuit) return leaveApp()
  if (historyIndex() - count < firstIndex) return void (await relaunch(entryPage))
  await runAppNavigation({ kind: 'back' }, () => historyGo(-count))
}

/** Goes back unless a back action keeps the page open. */
export async function closeOrGoBack() {
  if (!topPage()?.handleBack()) await goBack()
}

/**
 * Opens a page that returns an answer, such as a picker or an editor. Resolves when that page is closed; with
 * undefined if the user went back or the page could not be opened.
 */
export const openForAnswer = <T>(path: string, query?: Query) =>
  new Promise<T | undefined>((resolve, reject) => {
    navigate('open', path, query, answer => resolve(answer as T | undefined)).then(
      opened => opened || resolve(undefined),
      reject,
    )
  })

export const pageKey: InjectionKey<OpenPage> = Symbol('page')

/** The page that contains the calling component. */
export const usePage = () => inject(pageKey, undefined)

/**
 * Returns a function that closes the page of the calling component after `pause` ms. Does nothing if the user has
 * already left the page.
 */
export function useLeave() {
  const page = usePage()
  return async (pause = 0) => {
    if (pause) await wait(pause)
    if (page === topPage() && !historyMove) await goBack()
  }
}

/**
 * Stored while a field waits for the answer of another page. `place` is the field's index on its page, `form` its
 * `formKey`. `answer` is only set after a reload.
 */
export interface AwaitedAnswer {
  path: string
  place: number
  form?: string
  answer?: unknown
}

/**
 * Stores the answer for the page below, which takes it when it is mounted. Only needed after a reload, since
 * `openForAnswer` no longer waits then.
 */
function storeAnswer({ position, record }: OpenPage, answer: unknown) {
  const key = userKey('awaited')
  const awaited = getPageValues(position - 1)[key] as AwaitedAnswer | undefined
  if (awaited?.path !== record.path) return false
  savePageValue(position - 1, key, { ...awaited, answer })
  return true
}

/** Returns a function that closes the page and gives an answer to the page that opened it. */
export function useAnswer<T>() {
  const page = usePage()
  const leave = useLeave()
  return async (answer: T) => {
    if (page?.resolveAnswer) page.answer = answer
    else if (page && !storeAnswer(page, answer)) return toast('页面重新加载过，内容无法带回，请返回后重试')
    await leave()
  }
}

const createHook = (hook: Hook) => (action: () => unknown) => {
  const actions = usePage()?.hooks[hook]
  actions?.add(action)
  onScopeDispose(() => actions?.delete(action))
}

/** Runs an action when the page is opened and each time it is on top again. */
export const onShow = createHook('show')
export const onHide = createHook('hide')
export const onPullDownRefresh = createHook('refresh')
/**
 * Runs an action when the server has refused a change: somebody else may have changed the record, so the page is
 * outdated.
 */
export const onRefused = createHook('refused')

/**
 * Calls `refresh` shortly after data that concerns the user was changed elsewhere, if the page is shown. Also when
 * the app is in the foreground or online again, since it may have missed changes.
 */
export function onRemoteChange(refresh: () => unknown) {
  const page = usePage()
  const refreshShown = () => page?.shown.value && refresh()
  onAppEvent('work', debounce(refreshShown, 1000))
  onScopeDispose(onForeground(front => front && hasNetwork() && refreshShown()))
  onScopeDispose(onOnline(refreshShown))
}

/** Calls `action` when the user goes back. If it returns true, the page stays open. */
export function onBack(action: () => boolean) {
  const actions = usePage()?.backActions
  actions?.push(action)
  onScopeDispose(() => actions?.splice(actions.indexOf(action), 1))
}
