import { h, type FunctionalComponent, type VNodeChild } from 'vue'
import type { ChatMessage } from '@/chat/client/types'
import NoticeCard from './NoticeCard.vue'

/** A text, or several in a row. A missing value leaves its place empty. */
export type Line = VNodeChild

/** What the common card shows, from top to bottom. */
export interface Notice {
  headline?: Line
  /** The address of a picture. */
  picture?: string
  /** Each on a line of its own; one that is false, empty or missing takes no room. */
  lines?: Line[]
  /** What the receiver can answer. */
  buttons?: { name: string; run: () => unknown }[]
  footer?: Line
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

/** The card of a kind that needs nothing but texts, made from its record. */
export const noticeCard =
  <Info>(read: (info: Info, card: CardProps<Info>) => Notice): FunctionalComponent<CardProps<Info>> =>
  card =>
    h(NoticeCard, { notice: read(card.info, card) })

const toned = (tone: string) => (text: Line) => h('b', { class: tone }, [text])
/** Set off from the rest of their line. */
export const accent = toned('accent')
export const danger = toned('danger')
export const success = toned('success')

/** A part of a line with a tap of its own. */
export const link = (text: Line, tap: () => unknown) =>
  h(
    'button',
    {
      class: 'link',
      onClick(event: Event) {
        event.stopPropagation()
        tap()
      },
    },
    [text],
  )

/** Some senders encode their titles. One that can't be decoded ("100%棉") is shown as it stands. */
export function decoded(text = '') {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
