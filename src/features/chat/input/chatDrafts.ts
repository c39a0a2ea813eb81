import { defineStore } from 'pinia'
import { effectScope, toRaw, watch } from 'vue'
import type { ChatMessage, MessageElement } from '@/chat/client/types'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { useSignedIn } from '@/stores/signedIn'
import { pinia } from '@/stores/pinia'

/** The message to which the user replies, with the name of its sender. */
export type Quote = MessageElement & { id: string; name: string }

/** A mention in a text: "@" and `text`. */
export interface Mention {
  text: string
  ids: string[]
}

export interface ComposedText {
  text: string
  quote?: Quote
  mentions?: Mention[]
}

/** A text that is being sent or has failed, with its message. */
export interface OutgoingText extends ComposedText {
  message?: ChatMessage
}

/** Content of a chat's input: texts that could not be sent, each on its own lines, then newly typed text. */
export interface Draft extends ComposedText {
  refused: OutgoingText[]
}

const joinTexts = (refused: OutgoingText[], typed: string) =>
  [...refused.map(({ text }) => text), ...(typed ? [typed] : [])].join('\n')

/** Splits a draft into the failed texts that the user has not changed, and the text after them. */
export function splitDraft({ text, refused, quote, mentions }: Draft) {
  const unchanged: OutgoingText[] = []
  let typed = text
  for (const entry of refused) {
    if (typed !== entry.text && !typed.startsWith(`${entry.text}\n`)) break
    unchanged.push(entry)
    typed = typed.slice(entry.text.length + 1)
  }
  const isAnswered = unchanged.some(entry => entry.quote && entry.quote.id === quote?.id)
  const rest: ComposedText = { text: typed, quote: isAnswered ? undefined : quote, mentions }
  return { unchanged, typed: rest }
}

/** Puts a failed text back in front of newly typed text, with its quote and mentions. */
export function withRefused(draft: Draft, entry: OutgoingText): Draft {
  const { unchanged, typed } = splitDraft(draft)
  const refused = [...unchanged, entry]
  return {
    text: joinTexts(refused, typed.text),
    refused,
    quote: draft.quote ?? entry.quote,
    mentions: [...(entry.mentions ?? []), ...(draft.mentions ?? [])],
  }
}

/** Removes a failed text from the draft if its message has arrived after all. */
export function withoutAccepted(draft: Draft, ID: string): Draft {
  const { unchanged, typed } = splitDraft(draft)
  const refused = unchanged.filter(({ message }) => message?.ID !== ID)
  return refused.length === unchanged.length
    ? draft
    : { ...draft, text: joinTexts(refused, typed.text), refused, quote: typed.quote }
}

const storageKey = 'drafts'
const emptyDraft = (): Draft => ({ text: '', refused: [] })

interface Drafts {
  /** By conversation id. */
  drafts: Record<string, Draft>
  /** Texts that are being sent, by conversation id. */
  sending: Record<string, OutgoingText[]>
}

/** Loads the stored drafts. Texts that were being sent when the app ended are put back into the input. */
function loadDrafts(): Drafts {
  const { drafts = {}, sending = {} } = getForUser<Partial<Drafts>>(storageKey) ?? {}
  for (const [id, entries] of Object.entries(sending))
    drafts[id] = entries.reduce(withRefused, drafts[id] ?? emptyDraft())
  return { drafts, sending: {} }
}

const draftStore = defineStore('drafts', {
  state: loadDrafts,
  actions: {
    getDraft(conversationID: string): Draft {
      return this.drafts[conversationID] ?? emptyDraft()
    },
    setDraft(conversationID: string, draft: Draft) {
      if (draft.text || draft.quote) this.drafts[conversationID] = draft
      else delete this.drafts[conversationID]
      this.save()
    },
    /** Stores a text that is being sent. Called again once its message is created. */
    setSending(conversationID: string, entry: OutgoingText) {
      const others = (this.sending[conversationID] ?? []).filter(other => toRaw(other) !== toRaw(entry))
      this.sending[conversationID] = [...others, entry]
      this.save()
    },
    /** Called when the text was accepted, or is back in the input. */
    removeSending(conversationID: string, entry: OutgoingText) {
      const sending = this.sending[conversationID]
      // Missing after a sign-out, which removes the drafts.
      if (!sending) return
      this.sending[conversationID] = sending.filter(other => toRaw(other) !== toRaw(entry))
      if (!this.sending[conversationID].length) delete this.sending[conversationID]
      this.save()
    },
    save() {
      saveForUser(storageKey, { drafts: this.drafts, sending: this.sending })
    },
    /** Sets the message to which the whole text in the input replies, including failed texts. */
    setQuote(conversationID: string, quote?: Quote) {
      this.setDraft(conversationID, { ...this.getDraft(conversationID), quote, refused: [] })
    },
  },
})

let isWatchingUser = false

/** The drafts of all conversations. They are stored until the user signs out. */
export function useChatDrafts() {
  const store = draftStore(pinia)
  if (!isWatchingUser) {
    isWatchingUser = true
    const userCode = () => useSignedIn().user?.userCode
    effectScope(true).run(() => watch(userCode, () => Object.assign(store, loadDrafts()), { flush: 'sync' }))
  }
  return store
}
