import { defineStore } from 'pinia'
import type { ChatMessage, MessageElement } from '@/chat/client/types'
import { pinia } from '@/stores/session'

/** A message that is answered, and who wrote it. */
export type Quote = MessageElement & { id: string; name: string }

/** Stands in the text as "@" and `text`. */
export interface Mention {
  text: string
  ids: string[]
}

/** A text and what goes with it. */
export interface Written {
  text: string
  quote?: Quote
  mentions?: Mention[]
}

/** A text on its way, with the message made of it. */
export interface Entry extends Written {
  message?: ChatMessage
}

/** What stands in a chat's input: refused texts first, each on lines of its own, then what was typed since. */
export interface Draft extends Written {
  refused: Entry[]
}

const joined = (refused: Entry[], typed: string) =>
  [...refused.map(({ text }) => text), ...(typed ? [typed] : [])].join('\n')

/** Refused texts that still stand unchanged, and all that follows them. */
export function partsOf({ text, refused, quote, mentions }: Draft) {
  const unchanged: Entry[] = []
  let typed = text
  for (const entry of refused) {
    if (typed !== entry.text && !typed.startsWith(`${entry.text}\n`)) break
    unchanged.push(entry)
    typed = typed.slice(entry.text.length + 1)
  }
  const isAnswered = unchanged.some(entry => entry.quote && entry.quote.id === quote?.id)
  const rest: Written = { text: typed, quote: isAnswered ? undefined : quote, mentions }
  return { unchanged, typed: rest }
}

/** A refused text comes back in front of what was typed meanwhile, with its quote and mentions. */
export function withRefused(draft: Draft, entry: Entry): Draft {
  const { unchanged, typed } = partsOf(draft)
  const refused = [...unchanged, entry]
  return {
    text: joined(refused, typed.text),
    refused,
    quote: draft.quote ?? entry.quote,
    mentions: [...(entry.mentions ?? []), ...(draft.mentions ?? [])],
  }
}

/** The service has the message after all: its text leaves the input. */
export function withoutAccepted(draft: Draft, ID: string): Draft {
  const { unchanged, typed } = partsOf(draft)
  const refused = unchanged.filter(({ message }) => message?.ID !== ID)
  return refused.length === unchanged.length
    ? draft
    : { ...draft, text: joined(refused, typed.text), refused, quote: typed.quote }
}

const draftStore = defineStore('drafts', {
  state: () => ({ drafts: {} as Record<string, Draft> }),
  actions: {
    of(conversationID: string): Draft {
      return this.drafts[conversationID] ?? { text: '', refused: [] }
    },
    keep(conversationID: string, draft: Draft) {
      this.drafts[conversationID] = draft
    },
    /** All that stands in the input becomes the answer. */
    setQuote(conversationID: string, quote?: Quote) {
      this.keep(conversationID, { ...this.of(conversationID), quote, refused: [] })
    },
  },
})

/** What is being written in each conversation. It outlives the chat's page: a text may be refused later. */
export const useDrafts = () => draftStore(pinia)
