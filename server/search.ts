import type { SessionUser } from '../src/api/records/session'
import { formatDate, dateFormats, type Moment } from '../src/app/formatting/dates'
import { yieldIfNeeded } from '../src/app/timing'
import { parsePeriod, type Period } from './ai/period'
import {
  parseQuestion,
  asksForAnyKind,
  howToPattern,
  awaitedRole,
  matchesQuestion,
  type ParsedQuestion,
  type Facts,
} from './ai/question'
import type { SearchedKind } from './ai/sources'
import { countKeywords, keywordsOf } from './ai/keywords'
import type { People } from './people'
import { maxSearchedLength, type Filter, type Records, type Stored } from './storage/records'

interface SearchResult {
  title: string
  /** When the record takes place or is due, in ms since the epoch. 0 without a date, as for people. */
  relevantAt: number
  /** When the record begins, if it lasts until `relevantAt`. */
  startsAt?: number
  /** Without markup. */
  content: string
  /** Path of the file, if the record is one. */
  file?: string
  /** Whether the record has the facts that the question asks for. If undefined, its text is searched for them. */
  matchesQuestion?: boolean
}

/** `kind` is the label of the record's kind, such as "工单" or "文件". */
export type SearchResultOfKind = SearchResult & { kind: string }

/** The parts of a question that select records without a matching word: a kind, a state, people, a period. */
interface ListRequest {
  question: ParsedQuestion
  period?: Period
}

/**
 * Returns records that the user may read. Records without any of the words are dropped later, unless `request` asks
 * for them.
 */
type Source = (
  words: string[],
  user: SessionUser,
  request?: ListRequest,
) => SearchResult[] | Promise<SearchResult[]>

/**
 * The search result for a record. By default, the first of its `searchTexts` is the title and the others are the
 * content.
 */
interface ShownTexts extends Partial<Omit<SearchResult, 'relevantAt'>> {
  /** Labelled facts, shown above the content. */
  facts?: Facts
}

export interface SearchConfig<T extends object> {
  records: Records<T>
  /** Filter for the records that the user may read. If there are several, one has to match. */
  readable: (user: SessionUser) => Filter<T> | Filter<T>[]
  /**
   * The field with the relevant day: when the record takes place or is due. It has to be one of the `fields` of
   * `Records`. Default: the day of creation.
   */
  dayField?: keyof T & string
  /**
   * The field with the first day, for records that last until `dayField`: "本周的项目" also finds projects that are
   * underway.
   */
  firstDayField?: keyof T & string
  /** The field with the state, and a function that returns its label. */
  state?: { [F in keyof T & string]: { field: F; nameOf: (state: T[F]) => string } }[keyof T & string]
  show?: (record: Stored<T>, user: SessionUser) => ShownTexts
}

const maxResults = 10

/** Returns up to 50 items: those with the most of these words first. Items with equally many keep their order. */
export function rankByWords<Item>(items: Item[], words: string[], textOf: (item: Item) => string) {
  return items
    .map(item => ({ item, count: countKeywords(textOf(item), words) }))
    .filter(({ count }) => count)
    .sort((one, other) => other.count - one.count)
    .slice(0, 50)
    .map(({ item }) => item)
}

interface RegisteredSource {
  kind: SearchedKind
  find: Source
  /** Whether the records have a day. Then questions for a day find them without a matching word. */
  hasDay: boolean
}

/** Maximum number of records without a matching word that one query returns, for the past or the future. */
const maxListedPerQuery = 50

/** Kinds of records that explain how something is done: "怎么和客户沟通？" */
const howToKinds = ['智库', '文件']

/**
 * Returns longer names in the question that contain `name`, since they mean something else: "会议平板" for "会议". All
 * words before the name are taken together: "启明医疗合同" does not ask for just any "医疗合同".
 */
function longerNames(name: string, question: string, words: string[]) {
  let longest = name
  for (let word; (word = words.find(each => question.includes(each + longest)));) longest = word + longest
  const continuations = words.map(word => name + word).filter(text => question.includes(text))
  return longest === name ? continuations : [longest, ...continuations]
}

export class Search {
  private readonly sources: RegisteredSource[] = []

  constructor(private readonly services: { people: Pick<People, 'users' | 'accounts'>; now: () => number }) {}

  /** Makes records searchable. A kind may have several sources. */
  add<T extends object>(kind: SearchedKind, source: Source | SearchConfig<T>) {
    this.sources.push(
      typeof source === 'function'
        ? { kind, find: source, hasDay: false }
        : { kind, find: this.sourceFor(kind, source), hasDay: !!source.dayField },
    )
  }

  private sourceFor =
    <T extends object>(kind: SearchedKind, config: SearchConfig<T>): Source =>
    async (words, user, request) => {
      const { records, readable, dayField, state, show } = config
      // "赵子轩周五在吗？" names no kind of record. Then leaves and visits on that day help, but only work that is due.
      const includesUnderway =
        ['审批', '拜访'].includes(kind) || (request?.question.kinds.size && !request.question.isDue)
      const firstDayField = includesUnderway ? config.firstDayField : undefined
      const ids = new Set<string>()
      for (const filter of [readable(user)].flat()) {
        if (request)
          for (const id of await this.idsNearToday({ ...config, firstDayField }, filter, request)) ids.add(id)
        for (const id of await records.search(words, filter)) ids.add(id)
      }
      const results: SearchResult[] = []
      for (const id of ids) {
        // Some records have thousands of people, or the transcript of a day's meeting.
        await yieldIfNeeded()
        const record = records.get(id)
        if (!record) continue
        const [title, ...texts] = records.searchTexts!(record).map(text => text.slice(0, maxSearchedLength))
        // Some records, such as folders, have no texts.
        if (title === undefined) continue
        const { facts: otherFacts, content = texts.join('\n'), ...shown } = show?.(record, user) ?? {}
        const facts = { ...(state && { 状态: state.nameOf(record[state.field]) }), ...otherFacts }
        const result = {
          title,
          relevantAt: dateFormats((dayField && (record[dayField] as Moment)) || record.createdAt).timeStamp,
          startsAt: firstDayField && dateFormats(record[firstDayField] as Moment).timeStamp,
          content: [this.factsLine(facts), content].filter(Boolean).join('\n').slice(0, maxSearchedLength),
          ...shown,
        }
        results.push({
          ...result,
          matchesQuestion: request && matchesQuestion(request.question, kind, result, facts),
        })
      }
      return results
    }

  /**
   * Returns the ids of the records nearest to today, past and future: of all readable records, and of those with the
   * state or the people of the question.
   */
  private async idsNearToday<T extends object>(
    config: SearchConfig<T>,
    readableFilter: Filter<T>,
    { question: asked, period }: ListRequest,
  ) {
    const { records, dayField = 'createdAt', firstDayField } = config
    // Some days are stored as numbers, others as texts, with or without a time.
    const isStoredAsText = typeof records.find(readableFilter)?.[dayField as keyof Stored<T>] === 'string'
    const toFieldValue = (time: number) => (isStoredAsText ? formatDate(time, 'YYYY-MM-DD') : time)
    const now = this.services.now()
    const { from = 0, before = Infinity } = period ?? {}
    // Records that are underway in the period may be due after it.
    const end = firstDayField ? Infinity : before
    const ids = new Set<string>()
    for (const filter of [readableFilter, ...this.filtersFor(config, readableFilter, asked)])
      for (const [direction, start, stop] of [
        ['asc', Math.max(from, now), end],
        ['desc', from, Math.min(end, now)],
      ] as const) {
        if (start >= stop) continue
        await yieldIfNeeded()
        const dayRange = {
          from: start ? toFieldValue(start) : undefined,
          before: stop < Infinity ? toFieldValue(stop) : undefined,
        }
        const startRange = firstDayField &&
          before < Infinity && { [firstDayField]: { before: toFieldValue(before) } }
        const where = { ...filter.where, ...startRange, [dayField]: dayRange }
        const nearestFilter = { ...filter, where, order: { [dayField]: direction } } as Filter<T>
        for (const id of records.ids(nearestFilter, { start: 0, size: maxListedPerQuery })) ids.add(id)
      }
    return ids
  }

  /** Returns filters for the state and the people of the question, whose records may be far from today. */
  private filtersFor<T extends object>(
    { records, state }: SearchConfig<T>,
    readableFilter: Filter<T>,
    { people, state: statePattern }: Partial<ParsedQuestion> = {},
  ): Filter<T>[] {
    let stateFilter = readableFilter
    if (statePattern && state) {
      const values = [...records.countBy(state.field as never, readableFilter).keys()]
      const matchingStates = values.filter(value => statePattern.test(state.nameOf(value)))
      stateFilter = { ...readableFilter, where: { ...readableFilter.where, [state.field]: matchingStates } }
    }
    const userIds = people?.map(({ id }) => id) ?? []
    const involvedFilters = [readableFilter.people ?? []].flat()
    // Filters that already name one owner or one of these people are not narrowed further.
    if (
      !userIds.length ||
      readableFilter.ownerId ||
      involvedFilters.some(each => userIds.includes(String(each.person)))
    )
      return stateFilter === readableFilter ? [] : [stateFilter]
    return [
      { ...stateFilter, people: [...involvedFilters, { person: userIds }] },
      { ...stateFilter, ownerId: userIds },
    ]
  }

  private factsLine = (facts: Facts) =>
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
   * Finds records for a question: the best matches first, and among equally good ones those nearest to today. Without
   * `kinds` it searches all of them. Questions for a period, a state or a person, such as "下周有哪些会议" or "我没完成的工单",
   * also find records without a matching word.
   */
  async find(
    question: string,
    user: SessionUser,
    kinds: SearchedKind[] = [],
    {
      otherResults = [],
      isStrict = false,
      isAboutOthers = false,
    }: {
      otherResults?: SearchResultOfKind[]
      /** Leaves out results with up to half the score of the best record. */
      isStrict?: boolean
      /** Whether `isStrict` also compares with `otherResults`. */
      isAboutOthers?: boolean
    } = {},
  ) {
    const now = this.services.now()
    const { period, rest } = parsePeriod(question, now)
    const words = keywordsOf(rest).slice(0, 12)
    const parsed = parseQuestion(rest, user.userId, () =>
      this.services.people.accounts.pluck(['nickName', 'postName'], { companyId: user.companyId }),
    )
    /** Whether the question names a period, a state or people. */
    const isSpecific = !!(period ?? parsed.state ?? parsed.people)
    const asksHowTo = howToPattern.test(question) && !isSpecific
    const sources = this.sources.filter(({ kind }) => !kinds.length || kinds.includes(kind))
    const otherWords = keywordsOf(parsed.rest)
    const asksForState = !!parsed.state && !otherWords.length && asksForAnyKind(question)
    const listedSources = sources.filter(({ kind, hasDay }) => {
      if (asksHowTo) return false
      if (parsed.kinds.size) return parsed.kinds.has(kind)
      // Questions without a kind of record: "明天有什么安排？", "哪些逾期了？", "有哪些事等我处理？"
      return (hasDay && (!!period || asksForState)) || parsed.role === awaitedRole
    })

    const results: SearchResultOfKind[] = [...otherResults]
    for (const source of words.length ? sources : listedSources) {
      await yieldIfNeeded()
      const sourceResults = await source.find(
        words,
        user,
        listedSources.includes(source) ? { question: parsed, period } : undefined,
      )
      results.push(...sourceResults.map(find => ({ ...find, kind: source.kind })))
    }

    const isForKind = parsed.kinds.size > 0 && listedSources.length > 0
    const longerNamesByKind = [...parsed.kinds.values()].map(name =>
      longerNames(name, question.toLowerCase(), words),
    )
    // The names of kinds, people and states have already selected the records, so they don't count as matching words.
    const countedWords =
      isForKind || (listedSources.length && !otherWords.length)
        ? [...otherWords, ...longerNamesByKind.flat()]
        : words

    /**
     * Returns the score of a result. Records that the question asks for get a bonus. Others still count by their
     * words, since the question may have been misunderstood.
     */
    function scoreOf(result: SearchResultOfKind) {
      const { title, content, relevantAt, startsAt = relevantAt } = result
      const text = `${title} ${content}`
      if (otherResults.includes(result)) return 3 * countKeywords(text, words)
      const kind = result.kind as SearchedKind
      const isListed = listedSources.some(source => source.kind === kind)
      const isInPeriod = !period || (relevantAt >= period.from && startsAt < period.before)
      const isAskedFor =
        isListed && isInPeriod && (result.matchesQuestion ?? matchesQuestion(parsed, kind, result))
      // The smaller bonus is worth less than two matching words in a record of another kind.
      const bonus = isAskedFor ? (isSpecific ? 2.5 : 1.2) : 0

      // Words in the title count more, and most if the question contains the whole title.
      const hasWholeTitle = question.includes(title)
      const titlePoints = countKeywords(title, countedWords) * (hasWholeTitle ? 1.5 : 1)
      const points = 2 * countKeywords(text, countedWords) + titlePoints
      // "合同什么时候签" also finds texts that merely mention a contract. These come last.
      if (!points) return bonus || (!isSpecific && countKeywords(text, words) ? 0.1 : 0)
      if (asksHowTo && howToKinds.includes(kind)) return 2 * points
      const hasJoinedName =
        longerNamesByKind.every(names => countKeywords(title, names)) ||
        (hasWholeTitle && [...parsed.kinds.values()].every(name => title.includes(name)))
      const isOtherKind = isForKind && !isListed && !hasJoinedName
      // "启明地址" asks for the customer, who comes before records that mention this customer.
      const isNamedCustomer =
        kind === '客户' && countedWords.some(word => title.toLowerCase().startsWith(word))
      return bonus + (isOtherKind ? points / 3 : points) + (isNamedCustomer ? 0.1 : 0)
    }
    const distance = ({ relevantAt }: SearchResult) => Math.abs(relevantAt - now)
    const scored = results
      .map(find => ({ find, score: scoreOf(find) }))
      .filter(({ score }) => score)
      .sort((one, other) => other.score - one.score || distance(one.find) - distance(other.find))
    const best = scored.find(({ find }) => isAboutOthers || !otherResults.includes(find))
    const minScore = isStrict ? (best?.score ?? 0) / 2 : 0
    return scored
      .filter(({ score }) => score > minScore)
      .slice(0, maxResults)
      .map(({ find }) => find)
  }
}
