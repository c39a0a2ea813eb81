import { parsePeriod } from './period'
import { searchedKinds, type SearchedKind } from './sources'
import { compoundWords } from './keywords'

/** The names that people use for each kind of record. */
const names: Record<SearchedKind, RegExp> = {
  工单: /工单|任务|待办/,
  会议: /会议(?:纪要|记录)?|开会(?!话(?!题))|(?:[有的个场]|什么)会(?![议不要])/,
  拜访: /拜访|[去见].{0,4}客户/,
  客户: /客户(?!跟进)/,
  联系人: /联系人|联系方式|电话/,
  客户跟进: /跟进/,
  意向产品: /意向产品/,
  报价: /报价/,
  合同: /合同/,
  订单: /订单/,
  产品: /(?<!意向)产品/,
  项目: /项目/,
  目标: /目标/,
  汇报: /汇报|[日周月季年]报/,
  审批: /审批|工作流|(?:请假|出差|外出|加班|补卡|采购)申请|请假|出差|外出|加班|补卡|申请/,
  智库: /智库|文章/,
  文件: /文件|文档/,
  同事: /同事|联系方式|电话/,
  聊天: /聊天/,
  邮件: /邮件/,
  重点: /重点/,
}

/** Whether the question says which records it is about. "是谁在做？" doesn't: it continues the question before. */
export const namesRecords = (question: string, now: number) =>
  !!parsePeriod(question, now).period || Object.values(names).some(name => name.test(question))

/** Names such as "日报" mean only some records of a kind: those whose text contains the name. */
const subkinds = /[日周月季年]报|请假|出差|外出|加班|补卡|采购/

/** Matches questions about how to do something, such as "怎么和客户沟通", but not "怎么样了？". */
export const howToPattern = /(?:怎[么样]|如何)(?!样|了|[？?。！\s]*$)|为什么|什么是/

/** Whether a question without a kind of record, such as "有逾期的吗？", asks for all kinds. "是谁在做？" doesn't. */
export const asksForAnyKind = (question: string) =>
  /哪些|(?<!没)有/.test(question) && !/谁/.test(question) && !howToPattern.test(question)

/** States in which somebody still has to do something. */
const openStates = /未开始|进行中|执行中|已逾期|未达标|待处理|待审核|审核中|已提交|已发布|回款/
/** States in which somebody still has to decide. */
const undecidedStates = /待处理|待审核|审核中|已提交/
const doneStates = /已完成|复核|已结束|[已额]达标/
/** States, as questions and as records name them. The first match counts. */
const states: [inQuestion: RegExp, inRecord: RegExp][] = [
  [/[待未没要]复核/, /待复核/],
  [/[未没]开始/, /未开始/],
  [/进行中|在(?:进行|做|办)/, /进行中|执行中|录音中|已发布/],
  [/逾期|过期|超[期时]/, /逾期/],
  [/[未没]达标/, /未达标/],
  [/[待未没][回付]款|欠款/, /回款/],
  [/[未没]通过|驳回|拒绝|退回|审核失败/, /驳回|审核失败/],
  [/(?:[待等未]着?|没(?!有)|(?<!有)没有|需?要|在)(?:审[批核]?|批)|审[批核]中(?!心)/, undecidedStates],
  [/(?:[待等未]着?|没(?!有)|(?<!有)没有|需?要)(?:处理|完成|做完?|[办干]完|结束)|处理中(?!心)/, openStates],
  [/取消|撤回|作废|已废弃/, /取消|撤回|废弃/],
  [/通过|批准|审核成功/, /通过|审核成功|已发布|回款/],
  [/已复核|复核过/, /已复核/],
  [/已?(?:完成|做完|办完|结束|达标)/, doneStates],
]
/** In "几点结束", "完成了吗" and "完成情况", the state is what the user asks for, not a filter. */
const asksWhen = /(?:什么时候|何时|几[点号天]|哪天|多久)[能会才要]?$/
const asksWhether = /^(?:了?(?:[吗没率]|多少)|得|情况|进度|时间)/

/** Roles of people, as questions name them ("黄雅婷主持的会议"), and as records label them. */
const roles: [inQuestion: RegExp, inRecord: RegExp][] = [
  [/主持|组织|召集/, /主持人/],
  [/发起|提交|申请|布置/, /发起人/],
  [/负责|跟进/, /负责人|跟进人|业务员|报价人/],
  [/参加|参与/, /主持人|负责人|参会人|拜访人|同行人|参与人/],
  [/(?:审批|审核|处理|批)过/, /审批人/],
]
/** Label of the people who have to act next. */
export const awaitedRole = /待处理人/

interface Colleague {
  id: string
  nickName: string
  postName: string
}

const titles = ['总', '工', '经理', '主管', '主任']

/** Texts that may follow a short name such as "远航" or "何工", so that "远航物流" and "任何工单" name nobody. */
const afterNamePattern = new RegExp(
  `^\\s*(?:[的和在有没是要还签发写提交说做开批？?，]|最近|${[...roles, ...states].map(([said]) => said.source).join('|')}|$)`,
)

/** Returns the colleagues whom the text names, such as "黄雅婷", "雅婷" or "黄经理". The longest name counts. */
function colleaguesIn(text: string, colleagues: Colleague[]) {
  const isNamed = (name: string) => {
    const at = text.indexOf(name)
    return at >= 0 && afterNamePattern.test(text.slice(at + name.length))
  }
  const mentions = colleagues
    .flatMap(person => {
      const { nickName } = person
      const firstName = /^\p{Script=Han}{3}$/u.test(nickName) ? [nickName.slice(1)] : []
      const shortNames = [...firstName, ...titles.map(title => nickName[0] + title)].filter(isNamed)
      return [...(text.includes(nickName) ? [nickName] : []), ...shortNames].map(said => ({ said, person }))
    })
    .sort((one, other) => other.said.length - one.said.length)
  if (!mentions.length) return
  const [{ said }] = mentions
  const people = mentions.filter(each => each.said === said).map(({ person }) => person)
  const holders = people.filter(({ postName }) => postName.includes(said.slice(1)))
  return { said, at: text.indexOf(said), people: holders.length ? holders : people }
}

/** Matches "我" in "待我处理的审批" and "我签的合同", but not in "帮我找合同" and "我要看合同", which ask for all records. */
const askerPattern =
  /(?<![帮给替诉])我(?![们司该能可忘记不]|没?[想看找查收]|需?要(?![做办干审批]|处理|完成|参加))/
function askerIn(text: string, id: string) {
  const at = text.search(askerPattern)
  // "我怎么请假？" asks for no records. The empty `nickName` matches records without people, such as files.
  return at < 0 || howToPattern.test(text) ? undefined : { said: '我', at, people: [{ id, nickName: '' }] }
}

/** The records that a question asks for, such as "黄雅婷主持的会议" and "逾期的工单". */
export interface ParsedQuestion {
  /** The kinds of records, each with its name in the question. */
  kinds: Map<SearchedKind, string>
  /** Matches the state's label in the app. */
  state?: RegExp
  /** One of these people has to be involved in the record. */
  people?: Pick<Colleague, 'id' | 'nickName'>[]
  role?: RegExp
  /** "明天到期的工单" are due on that day, "明天的工单" may also be underway. */
  isDue?: boolean
  /** The remaining words of the question. */
  rest: string
}

/** In characters. Longer questions aren't parsed: they usually contain a text to summarize. */
const maxQuestionLength = 200

/** Words inside a verb, which are removed: "请了几天假" becomes "请假", "开了什么会" "开会". */
const betweenVerbAndObject = ['请假', '加班', '出差', '开会', '补卡'].map(
  ([verb, thing]) => `(?<=${verb})[了过的几多少哪天次个场什么一两三\\d]{1,4}(?=${thing})`,
)
const enclosedWords = new RegExp(betweenVerbAndObject.join('|'), 'g')

/** `question` no longer contains its period, such as "明天". */
export function parseQuestion(
  question: string,
  userId: string,
  colleagues: () => Colleague[],
): ParsedQuestion {
  if (question.length > maxQuestionLength) return { kinds: new Map(), rest: question }
  let rest = question.replace(compoundWords, ' ').replace(enclosedWords, '')
  const mentioned = colleaguesIn(rest, colleagues()) ?? askerIn(rest, userId)
  let role: RegExp | undefined
  if (mentioned) {
    const after = rest.slice(mentioned.at + mentioned.said.length)
    const row = roles.find(([said]) => new RegExp(`^\\s*[要还所]?(?:${said.source})`).test(after))
    role = row?.[1]
    rest = rest.slice(0, mentioned.at) + (row ? after.replace(row[0], ' ') : after)
  }

  let state = states.find(([said]) => said.test(rest))
  if (state) {
    const { 0: said, index } = state[0].exec(rest)!
    const [before, after] = [rest.slice(0, index), rest.slice(index + said.length)]
    // "有工单完成了吗？" asks for completed work orders.
    if (asksWhen.test(before) || (!before.includes('有') && asksWhether.test(after))) state = undefined
    rest = `${before} ${after}`
  }

  const kinds: ParsedQuestion['kinds'] = new Map()
  for (const kind of searchedKinds) {
    const [name] = names[kind].exec(rest) ?? []
    if (name) kinds.set(kind, name)
  }
  for (const name of kinds.values()) rest = rest.replace(name, ' ')
  return {
    kinds,
    state: state?.[1],
    people: mentioned?.people,
    // "黄雅婷没处理的审批" are waiting for her.
    role:
      role ??
      (mentioned && state && [openStates, undecidedStates].includes(state[1]) ? awaitedRole : undefined),
    isDue: /到期|截止/.test(question),
    rest: [rest, ...(question.match(compoundWords) ?? [])].join(' '),
  }
}

/** Labelled facts of a record. People are given by their `userId`. */
export type Facts = Record<string, string | string[]>

/**
 * Whether a record matches the state, people and names such as "日报" in the question. Without facts, its text is
 * searched for these.
 */
export function matchesQuestion(
  { kinds, state, people, role }: ParsedQuestion,
  kind: SearchedKind,
  { title, content }: { title: string; content: string },
  facts: Facts = {},
) {
  const text = `${title} ${content}`
  const name = kinds.get(kind) ?? ''
  const [subkind = ''] = subkinds.exec(name) ?? []
  if (!text.includes(subkind)) return false
  if (state && !state.test(String(facts.状态 ?? text))) return false
  // A record isn't done while some of its people still have something to do.
  if (state === doneStates && facts.待处理人?.length) return false
  if (!people) return true
  if (role === awaitedRole && !facts.待处理人) return false
  const peopleFacts = Object.entries(facts).filter((fact): fact is [string, string[]] =>
    Array.isArray(fact[1]),
  )
  if (!peopleFacts.length) return people.some(({ nickName }) => text.includes(nickName))
  // "我的审批" includes approvals that wait for the user, "我的请假" only the user's own requests.
  const others = name === '审批' ? /审批人/ : /审批人|待处理人/
  // If it is nobody's turn, as in a running project, everybody who works on it counts.
  const rolePattern = role === awaitedRole && !facts.待处理人.length ? /(?<!发起|审批)人/ : role
  const inRole = peopleFacts.filter(([fact]) => (rolePattern ? rolePattern.test(fact) : !others.test(fact)))
  const ids = (inRole.length ? inRole : peopleFacts).flatMap(([, ids]) => ids)
  return people.some(({ id }) => ids.includes(id))
}
