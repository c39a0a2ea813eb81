import { defineStore } from 'pinia'
import { effectScope, toRaw, watch } from 'vue'
import type { ChatMessage, MessageElement } from '@/chat/client/types'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { useSignedIn } from '@/stores/signedIn'
import { pinia } from '@/stores/pinia'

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

const key = 'drafts'
const nothing = (): Draft => ({ text: '', refused: [] })

interface Drafts {
  /** By conversation, as all here. */
  drafts: Record<string, Draft>
  /** Texts on their way. */
  sending: Record<string, Entry[]>
}

/** What the phone has kept. Texts that were on their way when the app ended stand in the input again. */
function readDrafts(): Drafts {
  const { drafts = {}, sending = {} } = getForUser<Partial<Drafts>>(key) ?? {}
  for (const [id, entries] of Object.entries(sending))
    drafts[id] = entries.reduce(withRefused, drafts[id] ?? nothing())
  return { drafts, sending: {} }
}

const draftStore = defineStore('drafts', {
  state: readDrafts,
  actions: {
    getDraft(conversationID: string): Draft {
      return this.drafts[conversationID] ?? nothing()
    },
    setDraft(conversationID: string, draft: Draft) {
      if (draft.text || draft.quote) this.drafts[conversationID] = draft
      else delete this.drafts[conversationID]
      this.save()
    },
    /** The text leaves. Told again once its message is made. */
    setSending(conversationID: string, entry: Entry) {
      const others = (this.sending[conversationID] ?? []).filter(other => toRaw(other) !== toRaw(entry))
      this.sending[conversationID] = [...others, entry]
      this.save()
    },
    /** It was accepted, or is back in the input. */
    settle(conversationID: string, entry: Entry) {
      const sending = this.sending[conversationID]
      // After a sign-out nothing is written any more.
      if (!sending) return
      this.sending[conversationID] = sending.filter(other => toRaw(other) !== toRaw(entry))
      if (!this.sending[conversationID].length) delete this.sending[conversationID]
      this.save()
    },
    save() {
      saveForUser(key, { drafts: this.drafts, sending: this.sending })
    },
    /** All that stands in the input becomes the answer. */
    setQuote(conversationID: string, quote?: Quote) {
      this.setDraft(conversationID, { ...this.getDraft(conversationID), quote, refused: [] })
    },
  },
})

let followed = false

/** What is being written in each conversation. It outlives the chat's page and the app, until the user signs out. */
export function useChatDrafts() {
  const store = draftStore(pinia)
  if (!followed) {
    followed = true
    const userCode = () => useSignedIn().user?.userCode
    effectScope(true).run(() => watch(userCode, () => Object.assign(store, readDrafts()), { flush: 'sync' }))
  }
  return store
}
