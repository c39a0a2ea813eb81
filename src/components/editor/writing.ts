import { goBack, onBack, openForAnswer, useAnswer } from '@/app/pageStack'
import { useRootStore } from '@/stores/root'

interface Options {
  /** Offers templates; the record limits which. */
  templateParams?: object
  /** Keeps empty paragraphs too. */
  whole?: boolean
}

/** Opens the editor with a text. Yields the written HTML, or nothing when the user left without saving. */
export function writeText(html: string | null | undefined, { templateParams, whole }: Options = {}) {
  useRootStore().setEditor(html ?? '')
  return openForAnswer<string>('/common_packages/editor/index', {
    ...(templateParams && { templateShow: '1', templateParams }),
    ...(whole && { isCheckPTag: '0' }),
  })
}

/** The same, with the editor for reports: tables, quotes, code, media, templates. */
export function writeHtml(html: string | null | undefined) {
  useRootStore().setEditor(html ?? '')
  return openForAnswer<string>('/common_packages/newEditor/index')
}

/** For the page that holds an editor: the text it was opened with, and the way back with the written one. */
export function useWriting(isChanged: () => boolean) {
  const save = useAnswer<string>()
  onBack(() => {
    if (!isChanged()) return false
    void leave()
    return true
  })
  return { given: useRootStore().editorContent, save }
}

async function leave() {
  const { ask } = await import('@/app/ask')
  if (await ask('离开后，修改的内容不会保留', { yes: '离开', no: '继续编辑' })) await goBack()
}
