import { createHash } from 'node:crypto'
import type { Audit } from '../audit'
import type { Stored } from '../storage/records'
import type { ArticleKind } from './articleKinds'

/** Several ids are stored as one text, joined by ",": lists shorten long texts, but load whole arrays. */
export interface Article {
  kind: ArticleKind
  /** Only for articles of a space. */
  spaceId: string
  title: string
  content: string
  beginning: string
  /** "1", or "\0" in old university classes: text. Others are spreadsheets, which phones don't show. */
  ctype: string
  tab: string
  isVideo: boolean
  video: string
  videoLink: string
  surfacePlot: string
  accessory: string
  typeId: string
  typeName: string
  /**
   * Readers. For articles 1: the company, 2: `readers`, 3: the author, 4: `departments`. For classes of the
   * university 1: everybody, 2 and 3: `readers`.
   */
  scope: number
  /** 0: draft, 1: waits for the audit, 2: published, 3: withdrawn, 5: rejected. */
  status: 0 | 1 | 2 | 3 | 5
  /** Ids of people or companies. */
  readers: string
  departments: string
  /**
   * Ids of the groups whose people find the article (companies, departments, a space, or `everybody`), and of the
   * author if in none of them. The groups never overlap.
   */
  places: string
  mustRead: string
  mustComment: string
  audit: Audit
  /** When the article was first published. Before that, when it was last saved. */
  time: number
  hasBeenPublished: boolean
  /** The successor, if the author has left. Drafts and private articles aren't passed on. */
  keeper?: string
}

/** The author or the successor, who may change the article. */
export const keeperOf = ({ createId, keeper = createId }: Stored<Article>) => keeper

export const everybody = 'everybody'
export const splitIds = (text: string) => text.split(',').filter(Boolean)

/** Returns the ids of the companies, departments, spaces and people that find a published article. */
export const audienceOf = ({ places, createId, readers }: Stored<Article>) =>
  places ? splitIds(places) : [...new Set([createId, ...splitIds(readers)])]

export const audienceKey = ({ places, readers }: Pick<Article, 'places' | 'readers'>) =>
  createHash('sha256').update(`${places} ${readers}`).digest('base64url')
