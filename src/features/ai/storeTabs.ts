import type { DictionaryEntry } from '@/api/records/dictionaries'

/** Returns a tab for each edition of the app. That of the user's company is also the first tab, "推荐". */
export function storeTabs(entries: DictionaryEntry[], versionStr = '') {
  const tabs = entries.map(({ dictLabel, dictCode }) => ({ label: dictLabel, typeId: dictCode }))
  const own = tabs.find(({ label }) => label === versionStr)
  return own ? [{ ...own, label: '推荐' }, ...tabs] : tabs
}
