import { defineStore } from 'pinia'
import type { ChatMessage } from '@/chat/client/types'
import { pinia } from '@/stores/session'

/** A text on its way, with the message made of it. */
export interface Entry {
  text: string
  message?: ChatMessage
}

/** What stands in a chat's input: refused texts first, each on lines of its own, then what was typed since. */
export interface Draft {
  text: string
  refused: Entry[]
}

const joined = (refused: Entry[], typed: string) =>
  [...refused.map(({ text }) => text), ...(typed ? [typed] : [])].join('\n')

/** Refused texts that still stand unchanged, and all that follows them. */
export function partsOf({ text, refused }: Draft) {
  const unchanged: Entry[] = []
  let typed = text
  for (const entry of refused) {
    if (typed !== entry.text && !typed.startsWith(`${entry.text}\n`)) break
    unchanged.push(entry)
    typed = typed.slice(entry.text.length + 1)
  }
  return { unchanged, typed }
}

/** A refused text comes back in front of what was typed meanwhile. */
export function withRefused(draft: Draft, entry: Entry): Draft {
  const { unchanged, typed } = partsOf(draft)
  const refused = [...unchanged, entry]
  return { text: joined(refused, typed), refused }
}

/** The service has the message after all: its text leaves the input. */
export function withoutAccepted(draft: Draft, ID: string): Draft {
  const { unchanged, typed } = partsOf(draft)
  const refused = unchanged.filter(({ message }) => message?.ID !== ID)
  return refused.length === unchanged.length ? draft : { text: joined(refused, typed), refused }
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
  },
})

/** What is being written in each conversation. It outlives the chat's page: a text may be refused later. */
export const useDrafts = () => draftStore(pinia)
