import { h, isVNode, type FunctionalComponent, type VNodeChild } from 'vue'
import type { ChatMessage } from '@/chat/client/types'
import './notice.css'

/** A text, or several side by side. Missing values are left out. */
export type CardLine = VNodeChild

/** Content of a card, from top to bottom. */
export interface CardContent {
  headline?: CardLine
  /** URL. */
  picture?: string
  /** Shown below each other. Empty or missing lines take no space. */
  lines?: CardLine[]
  /** Buttons for the receiver, for example to accept or decline. */
  buttons?: { name: string; run: () => unknown }[]
  footer?: CardLine
  /** Called for taps on the card, except for its buttons. */
  tap?: () => unknown
  /** Called for taps on the footer only. */
  tapFooter?: () => unknown
}

/** `message` is missing outside conversations, for example in forwarded histories. */
export interface CardProps<Info> {
  info: Info
  isMine?: boolean
  message?: ChatMessage<'TIMCustomElem'>
}

/** Most lines become a single text, which is drawn much faster than several elements. */
function renderLine(line: CardLine) {
  const pieces = ([line] as unknown[])
    .flat(20)
    .filter(piece => piece !== undefined && piece !== null && typeof piece !== 'boolean')
    .map(piece => (isVNode(piece) ? piece : String(piece)))
  return pieces.some(isVNode) ? pieces : pieces.join('')
}

const busyElements = new WeakSet<EventTarget>()
/** Ignores taps while an earlier one is being handled, and taps that end a text selection. */
const onTap = (action: () => unknown) => async (event: Event) => {
  event.stopPropagation()
  const element = event.currentTarget as HTMLElement
  const selection = getSelection()
  if (busyElements.has(element) || (!selection?.isCollapsed && selection?.containsNode(element, true))) return
  busyElements.add(element)
  try {
    await action()
  } finally {
    busyElements.delete(element)
  }
}

/** Fast scrolling draws hundreds of cards, so they are made of plain elements. */
function renderCard({ headline, picture, lines = [], buttons = [], footer, tap, tapFooter }: CardContent) {
  const parts = [
    headline && h('p', { class: 'notice-headline' }, renderLine(headline)),
    picture && h('img', { class: 'notice-picture', src: picture, alt: '' }),
    ...lines.map(line => line && h('div', renderLine(line))),
    buttons.length > 0 &&
      h(
        'div',
        { class: 'notice-answers' },
        buttons.map(({ name, run }) => h('button', { onClick: onTap(run) }, name)),
      ),
    footer && tapFooter
      ? h('button', { class: 'notice-footer', onClick: onTap(tapFooter) }, renderLine(footer))
      : footer && h('p', { class: 'notice-footer' }, renderLine(footer)),
  ]
  const act = tap && onTap(tap)
  const onKeydown = (event: KeyboardEvent) =>
    event.key === 'Enter' && event.target === event.currentTarget && act?.(event)
  const action = act && { role: 'button', tabindex: 0, onClick: act, onKeydown }
  return h('section', { class: 'notice-card', ...action }, parts.filter(Boolean))
}

/** Creates a card component. `read` converts the notice's record to the card's content. */
export const noticeCard =
  <Info>(read: (info: Info, card: CardProps<Info>) => CardContent): FunctionalComponent<CardProps<Info>> =>
  card =>
    renderCard(read(card.info, card))

const styledText = (tone: string) => (text: CardLine) => h('b', { class: tone }, renderLine(text))
export const accent = styledText('accent')
export const danger = styledText('danger')
export const success = styledText('success')
export const price = styledText('accent large')

/** Part of a line that can be tapped. */
export const link = (text: CardLine, tap: () => unknown) =>
  h('button', { class: 'link', onClick: onTap(tap) }, renderLine(text))
