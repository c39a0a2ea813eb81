import type { SessionUser } from '../src/api/records/session'
import { formatDate, dateFormats, type Moment } from '../src/app/dates'
import { breathe } from '../src/app/timing'
import { periodIn, type Period } from './ai/period'
import { askedIn, asksForAny, asksHow, awaited, isAsked, type Asked, type Facts } from './ai/question'
import type { SearchedKind } from './ai/sources'
import { countIn, wordsOf } from './ai/words'
import type { People } from './people'
import { longestSearched, type Filter, type Records, type Stored } from './records'

/** Something of the company's records that has to do with a question. */
interface Find {
  title: string
  /** Milliseconds since the epoch; 0 for what has no date, such as people. */
  at: number
  /** When it has begun, if it lasts. */
  since?: number
  /** What there is to read in it, as plain text. */
  content: string
  /** The stored path of a file, if it is one. */
  file?: string
  /** Whether its facts are those that the question asks for. Without it the text says so. */
  isAsked?: boolean
}

/** A find with the kind of record that it is: "工单", "文件" … */
export type KnownFind = Find & { kind: string }

/** Records that a question asks for without a word of their texts. */
interface Listed {
  asked: Asked
  period?: Period
}

/**
 * What a domain offers for the words, of what the user may read. What has none of them is left out here, unless it is
 * among the `listed`.
 */
type Source = (words: string[], user: SessionUser, listed?: Listed) => Find[] | Promise<Find[]>

/** What to read in a record in place of its texts: the first is the title, the others are the content. */
interface Shown extends Partial<Omit<Find, 'at'>> {
  /** What stands above the content. */
  facts?: Facts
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
  /** The field with its first day, where it lasts until `day`: "本周的项目" are underway then. */
  begins?: keyof T & string
  /** The field that says how it stands, and what the app calls that: one of its facts. */
  state?: { [F in keyof T & string]: { field: F; nameOf: (state: T[F]) => string } }[keyof T & string]
  show?: (record: Stored<T>, user: SessionUser) => Shown
}

const mostFinds = 10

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

interface KnownSource {
  kind: SearchedKind
  find: Source
  /** Its records have a day of their own: questions for a day list them without a word. */
  hasDay: boolean
}

/** Records of one kind that a question gets without their words. */
const mostListed = 50

/** Where it stands how something is done: "怎么和客户沟通？" */
const knowledge = ['智库', '文件']

/**
 * What a question joins with the name of a kind may be called so: "会议平板" is no meeting. All that stands before it
 * counts as one: "启明医疗合同" asks for no other "医疗合同".
 */
function joinedWith(name: string, question: string, words: string[]) {
  let before = name
  for (let word; (word = words.find(each => question.includes(each + before)));) before = word + before
  const behind = words.map(word => name + word).filter(text => question.includes(text))
  return before === name ? behind : [before, ...behind]
}

/** Searches the records of all domains by a question. */
export class Search {
  private readonly sources: KnownSource[] = []

  constructor(private readonly services: { people: Pick<People, 'users' | 'accounts'>; now: () => number }) {}

  /** Several domains may bring records of one kind. */
  add<T extends object>(kind: SearchedKind, source: Source | Searched<T>) {
    this.sources.push(
      typeof source === 'function'
        ? { kind, find: source, hasDay: false }
        : { kind, find: this.sourceOf(kind, source), hasDay: !!source.day },
    )
  }

  private sourceOf =
    <T extends object>(kind: SearchedKind, searched: Searched<T>): Source =>
    async (words, user, listed) => {
      const { records, readable, day, state, show } = searched
      // "赵子轩周五在吗？" names no kind: only what is due then helps.
      const begins = listed?.asked.kinds.size && !listed.asked.isDue ? searched.begins : undefined
      const ids = new Set<string>()
      for (const list of [readable(user)].flat()) {
        if (listed) for (const id of await this.listed({ ...searched, begins }, list, listed)) ids.add(id)
        for (const id of await records.search(words, list)) ids.add(id)
      }
      const finds: Find[] = []
      for (const id of ids) {
        // Others get their turn in between: some records hold thousands of people or a day's meeting.
        await breathe()
        const record = records.get(id)
        if (!record) continue
        const [title, ...texts] = records.texts!(record).map(text => text.slice(0, longestSearched))
        // Nothing is to be found of it, as of a folder.
        if (title === undefined) continue
        const { facts: others, content = texts.join('\n'), ...shown } = show?.(record, user) ?? {}
        const facts = { ...(state && { 状态: state.nameOf(record[state.field]) }), ...others }
        const find = {
          title,
          at: dateFormats((day && (record[day] as Moment)) || record.createdAt).timeStamp,
          since: begins && dateFormats(record[begins] as Moment).timeStamp,
          content: [this.lineOf(facts), content].filter(Boolean).join('\n').slice(0, longestSearched),
          ...shown,
        }
        finds.push({ ...find, isAsked: listed && isAsked(listed.asked, kind, find, facts) })
      }
      return finds
    }

  /** Of all in a list, and of those that the question asks for: the nearest to today, past and coming. */
  private async listed<T extends object>(searched: Searched<T>, list: Filter<T>, { asked, period }: Listed) {
    const { records, day = 'createdAt', begins } = searched
    // Some days are kept as numbers, others as texts, with or without a time.
    const isText = typeof records.find(list)?.[day as keyof Stored<T>] === 'string'
    const end = (time: number) => (isText ? formatDate(time, 'YYYY-MM-DD') : time)
    const now = this.services.now()
    const { from = 0, before = Infinity } = period ?? {}
    // What is underway then may be due later.
    const last = begins ? Infinity : before
    const found = new Set<string>()
    for (const filter of [list, ...this.narrowed(searched, list, asked)])
      for (const [way, start, stop] of [
        ['asc', Math.max(from, now), last],
        ['desc', from, Math.min(last, now)],
      ] as const) {
        if (start >= stop) continue
        await breathe()
        const between = {
          from: start ? end(start) : undefined,
          before: stop < Infinity ? end(stop) : undefined,
        }
        const begun = begins && before < Infinity && { [begins]: { before: end(before) } }
        const where = { ...filter.where, ...begun, [day]: between }
        const nearest = { ...filter, where, order: { [day]: way } } as Filter<T>
        for (const id of records.ids(nearest, { start: 0, size: mostListed })) found.add(id)
      }
    return found
  }

  /** The records of a list that have the state and the people: among thousands they may lie far from today. */
  private narrowed<T extends object>(
    { records, state }: Searched<T>,
    list: Filter<T>,
    { people, state: called }: Partial<Asked> = {},
  ): Filter<T>[] {
    let narrow = list
    if (called && state) {
      const values = [...records.countBy(state.field as never, list).keys()]
      const wanted = values.filter(value => called.test(state.nameOf(value)))
      narrow = { ...list, where: { ...list.where, [state.field]: wanted } }
    }
    const person = people?.map(({ id }) => id) ?? []
    const involved = [list.people ?? []].flat()
    // What is a user's own is not looked through for them once more.
    if (!person.length || list.owner || involved.some(each => person.includes(String(each.person))))
      return narrow === list ? [] : [narrow]
    return [
      { ...narrow, people: [...involved, { person }] },
      { ...narrow, owner: person },
    ]
  }

  private lineOf = (facts: Facts) =>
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
   * What has most to do with a question first, then what is nearest to today. Without `kinds` it searches everywhere. A
   * question for a period, a state or a person, such as "下周有哪些会议" or "我没完成的工单", gets these records.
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
      /** Without those that hold no more than half as much of the question as the best. */
      areClose?: boolean
    } = {},
  ) {
    const now = this.services.now()
    const { period, rest } = periodIn(question, now)
    const words = wordsOf(rest).slice(0, 12)
    const asked = askedIn(rest, user.userId, () =>
      this.services.people.accounts.brief(['nickName', 'postName'], { company: user.companyId }),
    )
    /** It says which records of a kind it asks for. */
    const isClear = !!(period ?? asked.state ?? asked.people)
    const isHow = asksHow.test(question) && !isClear
    const sources = this.sources.filter(({ kind }) => !kinds.length || kinds.includes(kind))
    const others = wordsOf(asked.rest)
    const asksForState = !!asked.state && !others.length && asksForAny(question)
    const listed = sources.filter(({ kind, hasDay }) => {
      if (isHow) return false
      if (asked.kinds.size) return asked.kinds.has(kind)
      // "明天有什么安排？", "哪些逾期了？", "有哪些事等我处理？"
      return (hasDay && (!!period || asksForState)) || asked.role === awaited
    })

    const found: KnownFind[] = [...more]
    for (const source of words.length ? sources : listed) {
      // Other requests get their turn in between.
      await breathe()
      const finds = await source.find(words, user, listed.includes(source) ? { asked, period } : undefined)
      found.push(...finds.map(find => ({ ...find, kind: source.kind })))
    }

    const isForKind = asked.kinds.size > 0 && listed.length > 0
    const joined = [...asked.kinds.values()].map(name => joinedWith(name, question.toLowerCase(), words))
    // The names of kinds, people and states have done their part.
    const own = isForKind || (listed.length && !others.length) ? [...others, ...joined.flat()] : words

    /** What the question asks for gains by it. All else keeps what its words count: the guess may be wrong. */
    function scoreOf(find: KnownFind) {
      const { title, content, at, since = at } = find
      const text = `${title} ${content}`
      if (more.includes(find)) return 3 * countIn(text, words)
      const kind = find.kind as SearchedKind
      const isListed = listed.some(source => source.kind === kind)
      const isThen = !period || (at >= period.from && since < period.before)
      const isMeant = isListed && isThen && (find.isAsked ?? isAsked(asked, kind, find))
      // Without a state, a person or a day two words in records of another kind count more.
      const gain = isMeant ? (isClear ? 2.5 : 1.2) : 0

      // Words in a title count more, and most where the question has all of it.
      const isWhole = question.includes(title)
      const inTitle = countIn(title, own) * (isWhole ? 1.5 : 1)
      const points = 2 * countIn(text, own) + inTitle
      // "合同什么时候签" is also asked of what only speaks of a contract: that comes last.
      if (!points) return gain || (!isClear && countIn(text, words) ? 0.1 : 0)
      if (isHow && knowledge.includes(kind)) return 2 * points
      const isCalledSo =
        joined.every(both => countIn(title, both)) ||
        (isWhole && [...asked.kinds.values()].every(name => title.includes(name)))
      const isOther = isForKind && !isListed && !isCalledSo
      // "启明地址" is asked of the customer, before all that was said there.
      const isNamed = kind === '客户' && own.some(word => title.toLowerCase().startsWith(word))
      return gain + (isOther ? points / 3 : points) + (isNamed ? 0.1 : 0)
    }
    const distance = ({ at }: Find) => Math.abs(at - now)
    const scored = found
      .map(find => ({ find, score: scoreOf(find) }))
      .filter(({ score }) => score)
      .sort((one, other) => other.score - one.score || distance(one.find) - distance(other.find))
    const least = areClose ? (scored[0]?.score ?? 0) / 2 : 0
    return scored
      .filter(({ score }) => score > least)
      .slice(0, mostFinds)
      .map(({ find }) => find)
  }
}
