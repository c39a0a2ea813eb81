import type { TargetExecuteRecord, TargetPlanV2 } from '../../src/api/records/targets'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/dates'
import { isAdministrator } from '../../src/app/organization'
import { amountKinds, amountProblem, proportionOf, sumOf } from '../../src/features/targets/amounts'
import { targetSteps } from '../../src/features/targets/notice'
import {
  lockedFields,
  lockedSubFields,
  statusByTime,
  targetActions,
  type TargetAction,
  type TargetField,
} from '../../src/features/targets/rules'
import {
  deriveSubTargetTreeFields,
  rootFields,
  totalsOf,
  type Counted,
} from '../../src/features/targets/treeFields'
import { Refused } from '../answers'
import { remembering } from '../people'
import { newId, Records, type Filter, type PageQuery, type Stored } from '../records'
import { textOfHtml } from '../search'
import { domain, type Services } from '../services'
import { cancelled, outcomeOf, renewedTree, type Target } from './tree'
import type { ChangedTarget, NewTarget, ProgressForm, TargetFields, TargetsQuery } from './requests'

/** What the one who reported it has done since the last time. */
interface Progress extends Omit<ProgressForm, 'doneRatioTargetAmount'> {
  doneRatioTargetAmount: number | ''
  doneAmountProportion: number | ''
  doneRatioTargetAmountProportion: number | ''
  /** Of the target, as they were then. */
  title: string
  targetAmount: number
  amountProportion: number
  rootId: string
  checkUserId: string
  status: 1 | 2 | 3
}

const nothingDone = { done: 0, doneRatio: 0, totalFinishAmount: 0, totalFinishRatioAmount: 0, outcome: 0 }

const toHandOver = 'target progress of leaver'
const toLookAt = 'target to look at'
const toClear = 'progress of removed target'

/** The fields that a form has changed and may change. */
const changesOf = (form: TargetFields, loaded: object, locked: ReadonlySet<TargetField>) =>
  Object.fromEntries(
    Object.entries(form).filter(
      ([name, value]) =>
        !locked.has(name as TargetField) && value !== (loaded as Record<string, unknown>)[name],
    ),
  ) as Partial<TargetFields>

function checkAmounts(target: TargetFields) {
  for (const { key } of amountKinds) {
    const problem = amountProblem(target, key)
    if (problem) throw new Refused(problem)
  }
}

/** Numbers to reach, broken down over people, and the progress that they report. */
export class Targets {
  readonly records
  private readonly progress

  constructor(private readonly services: Services) {
    const { db, access, agenda, search } = services
    this.records = new Records<Target>(db, 'target', {
      fields: ['title', 'rootId', 'parentId', 'headUserId', 'startTime', 'endTime', 'outcome'],
      texts: ({ title, content, targetAmountNote, sprintAmountNote, dareAmountNote }) => [
        title,
        textOfHtml(content),
        ...[targetAmountNote, sprintAmountNote, dareAmountNote].filter(Boolean),
      ],
    })
    this.progress = new Records<Progress>(db, 'target-progress', {
      fields: ['targetPlanId', 'rootId', 'status'],
      orders: [['targetPlanId', {}]],
      people: ({ checkUserId, status }) => [{ person: checkUserId, role: 'checker', state: status }],
    })
    access.add('target', {
      find: id => this.records.get(id),
      read: (target, user) => this.isSeenBy(target, user),
      change: (target, user) => this.actions(target, user).includes('编辑'),
    })
    access.add('target progress', {
      find: id => this.records.get(this.progress.get(id)?.targetPlanId ?? ''),
      read: (target, user) => this.isSeenBy(target, user),
      change: () => false,
    })
    search.add('目标', { records: this.records, readable: user => this.seenBy(user) })
    agenda.on(toHandOver, id => this.findChecker(this.progress.get(id)))
    agenda.on(toClear, targetPlanId => {
      for (const id of this.progress.ids({ where: { targetPlanId } })) this.progress.remove(id)
    })
    agenda.on(toLookAt, subject => {
      const [id, editor] = subject.split(' ')
      const target = this.records.get(id)
      if (target && target.headUserId !== editor)
        this.tell(target.headUserId, target, 1, services.people.user(editor))
    })
  }

  /** What waits for someone who has left is checked by whoever would be asked now. */
  handOver(leaver: string) {
    const waiting = this.progress.ids({ people: { person: leaver, role: 'checker', state: 1 } })
    this.services.agenda.forEach(toHandOver, waiting)
  }

  private get now() {
    return formatDate(this.services.now())
  }

  /** The trees in which someone heads or has made a target, or checks for a head who has left. They see all of it. */
  private treesOf({ userId, companyId: company }: SessionUser) {
    const trees = [
      this.records.countBy('rootId', { company, where: { headUserId: userId } }),
      this.records.countBy('rootId', { company, owner: userId }),
      this.progress.countBy('rootId', { people: { person: userId, role: 'checker' } }),
    ]
    return [...new Set(trees.flatMap(counts => [...counts.keys()]))]
  }

  private seenBy = (user: SessionUser): Filter<Target> => ({
    company: user.companyId,
    where: isAdministrator(user) ? {} : { rootId: this.treesOf(user) },
  })

  private isSeenBy = (target: Stored<Target>, user: SessionUser) =>
    target.companyId === user.companyId &&
    (isAdministrator(user) || this.treesOf(user).includes(target.rootId))

  private statusOf = (target: Target) => target.outcome || statusByTime(target, this.now)

  private actions = (target: Stored<Target>, { userId }: SessionUser) =>
    targetActions(
      { headUserId: target.headUserId, createUserId: target.createId, status: this.statusOf(target) },
      userId,
    )

  private seen(user: SessionUser, id: string) {
    const target = this.records.get(id)
    if (!target || !this.isSeenBy(target, user)) throw new Refused('该目标不存在或您无权查看')
    return target
  }

  private allowed(user: SessionUser, id: string, action: TargetAction) {
    const target = this.seen(user, id)
    if (!this.actions(target, user).includes(action)) throw new Refused(`该目标现在不能${action}`)
    return target
  }

  private partsOf = (id: string) => this.records.list({ where: { parentId: id }, oldestFirst: true })

  /** Describes targets to someone. */
  private show(targets: Stored<Target>[], { userId }: SessionUser): TargetPlanV2[] {
    const userOf = remembering(id => this.services.people.user(id))
    const checks = this.progress.countBy('targetPlanId', {
      people: { person: userId, role: 'checker', state: 1 },
      where: { targetPlanId: targets.map(({ id }) => id) },
    })
    return targets.map(target => {
      const head = userOf(target.headUserId)
      return {
        ...target,
        targetPlanId: target.id,
        status: this.statusOf(target),
        headUserName: head?.nickName ?? '',
        headUserCode: head?.userCode ?? '',
        createUserId: target.createId,
        createBy: userOf(target.createId)?.nickName ?? '',
        checkNum: checks.get(target.id) ?? 0,
      }
    })
  }

  /** All levels, the newest first. A period finds what overlaps it. */
  list(
    user: SessionUser,
    { title, headUserId, createUserId, startTime, endTime, status, ...page }: TargetsQuery,
  ) {
    const { where, ...seen } = this.seenBy(user)
    const found = this.records.page(page, {
      ...seen,
      owner: createUserId,
      where: {
        ...where,
        title: { contains: title },
        headUserId,
        startTime: { to: endTime && `${endTime.slice(0, 10)} 23:59:59` },
        endTime: { from: startTime },
      },
      any: status ? [this.withStatus(status)] : undefined,
    })
    return { ...found, list: this.show(found.list, user) }
  }

  /** The same as `statusOf`, for a list. */
  private withStatus(status: number): NonNullable<Filter<Target>['where']> {
    const { now } = this
    if (status === 1) return { outcome: 0, startTime: { from: now, not: now } }
    if (status === 5) return { outcome: 0, startTime: { to: now }, endTime: { before: now } }
    if (status === 2) return { outcome: 0, startTime: { to: now }, endTime: { from: now } }
    return { outcome: status }
  }

  /** A target with the next level. */
  get(user: SessionUser, id: string): TargetPlanV2 {
    const [target, ...subTargetPlans] = this.show([this.seen(user, id), ...this.partsOf(id)], user)
    return { ...target, subTargetPlans }
  }

  private insert(user: SessionUser, form: TargetFields, above?: Stored<Target>) {
    this.checkForm(user, form, form)
    const id = newId()
    const place = above
      ? deriveSubTargetTreeFields({ ...above, targetPlanId: above.id }, form)
      : rootFields(id)
    const origin = { company: user.companyId, owner: user.userId, at: this.services.now() }
    return this.records.insert({ ...form, ...place, ...nothingDone }, origin, id)
  }

  private checkForm({ companyId }: SessionUser, target: TargetFields, changes: Partial<TargetFields>) {
    checkAmounts(target)
    if (changes.headUserId && !this.services.people.isColleague(changes.headUserId, companyId))
      throw new Refused(`“${target.title}”的负责人已离职，请重新选择`)
  }

  add(user: SessionUser, { subTargetPlans, ...form }: NewTarget) {
    if (!this.services.people.isColleague(user.userId, user.companyId)) throw new Refused('访客不能新增目标')
    const target = this.insert(user, form)
    if (form.createSubtarget) for (const part of subTargetPlans) this.insert(user, part, target)
    return target.id
  }

  /**
   * Two people may have the same tree open: only what a form has changed is changed, and only what was removed there
   * goes.
   */
  change(user: SessionUser, { targetPlanId: id, loaded, subTargetPlans, ...form }: ChangedTarget) {
    const target = this.allowed(user, id, '编辑')
    const parts = this.partsOf(id)
    const state = (each: Stored<Target>) => ({ targetPlanId: each.id, status: this.statusOf(each) })
    const locked = lockedFields({ ...target, ...state(target) }, parts.map(state))
    const changes = [this.changeFields(user, target, changesOf(form, loaded, locked))]

    const kept = form.createSubtarget ? subTargetPlans : []
    const news: string[] = []
    for (const part of kept) {
      const { targetPlanId, ...fields } = part
      const before = loaded.subTargetPlans.find(each => each.targetPlanId === targetPlanId)
      if (!targetPlanId || !before) {
        part.targetPlanId = this.insert(user, fields, target).id
        news.push(part.targetPlanId)
        continue
      }
      const stored = parts.find(each => each.id === targetPlanId)
      const own = changesOf(fields, before, stored ? lockedSubFields(state(stored)) : new Set())
      if (stored) {
        changes.push(this.changeFields(user, stored, own))
        news.push(stored.id)
      } else if (Object.keys(own).length) throw new Refused(`“${part.title}”已被删除，请移除后重试`)
    }
    const isRemoved = (part: Stored<Target>) =>
      form.createSubtarget
        ? loaded.subTargetPlans.some(({ targetPlanId }) => targetPlanId === part.id) &&
          !kept.some(({ targetPlanId }) => targetPlanId === part.id)
        : changes[0].createSubtarget === 0 && this.statusOf(part) === 1
    this.remove(parts.filter(isRemoved))
    // By these it counts above.
    if (changes.some(fields => 'amountUnit' in fields || 'amountProportion' in fields))
      this.renew(target.rootId)

    // There may be hundreds.
    this.services.agenda.forEach(
      toLookAt,
      news.map(part => `${part} ${user.userId}`),
    )
  }

  private changeFields(user: SessionUser, target: Stored<Target>, changes: Partial<TargetFields>) {
    if (!Object.keys(changes).length) return changes
    const changed = { ...target, ...changes }
    this.checkForm(user, changed, changes)
    this.records.change(target, { ...changes, outcome: outcomeOf(changed) })
    // What is reported below waits for the new head.
    if (changes.headUserId) {
      const parts = this.records.ids({ where: { parentId: target.id } })
      const waiting = this.progress.ids({ where: { targetPlanId: parts, status: 1 } })
      this.services.agenda.forEach(toHandOver, waiting)
    }
    return changes
  }

  /** The ids of some targets and of all below them. */
  private withBelow(ids: string[]): string[] {
    const below = ids.length ? this.records.ids({ where: { parentId: ids } }) : []
    return below.length ? [...ids, ...this.withBelow(below)] : ids
  }

  private remove(targets: Stored<Target>[]) {
    const gone = this.records.named(this.withBelow(targets.map(({ id }) => id)))
    for (const { id } of gone) this.records.remove(id)
    this.count(gone.map(target => ({ ...target, done: -target.done, doneRatio: -target.doneRatio })))
    this.services.agenda.forEach(
      toClear,
      gone.map(({ id }) => id),
    )
  }

  /** Brings the places, sums and states of a tree up to date. */
  private renew(rootId: string) {
    const tree = this.records.list({ where: { rootId }, oldestFirst: true })
    for (const { id, fields } of renewedTree(tree)) this.records.change(id, fields)
  }

  /** What has not begun below goes along. */
  cancel(user: SessionUser, id: string) {
    this.allowed(user, id, '取消')
    for (const target of this.records.named(this.withBelow([id])))
      if (this.statusOf(target) === 1) this.records.change(target, { outcome: cancelled })
  }

  /** Who checks what is reported on a target: the head of the one above, for a root its creator. */
  private checkerOf({ parentId, createId, companyId }: Stored<Target>) {
    const { people } = this.services
    const checker = this.records.get(parentId)?.headUserId ?? createId
    const standIns = [checker, people.accounts.get(checker)?.superiorId, createId]
    return (
      standIns.find(person => person && people.isColleague(person, companyId)) ??
      people.accounts.find({ company: companyId, where: { isSysAdmin: true, gone: false } })!.id
    )
  }

  /** Has waiting progress checked by whoever does that now. */
  private findChecker(record: Stored<Progress> | undefined) {
    const target = record?.status === 1 && this.records.get(record.targetPlanId)
    if (!target) return
    const checkUserId = this.checkerOf(target)
    if (checkUserId === record.checkUserId) return
    this.progress.change(record.id, { checkUserId })
    this.tell(checkUserId, target, 2)
  }

  report(user: SessionUser, { doneRatioTargetAmount, ...form }: ProgressForm) {
    const target = this.allowed(user, form.targetPlanId, '进度更新')
    const isRatio = target.nodeType === 2
    if (isRatio && doneRatioTargetAmount === '') throw new Refused('请输入比例目标')
    const { rootId, title, targetAmount, amountProportion, ratioTargetAmount } = target
    const checkUserId = this.checkerOf(target)
    const isPassed = target.isNeedCheck === 1 || checkUserId === user.userId
    const record = this.progress.insert(
      {
        ...form,
        doneRatioTargetAmount: isRatio ? doneRatioTargetAmount : '',
        doneAmountProportion: proportionOf(form.doneTargetAmout, targetAmount),
        doneRatioTargetAmountProportion: isRatio
          ? proportionOf(Number(doneRatioTargetAmount), Number(ratioTargetAmount))
          : '',
        rootId,
        title,
        targetAmount,
        amountProportion,
        checkUserId,
        status: isPassed ? 2 : 1,
      },
      { company: target.companyId, owner: user.userId, at: this.services.now() },
    )
    if (isPassed) this.pass(record)
    else this.tell(checkUserId, target, 2)
    return record.id
  }

  private pass({ targetPlanId, doneTargetAmout, doneRatioTargetAmount }: Progress) {
    const target = this.records.get(targetPlanId)!
    const [done, doneRatio] = [doneTargetAmout, Number(doneRatioTargetAmount)]
    this.records.change(target, {
      done: sumOf([target.done, done]),
      doneRatio: sumOf([target.doneRatio, doneRatio]),
    })
    this.count([{ ...target, done, doneRatio }])
  }

  /** Adds to the sums wherever this counts. */
  private count(done: Counted[]) {
    for (const [id, more] of totalsOf(done)) {
      const target = this.records.get(id)
      if (!target) continue
      const sums = {
        totalFinishAmount: sumOf([target.totalFinishAmount, more.totalFinishAmount]),
        totalFinishRatioAmount: sumOf([target.totalFinishRatioAmount, more.totalFinishRatioAmount]),
      }
      this.records.change(target, { ...sums, outcome: outcomeOf({ ...target, ...sums }) })
    }
  }

  check({ userId }: SessionUser, id: string, status: 2 | 3) {
    const record = this.progress.get(id)
    if (record?.checkUserId !== userId) throw new Refused('该进度不存在或不由您审核')
    if (record.status !== 1) throw new Refused('该进度已审核')
    this.progress.change(id, { status })
    if (status === 2) this.pass(record)
    else this.tell(record.createId, this.records.get(record.targetPlanId)!, 3)
  }

  progressOf(
    user: SessionUser,
    { targetPlanId, status, ...page }: PageQuery & { targetPlanId: string; status?: number },
  ) {
    this.seen(user, targetPlanId)
    const nameOf = remembering(id => this.services.people.accounts.get(id)?.nickName ?? '')
    const found = this.progress.page(page, { where: { targetPlanId, status } })
    const list = found.list.map((record): TargetExecuteRecord => ({
      ...record,
      targetPlanExecuteRecordId: record.id,
      headUserName: nameOf(record.createId),
      checkUserName: nameOf(record.checkUserId),
      createTime: formatDate(record.createdAt),
    }))
    return { ...found, list }
  }

  /** By `type` of the notice: 1 to the head, 2 to the checker, 3 to the head whose progress was rejected. */
  private tell(userId: string, { id, title }: Stored<Target>, type: 1 | 2 | 3, from?: SessionUser) {
    const { people, chat } = this.services
    chat.notify({
      to: people.user(userId)!.userCode,
      from: from?.userCode,
      description: 'newTargetPlan',
      data: JSON.stringify({ title, targetPlanId: id, type }),
      text: `目标计划【${title}】${targetSteps[type]}`,
    })
  }
}

export const targetsOf = domain(services => new Targets(services))
