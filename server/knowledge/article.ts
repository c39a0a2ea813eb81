import { createHash } from 'node:crypto'
import type { Audit } from '../audit'
import type { Stored } from '../storage/records'
import type { ArticleKind } from './articleKinds'

/** Lists of people and the like are texts, joined by ",": pages of a list leave them out. */
export interface Article {
  kind: ArticleKind
  /** Of a space's article. */
  spaceId: string
  title: string
  content: string
  /** Its first words, for lists. */
  beginning: string
  /** "1" a text, else a sheet, which phones don't show. */
  ctype: string
  tab: string
  isVideo: boolean
  video: string
  videoLink: string
  surfacePlot: string
  accessory: string
  typeId: string
  typeName: string
  /** Of an article 1 the company, 2 `readers`, 3 the author, 4 `departments`. Of a class 1 all, 2 and 3 `readers`. */
  scope: number
  /** 0 draft, 1 waits for the audit, 2 on the shelf, 3 off it, 5 rejected. */
  status: 0 | 1 | 2 | 3 | 5
  /** People, or companies. */
  readers: string
  departments: string
  /** Whose people find it on the shelf: companies, departments. Nobody belongs to two of them. */
  places: string
  mustRead: string
  mustComment: string
  audit: Audit
  /** When it came to the shelf first. Until then, its last save. */
  time: number
  hasBeenPublished: boolean
  /** Who goes on with it since its author has left. */
  keeper?: string
}

/** Who may change it. */
export const keeperOf = ({ createId, keeper = createId }: Stored<Article>) => keeper

export const everybody = 'everybody'
export const splitIds = (text: string) => text.split(',').filter(Boolean)

/** By which entries of `people` an article on the shelf is found. */
export const audienceOf = ({ places, createId, readers }: Stored<Article>) =>
  places ? splitIds(places) : [...new Set([createId, ...splitIds(readers)])]

export const audienceKey = ({ places, readers }: Pick<Article, 'places' | 'readers'>) =>
  createHash('sha256').update(`${places} ${readers}`).digest('base64url')
