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
import { clearPageValues, getPageValues, savePageValue } from '@/platform/pageStorage'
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

let count = 0
/** One page of the stack. Pages under the current one stay alive. */
export class OpenPage {
  readonly id = ++count
  readonly shown = ref(false)
  readonly title = ref('')
  /** Popups stand here, outside of whatever opened them. */
  readonly element = shallowRef<HTMLElement>()
  readonly hooks: Record<Hook, Set<() => unknown>> = {
    show: new Set(),
    hide: new Set(),
    refresh: new Set(),
    refused: new Set(),
  }
  /** The latest one is asked first; one that returns true has used up the back action. */
  readonly backActions: (() => boolean)[] = []
  /** Each asks its user whether what they wrote may go. */
  readonly forms = new Set<() => Promise<boolean>>()
  /** Fields that other pages can answer to. */
  readonly awaitingFields = new Set<ComponentInternalInstance>()
  answer: unknown
  settle?: (answer: unknown) => void

  constructor(
    readonly record: PageRecord,
    readonly component: Component,
    readonly props: Query,
    /** Where the page stands in the browser's history. */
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

/** The page change under way. `running` for 300 ms, in which taps do nothing: they were meant for the page before. */
export const pageTransition = reactive({ kind: 'relaunch' as Navigation, running: false })

let arrival: ReturnType<typeof setTimeout> | undefined
function startMove() {
  pageTransition.running = true
  clearTimeout(arrival)
  arrival = setTimeout(() => (pageTransition.running = false), 300)
}

/** A reload finds the state of its page in the history, an address that was opened anew does not. */
const isReload = !!history.state

export const router = createRouter({
  history: createWebHistory(),
  routes: [{ path: '/:path(.*)*', component: {} }],
})

const userId = () => sessionRecord.value?.user.userId
/** Without a record the app was closed in the middle of a sign-in. */
const hasSession = () => !!sessionToken.value && !!sessionRecord.value

/** The name under which a page keeps something for its user alone. */
export const userKey = (name: string) => `${userId()} ${name}`

/** What the page was opened with, from the browser's history. It outlives the session, so another user gets nothing. */
function keptProps() {
  const state = history.state as { props?: Query; userId?: string } | null
  return state?.userId === userId() ? state?.props : undefined
}

/** The props of a page: those it declares, from its address and from what it was opened with. */
function propsFor(component: Component, query: Query) {
  const given = { ...query, ...keptProps() }
  const declared = Object.keys((component as { props?: object }).props ?? {})
  return Object.fromEntries(declared.filter(name => name in given).map(name => [name, given[name]]))
}

/** Adds to what the open page finds after a reload. */
export function persistProps(props: Query) {
  history.replaceState({ ...history.state, props: { ...keptProps(), ...props }, userId: userId() }, '')
}

const navigationListeners = new Set<(kind: Navigation) => void>()
/** Runs after each page change that succeeded. */
export const afterNavigation = (listener: (kind: Navigation) => void) => navigationListeners.add(listener)

/** The page change that the app has asked for; nothing when the user has tapped a button of the browser. */
let asked: { kind: Navigation; settle?: (answer: unknown) => void } | undefined
/** A relaunch goes back through the history: the pages on the way stay hidden. */
let passing = false
let arrived: (() => void) | undefined

const position = () => (history.state as { position?: number } | null)?.position ?? 0
/**
 * Where this run of the app began in the window's history. Each entry carries it, so that a reload finds it again;
 * what lies below may be an earlier run or another site.
 */
let bottom = (history.state as { bottom?: number } | null)?.bottom ?? position()
// Another page stood here before the user went back out of the app.
if (!isReload) clearPageValues(position())

/** Shows when the app's first page can't be loaded. */
const loadFailure = markRaw({
  render: () => h('button', { style: 'flex: 1', onClick: () => location.reload() }, '页面加载失败，点击重试'),
})

/**
 * Whether a new start of the app brings a page that could not be loaded. Some browsers keep code that got lost on the
 * way as lost until then, and where a newer version stands on the server, the files of this one are gone.
 */
const isServerThere = () =>
  fetch(import.meta.url, { method: 'HEAD', cache: 'no-store' }).then(
    ({ ok, status }) => ok || status === 404,
    () => false,
  )
/** Elsewhere typed text would be lost, or a call would end. The sign-in page is done with once there is a session. */
const canStartAnew = ({ record }: OpenPage) =>
  [entryPage, signInPage].includes(record.path) && hasSession() && !isRecording()

/** Loads the code of a page. After 300 ms the loading indicator shows. */
async function load({ component }: PageRecord) {
  let told = false
  const patience = setTimeout(() => {
    told = !!topPage()
    if (told) void showLoading()
  }, 300)
  try {
    return markRaw((await component()).default)
  } finally {
    clearTimeout(patience)
    if (told) void hideLoading()
  }
}

router.beforeEach(async to => {
  if (passing) return true
  if (to.path === '/') return { path: hasSession() ? entryPage : signInPage, replace: true }
  const top = topPage()
  const goesBack = top && position() < top.position
  if (goesBack && !asked && top.handleBack()) return false
  // While a session stands, the address of the sign-in page leads to the tabs.
  if (to.path === signInPage && hasSession()) return { path: entryPage, replace: true }
  try {
    const page = await findPage(to.path)
    if (!page) {
      toast('该功能暂未开放')
      return top ? false : { path: entryPage, replace: true }
    }
    if (!page.signedOut && !hasSession()) {
      // After a sign-out the browser's forward button still knows the way.
      if (stack.some(({ record }) => record.path === signInPage)) return false
      return { path: signInPage, replace: true }
    }
    to.meta.component = await load(page)
  } catch (error) {
    console.error(to.path, error)
    if (top) {
      // Reloads once for each page: a file that is still missing then is gone for good.
      const hasReloaded = getPageValues(top.position).reloadedFor === to.path
      const reloads = !hasReloaded && canStartAnew(top) && (await isServerThere())
      savePageValue(top.position, 'reloadedFor', reloads ? to.path : undefined)
      if (reloads) location.reload()
      else toast('页面加载失败，请检查网络或刷新后重试')
      return false
    }
    to.meta.component = loadFailure
  }
  return true
})

router.afterEach((to, _from, failure) => {
  if (failure || passing) return arrived?.()
  const here = position()
  // Browsers keep some 50 entries and drop the oldest: nothing leads back to those.
  bottom = Math.max(bottom, here - history.length + 1)
  const former = topPage()
  if (former) startMove()
  const kept = asked?.kind === 'relaunch' ? [] : stack.filter(page => page.position <= here)
  const returned = kept.length < stack.length && kept.at(-1)?.position === here
  pageTransition.kind = asked?.kind ?? (!former ? 'relaunch' : here < former.position ? 'back' : 'open')

  if (!returned) {
    if (kept.at(-1)?.position === here) kept.pop()
    former?.hide()
    const component = to.meta.component as Component
    // Without the lists of pages only the failure shows.
    const record = pages.get(to.path) ?? { path: to.path, component: async () => ({ default: component }) }
    const page = new OpenPage(record, component, propsFor(component, to.query), here)
    page.settle = asked?.settle
    kept.push(page)
  }
  const closed = stack.filter(page => !kept.includes(page))
  for (const { position } of closed) clearPageValues(position)
  // Left behind by a page that was closed before a reload.
  if (asked && asked.kind !== 'back') clearPageValues(here)
  stack.splice(0, stack.length, ...kept)
  for (const page of closed) {
    page.hide()
    page.settle?.(page.answer)
  }
  if (returned) {
    // What the page above was waiting for does not cover this one.
    void hideLoading()
    topPage()!.show()
  }
  arrived?.()
  for (const listener of navigationListeners) listener(pageTransition.kind)
})

/** Lists and records don't fit an address; there the simple values are enough to recognise the page. */
const toText = (query: Query) =>
  Object.fromEntries(
    Object.entries(query).flatMap(([name, value]) =>
      ['string', 'number', 'boolean'].includes(typeof value) ? [[name, String(value)]] : [],
    ),
  )

/** Whether the page stands. It does not when it is not built, can't be loaded, or another has overtaken it. */
async function go(kind: Navigation, target: string, query: Query = {}, settle?: (answer: unknown) => void) {
  const [path, text] = target.split('?')
  const props = { ...Object.fromEntries(new URLSearchParams(text)), ...query }
  while (travel) await travel
  const failure = await run({ kind, settle }, () =>
    router.push({
      path,
      query: toText(props),
      // The history keeps the values as they are, so that a reload finds them again.
      state: { props: JSON.parse(JSON.stringify(props)), userId: userId(), bottom },
      force: true,
      replace: kind !== 'open',
    }),
  )
  if (failure) return false
  await nextTick()
  return true
}

async function run<T>(intent: typeof asked, navigate: () => Promise<T>) {
  asked = intent
  try {
    return await navigate()
  } finally {
    if (asked === intent) asked = undefined
  }
}

/** Set while the browser goes through its history. Other page changes wait for it. */
let travel: Promise<void> | undefined
const historyGo = (delta: number) =>
  (travel = new Promise<void>(resolve => {
    const end = () => {
      if (arrived === end) arrived = travel = undefined
      resolve()
    }
    arrived = end
    // Browsers keep some 50 entries. Going to one that is gone does nothing, so the wait ends after a second.
    setTimeout(end, 1000)
    router.go(delta)
  }))

/** Opens a page on top. Yields whether it stands: if not, the user knows why. */
export const openPage = (path: string, query?: Query) => go('open', path, query)

export const replacePage = (path: string, query?: Query) => go('replace', path, query)

/** Goes back to a page of this path. When none is open, one with this query takes the place of the page on top. */
export async function returnTo(path: string, query?: Query) {
  const open = stack.findLast(({ record }) => record.path === path)
  if (!open) return replacePage(path, query)
  await goBack(topPage()!.position - open.position)
  return true
}

/** Closes every page and opens one. */
export async function relaunch(path: string, query?: Query) {
  hideLoading()
  while (travel) await travel
  const steps = position() - bottom
  if (steps > 0) {
    passing = true
    await historyGo(-steps).finally(() => (passing = false))
  }
  return go('relaunch', path, query)
}

/** Goes back without asking the page. Settles when the page below shows. */
export async function goBack(count = 1) {
  // A relaunch is closing all pages.
  if (passing) return
  startMove()
  while (travel) await travel
  if (topPage()?.record.isQuit) return leaveApp()
  if (position() - count < bottom) return void (await relaunch(entryPage))
  await run({ kind: 'back' }, () => historyGo(-count))
}

/** The back action of title arrows and of the phone's back button: an open popup closes first. */
export async function closeOrGoBack() {
  if (!topPage()?.handleBack()) await goBack()
}

/**
 * Opens a page that gives an answer (a picker, an editor). Settles after the page was left:
 * with its answer, or with nothing. A page that could not be opened gives none either.
 */
export const openForAnswer = <T>(path: string, query?: Query) =>
  new Promise<T | undefined>((resolve, reject) => {
    go('open', path, query, answer => resolve(answer as T | undefined)).then(
      opened => opened || resolve(undefined),
      reject,
    )
  })

export const pageKey: InjectionKey<OpenPage> = Symbol('page')

/** The page that the calling component stands on. */
export const usePage = () => inject(pageKey, undefined)

/**
 * Goes back from the page that the calling component stands on, after a pause to read a notice. A page that
 * the user has left meanwhile takes no other with it.
 */
export function useLeave() {
  const page = usePage()
  return async (pause = 0) => {
    if (pause) await wait(pause)
    if (page === topPage() && !travel) await goBack()
  }
}

/** What a field waits for: which page answers, which field of which form it is, and after a reload the answer itself. */
export interface AwaitedAnswer {
  path: string
  place: number
  form?: string
  answer?: unknown
}

/** After a reload nobody waits here; the page below finds the answer when it stands again. */
function handDown({ position, record }: OpenPage, answer: unknown) {
  const entry = userKey('awaited')
  const awaited = getPageValues(position - 1)[entry] as AwaitedAnswer | undefined
  if (awaited?.path !== record.path) return false
  savePageValue(position - 1, entry, { ...awaited, answer })
  return true
}

/** Gives the answer of a page opened with `openForAnswer` and leaves the page. */
export function useAnswer<T>() {
  const page = usePage()
  const leave = useLeave()
  return async (answer: T) => {
    if (page?.settle) page.answer = answer
    else if (page && !handDown(page, answer)) return toast('页面重新加载过，内容无法带回，请返回后重试')
    await leave()
  }
}

const hookOf = (hook: Hook) => (action: () => unknown) => {
  const actions = usePage()?.hooks[hook]
  actions?.add(action)
  onScopeDispose(() => actions?.delete(action))
}

/** Runs when the page opens and each time it comes back to the top. */
export const onShow = hookOf('show')
export const onHide = hookOf('hide')
export const onPullDownRefresh = hookOf('refresh')
/** Runs when the server has refused a change: somebody else may have been faster, and what shows is old. */
export const onRefused = hookOf('refused')

/**
 * Runs while the page shows, a moment after something that concerns the user was changed elsewhere. Also runs when the
 * app comes to the front or is online again: it may have missed changes.
 */
export function onRemoteChange(refresh: () => unknown) {
  const page = usePage()
  const refreshShown = () => page?.shown.value && refresh()
  onAppEvent('work', debounce(refreshShown, 1000))
  onScopeDispose(onForeground(front => front && hasNetwork() && refreshShown()))
  onScopeDispose(onOnline(refreshShown))
}

/** Takes the back action first; the action returns true when it has used it up. */
export function onBack(action: () => boolean) {
  const actions = usePage()?.backActions
  actions?.push(action)
  onScopeDispose(() => actions?.splice(actions.indexOf(action), 1))
}
