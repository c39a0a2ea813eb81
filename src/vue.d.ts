import type * as vant from 'vant'

type VantTags = {
  [
    Name in keyof typeof vant as (typeof vant)[Name] extends { install: unknown } ? `Van${Name}` : never
  ]: (typeof vant)[Name]
}

declare module 'vue' {
  /** Vant's components are imported by the build. This gives templates their types. */
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface GlobalComponents extends VantTags {}

  /** Attributes that may be set on any component: they are passed on to its root element. */
  interface ComponentCustomProps {
    id?: unknown
    role?: unknown
    tabindex?: unknown
    inert?: unknown
    form?: unknown
    novalidate?: unknown
    onClick?: unknown
    onFocusin?: unknown
    onKeydown?: unknown
    onKeypress?: unknown
    [data: `data-${string}`]: unknown
  }
  interface HTMLAttributes {
    [data: `data-${string}`]: unknown
  }
}
