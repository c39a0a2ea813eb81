import type { Component } from 'vue'

interface PageWindow {
  navigationBarBackgroundColor?: string
  navigationBarTextStyle?: 'black' | 'white'
  enablePullDownRefresh?: boolean
}

export interface PageRecord {
  /** Begins with "/". */
  path: string
  title?: string
  window?: PageWindow
  component: () => Promise<{ default: Component }>
  /** Going back from this page calls `leaveApp`. */
  isQuit?: boolean
  /** Can be opened without a session. */
  signedOut?: boolean
}

/** All pages by path. Before `findPage` has loaded the others, only the pages for signing in. */
export const pages = new Map<string, PageRecord>()

export function addPages(list: PageRecord[]) {
  for (const page of list) pages.set(page.path, page)
}

let loadPageLists: () => Promise<unknown> = async () => {}
/** Sets the function that loads the page lists of all features and passes them to `addPages`. */
export const setPageLoader = (fetch: typeof loadPageLists) => (loadPageLists = fetch)

/** Loads the page lists if they are needed to find the path. The sign-in page opens faster without them. */
export async function findPage(path: string) {
  if (!pages.has(path)) await loadPageLists()
  return pages.get(path)
}
