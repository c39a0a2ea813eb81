import type { AttachmentItem } from '@/api/records/common'
import { attachmentsOf } from '@/components/files/attachments'
import type { AnyArticle } from '../article/articles'

export const blankArticle = () => ({
  title: '',
  tab: '0',
  /** One file, like the cover. */
  video: [] as AttachmentItem[],
  videoLink: '',
  content: '',
  ctype: '1',
  accessory: [] as AttachmentItem[],
  surfacePlot: [] as AttachmentItem[],
  typeId: '',
  scope: 1,
  /** People; of a class for some companies, these. */
  authorizedUser: [] as string[],
  deptCode: [] as string[],
  mustRead: [] as string[],
  mustComment: [] as string[],
})
export type ArticleForm = ReturnType<typeof blankArticle>

/** The file behind a stored path, which says nothing of its name, as file fields hold it. */
function fileAt(name: string, url?: string): AttachmentItem[] {
  if (!url) return []
  const [ending = '', type = ''] = /\.(\w+)$/.exec(url) ?? []
  return [{ uid: 0, status: 'success', url, name: name + ending, type }]
}

const listed = (text?: string) => (text ? text.split(',') : [])

/** A stored article, to be changed. For whom a class is, its author chooses anew. */
export const formOf = (article: AnyArticle): ArticleForm => ({
  title: article.title,
  // The university's records may have an empty character there.
  tab: article.tab.replace('\0', '0'),
  video: fileAt('视频', article.video),
  videoLink: article.videoLink,
  content: article.content,
  ctype: article.ctype,
  accessory: attachmentsOf(article.accessory),
  surfacePlot: fileAt('封面', article.surfacePlot),
  typeId: article.typeId,
  scope: article.scope,
  authorizedUser: article.authorizedUser ?? [],
  deptCode: listed(article.deptCode),
  mustRead: listed(article.mustRead),
  mustComment: listed(article.mustComment),
})

/** What the server gets. `status` 0 keeps a draft, which is its author's alone, 2 publishes. */
export const bodyOf = (form: ArticleForm, status: 0 | 2) => ({
  ...form,
  status,
  scope: status ? form.scope : 3,
  video: form.video[0]?.url ?? '',
  surfacePlot: form.surfacePlot[0]?.url ?? '',
  accessory: JSON.stringify(form.accessory),
})
export type ArticleBody = ReturnType<typeof bodyOf>
