import type { Component } from 'vue'

/** How the title bar and the window of a page look and behave. */
interface PageWindow {
  navigationBarBackgroundColor?: string
  navigationBarTextStyle?: 'black' | 'white'
  enablePullDownRefresh?: boolean
}

export interface PageRecord {
  /** Route path with the leading "/". */
  path: string
  title?: string
  window?: PageWindow
  component: () => Promise<{ default: Component }>
  /** Going back from this page leaves the app. */
  isQuit?: boolean
  /** Can be opened without a session. */
  signedOut?: boolean
}

/** The pages of the app by their path. Only those of the sign-in stand here from the start: see `findPage`. */
export const pages = new Map<string, PageRecord>()

export function addPages(list: PageRecord[]) {
  for (const page of list) pages.set(page.path, page)
}

let fetchLists: () => Promise<unknown> = async () => {}
/** Says how the lists of all domains are fetched, which then add their pages. */
export const setPageLoader = (fetch: typeof fetchLists) => (fetchLists = fetch)

/** The first screen doesn't wait for the lists, all other pages do. */
export async function findPage(path: string) {
  if (!pages.has(path)) await fetchLists()
  return pages.get(path)
}
