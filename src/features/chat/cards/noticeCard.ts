import { h, isVNode, type FunctionalComponent, type VNodeChild } from 'vue'
import type { ChatMessage } from '@/chat/client/types'
import './notice.css'

/** A text, or several in a row. A missing value leaves its place empty. */
export type CardLine = VNodeChild

/** What the common card shows, from top to bottom. */
export interface CardContent {
  headline?: CardLine
  /** The address of a picture. */
  picture?: string
  /** Each on a line of its own; one that is false, empty or missing takes no room. */
  lines?: CardLine[]
  /** What the receiver can answer. */
  buttons?: { name: string; run: () => unknown }[]
  footer?: CardLine
  /** A tap anywhere on the card, */
  tap?: () => unknown
  /** or on its footer alone. */
  tapFooter?: () => unknown
}

/** What every card gets. A history has no `message`. */
export interface CardProps<Info> {
  info: Info
  isMine?: boolean
  message?: ChatMessage<'TIMCustomElem'>
}

/** Most lines become a single text, which is drawn much faster than its pieces. */
function content(line: CardLine) {
  const pieces = ([line] as unknown[])
    .flat(20)
    .filter(piece => piece !== undefined && piece !== null && typeof piece !== 'boolean')
    .map(piece => (isVNode(piece) ? piece : String(piece)))
  return pieces.some(isVNode) ? pieces : pieces.join('')
}

const busy = new WeakSet<EventTarget>()
/** Taps do nothing while the page of the first one opens, nor when they end a selection of text. */
const onTap = (action: () => unknown) => async (event: Event) => {
  event.stopPropagation()
  const place = event.currentTarget as HTMLElement
  const selection = getSelection()
  if (busy.has(place) || (!selection?.isCollapsed && selection?.containsNode(place, true))) return
  busy.add(place)
  try {
    await action()
  } finally {
    busy.delete(place)
  }
}

/** Flings show hundreds of them: each is one component without others below. */
function draw({ headline, picture, lines = [], buttons = [], footer, tap, tapFooter }: CardContent) {
  const parts = [
    headline && h('p', { class: 'notice-headline' }, content(headline)),
    picture && h('img', { class: 'notice-picture', src: picture, alt: '' }),
    ...lines.map(line => line && h('div', content(line))),
    buttons.length > 0 &&
      h(
        'div',
        { class: 'notice-answers' },
        buttons.map(({ name, run }) => h('button', { onClick: onTap(run) }, name)),
      ),
    footer && tapFooter
      ? h('button', { class: 'notice-footer', onClick: onTap(tapFooter) }, content(footer))
      : footer && h('p', { class: 'notice-footer' }, content(footer)),
  ]
  const act = tap && onTap(tap)
  const onKeydown = (event: KeyboardEvent) =>
    event.key === 'Enter' && event.target === event.currentTarget && act?.(event)
  const action = act && { role: 'button', tabindex: 0, onClick: act, onKeydown }
  return h('section', { class: 'notice-card', ...action }, parts.filter(Boolean))
}

/** The card of a kind that needs nothing but texts, made from its record. */
export const noticeCard =
  <Info>(read: (info: Info, card: CardProps<Info>) => CardContent): FunctionalComponent<CardProps<Info>> =>
  card =>
    draw(read(card.info, card))

const toned = (tone: string) => (text: CardLine) => h('b', { class: tone }, content(text))
/** Set off from the rest of their line. */
export const accent = toned('accent')
export const danger = toned('danger')
export const success = toned('success')
/** A sum of money. */
export const price = toned('accent large')

/** A part of a line with a tap of its own. */
export const link = (text: CardLine, tap: () => unknown) =>
  h('button', { class: 'link', onClick: onTap(tap) }, content(text))
