import { parsePeriod } from './period'
import { searchedKinds, type SearchedKind } from './sources'
import { compoundWords } from './keywords'

/** What people call the records of a kind. */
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

/** Whether it says which records it is about. "是谁在做？" goes on with those of the question before. */
export const namesRecords = (question: string, now: number) =>
  !!parsePeriod(question, now).period || Object.values(names).some(name => name.test(question))

/** Of these names each means some of its kind: their texts have it. */
const sorts = /[日周月季年]报|请假|出差|外出|加班|补卡|采购/

/** Asks how something is done, not how it goes: "怎么和客户沟通". */
export const howToPattern = /(?:怎[么样]|如何)(?!样|了|[？?。！\s]*$)|为什么|什么是/

/** "有逾期的吗？" asks for records of any kind. "是谁在做？" goes on with those of the question before. */
export const asksForAnyKind = (question: string) =>
  /哪些|(?<!没)有/.test(question) && !/谁/.test(question) && !howToPattern.test(question)

/** What somebody still has to do. */
const open = /未开始|进行中|执行中|已逾期|未达标|待处理|待审核|审核中|已提交|已发布|回款/
/** What somebody still has to decide on. */
const undecided = /待处理|待审核|审核中|已提交/
const done = /已完成|复核|已结束|[已额]达标/
/** How records stand, in the words of people and of the app. The first that fits counts. */
const states: [said: RegExp, called: RegExp][] = [
  [/[待未没要]复核/, /待复核/],
  [/[未没]开始/, /未开始/],
  [/进行中|在(?:进行|做|办)/, /进行中|执行中|录音中|已发布/],
  [/逾期|过期|超[期时]/, /逾期/],
  [/[未没]达标/, /未达标/],
  [/[待未没][回付]款|欠款/, /回款/],
  [/[未没]通过|驳回|拒绝|退回|审核失败/, /驳回|审核失败/],
  [/(?:[待等未]着?|没(?!有)|(?<!有)没有|需?要|在)(?:审[批核]?|批)|审[批核]中(?!心)/, undecided],
  [/(?:[待等未]着?|没(?!有)|(?<!有)没有|需?要)(?:处理|完成|做完?|[办干]完|结束)|处理中(?!心)/, open],
  [/取消|撤回|作废|已废弃/, /取消|撤回|废弃/],
  [/通过|批准|审核成功/, /通过|审核成功|已发布|回款/],
  [/已复核|复核过/, /已复核/],
  [/已?(?:完成|做完|办完|结束|达标)/, done],
]
/** What stands before or behind a state that is asked for: "几点结束", "完成了吗", "完成情况". */
const asksWhen = /(?:什么时候|何时|几[点号天]|哪天|多久)[能会才要]?$/
const isUnknown = /^(?:了?(?:[吗没率]|多少)|得|情况|进度|时间)/

/** What people are to records, as it is said behind their names and as the facts of the records call it. */
const roles: [said: RegExp, called: RegExp][] = [
  [/主持|组织|召集/, /主持人/],
  [/发起|提交|申请|布置/, /发起人/],
  [/负责|跟进/, /负责人|跟进人|业务员|报价人/],
  [/参加|参与/, /主持人|负责人|参会人|拜访人|同行人|参与人/],
  [/(?:审批|审核|处理|批)过/, /审批人/],
]
/** Whoever has to do something. */
export const awaitedRole = /待处理人/

interface Colleague {
  id: string
  nickName: string
  postName: string
}

const titles = ['总', '工', '经理', '主管', '主任']

/** What stands behind somebody's short name. "远航物流" and "任何工单" name nobody. */
const isAfterName = new RegExp(
  `^\\s*(?:[的和在有没是要还签发写提交说做开批？?，]|最近|${[...roles, ...states].map(([said]) => said.source).join('|')}|$)`,
)

/** The colleagues whom a text names by the longest of their names: "黄雅婷", "雅婷", "黄经理". */
function colleaguesIn(text: string, colleagues: Colleague[]) {
  const isNamed = (short: string) => {
    const at = text.indexOf(short)
    return at >= 0 && isAfterName.test(text.slice(at + short.length))
  }
  const called = colleagues
    .flatMap(person => {
      const { nickName } = person
      const given = /^\p{Script=Han}{3}$/u.test(nickName) ? [nickName.slice(1)] : []
      const short = [...given, ...titles.map(title => nickName[0] + title)].filter(isNamed)
      return [...(text.includes(nickName) ? [nickName] : []), ...short].map(said => ({ said, person }))
    })
    .sort((one, other) => other.said.length - one.said.length)
  if (!called.length) return
  const [{ said }] = called
  const people = called.filter(each => each.said === said).map(({ person }) => person)
  const holders = people.filter(({ postName }) => postName.includes(said.slice(1)))
  return { said, at: text.indexOf(said), people: holders.length ? holders : people }
}

/** "待我处理的审批" and "我签的合同" are the asker's, "帮我找合同" and "我要看合同" ask for those of all. */
const asker = /(?<![帮给替诉])我(?![们司该能可忘记不]|没?[想看找查收]|需?要(?![做办干审批]|处理|完成|参加))/
function askerIn(text: string, id: string) {
  const at = text.search(asker)
  // "我怎么请假？" is asked of no record. What has no people in it, such as files, is all theirs.
  return at < 0 || howToPattern.test(text) ? undefined : { said: '我', at, people: [{ id, nickName: '' }] }
}

/** The records that a question asks for, as "黄雅婷主持的会议" and "逾期的工单" do. */
export interface ParsedQuestion {
  /** By which name. */
  kinds: Map<SearchedKind, string>
  /** What the app calls the state that they have. */
  state?: RegExp
  /** One of these has to do with them. */
  people?: Pick<Colleague, 'id' | 'nickName'>[]
  role?: RegExp
  /** "明天到期的工单" are due then, "明天的工单" are also those that are underway. */
  isDue?: boolean
  /** What else it says. */
  rest: string
}

/** Questions for records are short. Longer ones bring a text to work on. */
const longestQuestion = 200

/** Some verbs enclose what is asked about them: "请了几天假", "开了什么会". */
const enclosed = ['请假', '加班', '出差', '开会', '补卡'].map(
  ([verb, thing]) => `(?<=${verb})[了过的几多少哪天次个场什么一两三\\d]{1,4}(?=${thing})`,
)
const enclosing = new RegExp(enclosed.join('|'), 'g')

/** Reads what `periodIn` has left of a question. */
export function parseQuestion(
  question: string,
  userId: string,
  colleagues: () => Colleague[],
): ParsedQuestion {
  if (question.length > longestQuestion) return { kinds: new Map(), rest: question }
  let rest = question.replace(compoundWords, ' ').replace(enclosing, '')
  const who = colleaguesIn(rest, colleagues()) ?? askerIn(rest, userId)
  let role: RegExp | undefined
  if (who) {
    const behind = rest.slice(who.at + who.said.length)
    const row = roles.find(([said]) => new RegExp(`^\\s*[要还所]?(?:${said.source})`).test(behind))
    role = row?.[1]
    rest = rest.slice(0, who.at) + (row ? behind.replace(row[0], ' ') : behind)
  }

  let state = states.find(([said]) => said.test(rest))
  if (state) {
    const { 0: said, index } = state[0].exec(rest)!
    const [before, behind] = [rest.slice(0, index), rest.slice(index + said.length)]
    // "有工单完成了吗？" asks for those that are.
    if (asksWhen.test(before) || (!before.includes('有') && isUnknown.test(behind))) state = undefined
    rest = `${before} ${behind}`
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
    people: who?.people,
    // "黄雅婷没处理的审批" wait for her.
    role: role ?? (who && state && [open, undecided].includes(state[1]) ? awaitedRole : undefined),
    isDue: /到期|截止/.test(question),
    rest: [rest, ...(question.match(compoundWords) ?? [])].join(' '),
  }
}

/** What a record says of itself, by name. People are given by their `userId`. */
export type Facts = Record<string, string | string[]>

/** Whether a record is of the sort, in the state and of the people that are asked for. Without facts its text says so. */
export function matchesQuestion(
  { kinds, state, people, role }: ParsedQuestion,
  kind: SearchedKind,
  { title, content }: { title: string; content: string },
  facts: Facts = {},
) {
  const text = `${title} ${content}`
  const name = kinds.get(kind) ?? ''
  const [sort = ''] = sorts.exec(name) ?? []
  if (!text.includes(sort)) return false
  if (state && !state.test(String(facts.状态 ?? text))) return false
  // Of several people some may have done their part.
  if (state === done && facts.待处理人?.length) return false
  if (!people) return true
  if (role === awaitedRole && !facts.待处理人) return false
  const all = Object.entries(facts).filter((fact): fact is [string, string[]] => Array.isArray(fact[1]))
  if (!all.length) return people.some(({ nickName }) => text.includes(nickName))
  // "我的审批" are also those that wait for me. "我的请假" is what I have asked for.
  const others = name === '审批' ? /审批人/ : /审批人|待处理人/
  // Where it is nobody's turn, as in a project that goes on, it is up to all who work on it.
  const called = role === awaitedRole && !facts.待处理人.length ? /(?<!发起|审批)人/ : role
  const inRole = all.filter(([fact]) => (called ? called.test(fact) : !others.test(fact)))
  const ids = (inRole.length ? inRole : all).flatMap(([, ids]) => ids)
  return people.some(({ id }) => ids.includes(id))
}
