import { html } from 'hono/html'
import type { SessionUser } from '../src/api/records/session'
import { formatDate, dateFormats, type Moment } from '../src/app/dates'
import { textOfHtml } from '../src/app/textOfHtml'
import { breathe } from '../src/app/timing'
import { periodIn, type Period } from './ai/period'
import type { SearchedKind } from './ai/sources'
import type { People } from './people'
import { longestText, type Filter, type Records, type Stored } from './records'

/** Something of the company's records that has to do with a question. */
interface Find {
  title: string
  /** Milliseconds since the epoch; 0 for what has no date, such as people. */
  at: number
  /** What there is to read in it, as plain text. */
  content: string
  /** The stored path of a file, if it is one. */
  file?: string
}

/** A find with the kind of record that it is: "工单", "文件" … */
export type KnownFind = Find & { kind: string }

/**
 * What a domain offers for the words, of what the user may read. What has none of them is left out here. With a period
 * records come also that have only their day in it.
 */
type Source = (words: string[], user: SessionUser, period?: Period) => Find[] | Promise<Find[]>

/** What to read in a record in place of its texts: the first is the title, the others are the content. */
interface Shown extends Partial<Omit<Find, 'at'>> {
  /** What stands above the content, by name: its time, its state. People are given by their `userId`. */
  facts?: Record<string, string | string[]>
}

/** Records that are found by their `texts`. */
export interface Searched<T extends object> {
  records: Records<T>
  /** What the user may read: the records in a list, or in any of several. */
  readable: (user: SessionUser) => Filter<T> | Filter<T>[]
  /**
   * The field with the day that counts: when it takes place, or is due. It is one of the record's `fields`. Without it,
   * the day on which it was entered.
   */
  day?: keyof T & string
  show?: (record: Stored<T>, user: SessionUser) => Shown
}

const mostFinds = 10

/** The beginning of a text that may be long, for a line that leads to the whole. */
export function brief(text: string, most: number) {
  const [beginning] = new RegExp(`^.{0,${most}}`, 'su').exec(text)!
  return beginning === text ? text : `${beginning}…`
}

/** The first of several titles, for a line that says what has become of them. */
export function briefTitles(titles: string[]) {
  const quoted = [...new Set(titles)].map(title => `“${brief(title, 50)}”`)
  return quoted.slice(0, 3).join('、') + (quoted.length > 3 ? '等' : '')
}

/** The beginning of a written text, as HTML again: cards show no more of it. */
export const excerptOf = (content: string) => html`${textOfHtml(content).slice(0, 300)}`.toString()

/** So many characters of a text. A web address at their end stays whole, or it would lead elsewhere. */
export function beginningOf(text: string, most: number) {
  const beginning = text.slice(0, most)
  const isCut = /https?:\/\/[!-~]*$/.test(beginning)
  return isCut ? beginning + /^[!-~]*/.exec(text.slice(most))![0] : beginning
}

/** What questions are made of, whatever they are about. */
const plainWords = new Set(
  `什么 什么时候 几点 时间 开始 结束 我的 我有 所有 全部 上次 一次
  怎么 怎样 如何 为什么 哪些 哪一 哪个 哪里 多少 是否 有没有 可以 需要 应该 关于 有关 相关 一下 一些 这个 那个 这些
  请问 帮我 帮忙 查找 查询 看看 告诉 总结 我们 你们 他们 自己 现在 目前 最近 谁的 就是 还有 以及 或者 时候 the and for with what how`.split(
    /\s+/,
  ),
)
const plainCharacters = new Set(
  '的了是在有我你他她它们这那和与及或到从对把被给让请问吗呢吧啊谁哪几个要能说都也就还不没找查看做用',
)

const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

/** A text in pieces of so many characters at the most, cut behind blanks and marks if there are some. */
export const piecesOf = (text: string, most: number) =>
  text.match(new RegExp(`[^]{1,${most}}$|[^]{0,${most - 1}}[\\s\\p{P}]|[^]{1,${most}}`, 'gu')) ?? []

/**
 * The words that say what a text is about, in small letters. What the dictionary does not know, such as names,
 * comes in single characters: each two neighbours count as a word.
 */
export function wordsOf(text: string) {
  const words = new Set<string>()
  let last = ''
  const count = (segment: string, isWordLike?: boolean) => {
    const isCharacter = /^\p{Script=Han}$/u.test(segment) && !plainCharacters.has(segment)
    if (isCharacter && last) words.add(last + segment)
    last = isCharacter ? segment : ''
    if (!isCharacter && isWordLike && segment.length > 1 && !plainWords.has(segment)) words.add(segment)
  }
  // Of 70,000 characters without a mark the segmenter takes 6 s, of a million minutes.
  for (const piece of piecesOf(text.toLowerCase(), 1000))
    for (const { segment, isWordLike } of segmenter.segment(piece)) count(segment, isWordLike)
  return [...words]
}

const countIn = (text: string, words: string[]) => {
  const small = text.toLowerCase()
  return words.filter(word => small.includes(word)).length
}

/**
 * Those with most of the words first; equals stay in their order. It gives 50 at the most, so that a domain
 * has to describe no more of its records.
 */
export function ranked<Item>(items: Item[], words: string[], textOf: (item: Item) => string) {
  return items
    .map(item => ({ item, count: countIn(textOf(item), words) }))
    .filter(({ count }) => count)
    .sort((one, other) => other.count - one.count)
    .slice(0, 50)
    .map(({ item }) => item)
}

const wordsIn = ({ kind, title, content }: KnownFind) => `${kind} ${title} ${content}`

/** "2025-03-04 09:30 至 2025-03-05 18:00", of texts with or without a time of day. */
export const periodText = (start: string, end: string) =>
  start && end ? `${start.slice(0, 16)} 至 ${end.slice(0, 16)}` : ''

interface KnownSource {
  kind: SearchedKind
  find: Source
  /** Its records have a day of their own: questions for a day list them without a word. */
  hasDay: boolean
}

/** Records of one kind that a question for a period gets. */
const mostInPeriod = 50
const year = 365 * 24 * 3600_000

/** Searches the records of all domains by a question. */
export class Search {
  private readonly sources: KnownSource[] = []

  constructor(private readonly services: { people: Pick<People, 'users'>; now: () => number }) {}

  /** Several domains may bring records of one kind. */
  add<T extends object>(kind: SearchedKind, source: Source | Searched<T>) {
    this.sources.push(
      typeof source === 'function'
        ? { kind, find: source, hasDay: false }
        : { kind, find: this.sourceOf(source), hasDay: !!source.day },
    )
  }

  private sourceOf =
    <T extends object>({ records, readable, day, show }: Searched<T>): Source =>
    async (words, user, period) => {
      const found = new Map<string, Stored<T>>()
      for (const list of [readable(user)].flat()) {
        const dated = period ? this.inPeriod(records, list, day ?? 'createdAt', period) : []
        for (const record of [...dated, ...records.named(await records.search(words, list))])
          found.set(record.id, record)
      }
      const finds: Find[] = []
      for (const record of found.values()) {
        // Others get their turn in between: some texts are a day's meeting.
        await breathe()
        const [title, ...texts] = records.texts!(record).map(text => text.slice(0, longestText))
        // Nothing is to be found of it, as of a folder.
        if (title === undefined) continue
        const { facts = {}, content = texts.join('\n'), ...shown } = show?.(record, user) ?? {}
        finds.push({
          title,
          at: dateFormats((day && (record[day] as Moment)) || record.createdAt).timeStamp,
          content: [this.lineOf(facts), content].filter(Boolean).join('\n').slice(0, longestText),
          ...shown,
        })
      }
      return finds
    }

  /** Those nearest to today, of what has been and of what comes. */
  private inPeriod<T extends object>(
    records: Records<T>,
    list: Filter<T>,
    day: string,
    { from, before }: Period,
  ) {
    // Some days are kept as numbers, others as texts, with or without a time.
    const isText = typeof records.find(list)?.[day as keyof Stored<T>] === 'string'
    const end = (time: number) => (isText ? formatDate(time, 'YYYY-MM-DD') : time)
    const between = (from: number, before: number, way: 'asc' | 'desc') => {
      if (from >= before) return []
      const where = { ...list.where, [day]: { from: end(from), before: end(before) } }
      const filter = { ...list, where, order: { [day]: way } } as Filter<T>
      return records.named(records.ids(filter, { start: 0, size: mostInPeriod }))
    }
    const now = this.services.now()
    return [...between(Math.max(from, now), before, 'asc'), ...between(from, Math.min(before, now), 'desc')]
  }

  private lineOf = (facts: Record<string, string | string[]>) =>
    Object.entries(facts)
      .flatMap(([name, fact]) => {
        const text = typeof fact === 'string' ? fact : this.namesOf(fact)
        return text ? `${name}：${text}` : []
      })
      .join('，')

  private namesOf = (userIds: string[]) =>
    this.services.people
      .users(userIds.slice(0, 20))
      .map(({ nickName }) => nickName)
      .join('、')

  /**
   * Those with most of the words first, then those nearest to today. Without `kinds` it searches everywhere. A question
   * for a period, such as "下周有哪些会议", gets what takes place then.
   */
  async find(
    question: string,
    user: SessionUser,
    kinds: SearchedKind[] = [],
    {
      more = [],
      areClose = false,
    }: {
      more?: KnownFind[]
      /** Without those that hold less than half as much of the question as the best. */
      areClose?: boolean
    } = {},
  ) {
    const now = this.services.now()
    const { period, rest } = periodIn(question, now)
    const words = wordsOf(rest).slice(0, 12)
    if (!words.length && !period) return []
    const sources = this.sources.filter(({ kind }) => !kinds.length || kinds.includes(kind))
    const named = sources.filter(({ kind }) => question.includes(kind))
    const dated = named.length ? named : sources.filter(({ hasDay }) => hasDay)
    const found: KnownFind[] = [...more]
    const search = async (searched: KnownSource[], period?: Period) => {
      for (const source of searched) {
        // Other requests get their turn in between.
        await breathe()
        const finds = await source.find(words, user, dated.includes(source) ? period : undefined)
        found.push(...finds.map(find => ({ ...find, kind: source.kind })))
      }
    }
    const aroundToday = { from: now - year, before: now + year }
    /** "我的会议": it asks for no other words than the name of a kind. */
    const isForKind = !period && words.every(word => named.some(({ kind }) => kind.includes(word)))
    await search(words.length ? sources : dated, isForKind ? aroundToday : period)
    // "逾期的工单有哪些": no record's text says so.
    if (!found.length && !period) await search(named, aroundToday)

    const scoreOf = (find: KnownFind) => {
      const count = countIn(wordsIn(find), words)
      if (!dated.some(({ kind }) => kind === find.kind)) return count
      if (isForKind) return count + 1
      const isThen = period && find.at >= period.from && find.at < period.before
      return isThen ? count + (count ? 2 : 1) : count
    }
    const distance = ({ at }: Find) => Math.abs(at - now)
    const scored = found
      .map(find => ({ find, score: scoreOf(find) }))
      .filter(({ score }) => score)
      .sort((one, other) => other.score - one.score || distance(one.find) - distance(other.find))
    const least = areClose ? (scored[0]?.score ?? 0) / 2 : 0
    return scored
      .filter(({ score }) => score >= least)
      .slice(0, mostFinds)
      .map(({ find }) => find)
  }
}
