import { shallowRef } from 'vue'
import { localGet, localSave } from '@/platform/storage'

/** What a kind of notice is called, also for whoever has sent it: that one is asked for nothing. */
type NoticeTexts = Partial<Record<string, { text?: string; ownText?: string }>>

const key = 'noticeTexts'
const texts = shallowRef<NoticeTexts>(localGet(key) ?? {})

/** What the list of conversations says of business notices, by their kinds. Chat features know it, and load later. */
export function learnNoticeTexts(known: NoticeTexts) {
  if (JSON.stringify(known) === JSON.stringify(texts.value)) return
  texts.value = known
  localSave(key, known)
}

/** Kinds come from other phones: a name that every object knows must find nothing. */
export const noticeText = (kind: string, isMine = false) =>
  Object.hasOwn(texts.value, kind) ? texts.value[kind]?.[isMine ? 'ownText' : 'text'] : undefined
