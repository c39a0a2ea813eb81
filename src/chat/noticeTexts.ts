import { shallowRef } from 'vue'
import { localGet, localSave } from '@/platform/storage'

const key = 'noticeTexts'
const texts = shallowRef<Partial<Record<string, string>>>(localGet(key) ?? {})

/** What the list of conversations says of business notices, by their kinds. Chat features know it, and load later. */
export function learnNoticeTexts(known: Partial<Record<string, string>>) {
  if (JSON.stringify(known) === JSON.stringify(texts.value)) return
  texts.value = known
  localSave(key, known)
}

/** Kinds come from other phones: a name that every object knows must find nothing. */
export const noticeText = (kind: string) => (Object.hasOwn(texts.value, kind) ? texts.value[kind] : undefined)
