import type { AttachmentItem } from '@/api/records/common'
import { attachmentsOf } from '@/components/files/attachments'
import type { AnyArticle } from '../article/articles'

export const blankArticle = () => ({
  title: '',
  tab: '0',
  /** Like `surfacePlot`, limited to one file when saving. */
  video: [] as AttachmentItem[],
  videoLink: '',
  content: '',
  ctype: '1',
  accessory: [] as AttachmentItem[],
  surfacePlot: [] as AttachmentItem[],
  typeId: '',
  scope: 1,
  /** Ids of people or, for university classes with the audience "公司可见", of companies. */
  authorizedUser: [] as string[],
  deptCode: [] as string[],
  mustRead: [] as string[],
  mustComment: [] as string[],
})
export type ArticleForm = ReturnType<typeof blankArticle>

/** Returns the value of a file field for a path. The original name is unknown, so `name` is shown instead. */
function toFileItems(name: string, url?: string): AttachmentItem[] {
  if (!url) return []
  const [ending = '', type = ''] = /\.(\w+)$/.exec(url) ?? []
  return [{ uid: 0, status: 'success', url, name: name + ending, type }]
}

const splitIds = (text?: string) => (text ? text.split(',') : [])

/** Converts a stored article for editing. The readers of a university class have to be chosen again. */
export const toArticleForm = (article: AnyArticle): ArticleForm => ({
  title: article.title,
  // Records of the university may have a null character here.
  tab: article.tab.replace('\0', '0'),
  video: toFileItems('视频', article.video),
  videoLink: article.videoLink,
  content: article.content,
  ctype: article.ctype,
  accessory: attachmentsOf(article.accessory),
  surfacePlot: toFileItems('封面', article.surfacePlot),
  typeId: article.typeId,
  scope: article.scope,
  authorizedUser: article.authorizedUser ?? [],
  deptCode: splitIds(article.deptCode),
  mustRead: splitIds(article.mustRead),
  mustComment: splitIds(article.mustComment),
})

/**
 * Converts the form for the server. `status` 0 saves a draft, which only its author can read, 2 submits the article.
 */
export const toArticleBody = (form: ArticleForm, status: 0 | 2) => ({
  ...form,
  status,
  scope: status ? form.scope : 3,
  video: form.video[0]?.url ?? '',
  surfacePlot: form.surfacePlot[0]?.url ?? '',
  accessory: JSON.stringify(form.accessory),
})
export type ArticleBody = ReturnType<typeof toArticleBody>
