import type { DictionaryEntry } from '@/api/records/dictionaries'

/** The types of helpers. That of the company's own edition also stands first, as the recommended one. */
export function storeTabs(entries: DictionaryEntry[], versionStr = '') {
  const tabs = entries.map(({ dictLabel, dictCode }) => ({ label: dictLabel, typeId: dictCode }))
  const own = tabs.find(({ label }) => label === versionStr)
  return own ? [{ ...own, label: '推荐' }, ...tabs] : tabs
}
