import type { Component } from 'vue'

/** How the title bar and the window of a page look and behave. */
export interface PageWindow {
  navigationBarBackgroundColor?: string
  navigationBarTextStyle?: 'black' | 'white'
  enablePullDownRefresh?: boolean
  /** Pixels from the bottom at which the page is told that its end is near. */
  onReachBottomDistance?: number
  /** The page shrinks to the space above the keyboard instead of being pushed up. */
  softinputMode?: 'adjustResize'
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

const lists = import.meta.glob<PageRecord[]>(['../features/*/pages.ts', '../components/*/pages.ts'], {
  eager: true,
  import: 'pages',
})

export const pages = new Map(Object.values(lists).flatMap(list => list.map(page => [page.path, page])))

if (import.meta.env.DEV) {
  pages.set('/dev/components', {
    path: '/dev/components',
    title: '组件',
    component: () => import('@/dev/ComponentsPage.vue'),
  })
}
