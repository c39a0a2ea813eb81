import type { TargetExecuteRecord, TargetPlanV2 } from '../../src/api/records/targets'
import type { SessionUser } from '../../src/api/records/session'
import { formatDate } from '../../src/app/formatting/dates'
import { isAdministrator } from '../../src/app/people/organization'
import { labelOf } from '../../src/app/formatting/values'
import { amountKinds, amountProblem, toPercent, sumAmounts } from '../../src/features/targets/amounts'
import {
  lockedFields,
  lockedSubtargetFields,
  statusByTime,
  targetActions,
  targetStatusList,
  type TargetAction,
  type TargetField,
} from '../../src/features/targets/rules'
import {
  subtargetTreeFields,
  rootTreeFields,
  progressTotals,
  type OwnProgress,
} from '../../src/features/targets/treeFields'
import { Refused, savedAlready } from '../http/responses'
import { askToReassign, inherit } from '../leavers'
import { groupBy, memoize } from '../people'
import { newId, Records, type Filter, type PageQuery, type Stored } from '../storage/records'
import { textOfHtml } from '../../src/app/formatting/textOfHtml'
import { shortenTitles, periodText } from '../texts'
import { defineDomain, type Services } from '../services'
import { cancelled, outcomeOf, outdatedTargets, type Target } from './tree'
import type { ChangedTargetForm, NewTargetForm, ProgressForm, TargetFields, TargetsQuery } from './requests'

/** What the one who reported it has done since the last time. */
interface Progress extends Omit<ProgressForm, 'doneRatioTargetAmount'> {
  doneRatioTargetAmount: number | ''
  doneAmountProportion: number | ''
  doneRatioTargetAmountProportion: number | ''
  /** Of the target, as they were then. */
  targetAmount: number
  amountProportion: number
  rootId: string
  checkUserId: string
  status: 1 | 2 | 3
}

const nothingDone = { done: 0, doneRatio: 0, totalFinishAmount: 0, totalFinishRatioAmount: 0, outcome: 0 }

/** What a form says of a target, and all that makes of it. */
type CheckedForm = [fields: Partial<TargetFields>, target: TargetFields]

/** A part of a target as a form has left it. */
interface SavedPart {
  id: string
  parentId: string
  /** All of a new one, otherwise what was changed. */
  fields: Partial<TargetFields>
  /** Of a new one, in milliseconds. */
  createdAt?: number
  /** The `userId` of who has saved it. */
  editor: string
  /** Whether its head is told. */
  isNews: boolean
}

/** So many targets are saved, cancelled or removed at once. Hundreds would hold up the server: the others follow. */
const atOnce = 50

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
    const { db, access, jobQueue, search } = services
    this.records = new Records<Target>(db, 'target', {
      fields: ['title', 'rootId', 'parentId', 'headUserId', 'startTime', 'endTime', 'outcome'],
      shortenedFields: ['content'],
      omittedFields: ['annex'],
      searchFields: ['title', 'content', 'targetAmountNote', 'sprintAmountNote', 'dareAmountNote'],
      searchTexts: ({ title, content, targetAmountNote, sprintAmountNote, dareAmountNote }) => [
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
    search.add('目标', {
      records: this.records,
      readable: user => this.seenBy(user),
      dayField: 'endTime',
      firstDayField: 'startTime',
      show: target => ({
        facts: {
          时间: periodText(target.startTime, target.endTime),
          状态: labelOf(targetStatusList, this.statusOf(target)),
          发起人: [target.createId],
          负责人: [target.headUserId],
          待处理人: this.statusOf(target) === 2 ? [target.headUserId] : [],
        },
      }),
    })
    for (const [kind, handle] of Object.entries(this.tasks)) jobQueue.on(kind, handle)
    services.people.onLeave(userId => this.handOver(userId))
    const goesOn = () => ({ outcome: 0, endTime: { from: this.now } })
    inherit(services, '目标', this.records, { openRecords: () => ({ where: goesOn() }) })
    askToReassign(services, '请更换其目标的负责人', leaver =>
      this.records
        .list({ where: { headUserId: leaver, ...goesOn() } })
        .map(target => ({ title: target.title, assignerId: this.checkerOf(target) })),
    )
  }

  /** What there may be hundreds of. */
  private readonly tasks = {
    'target part': (part: string) => this.savePart(JSON.parse(part) as SavedPart),
    'target to look at': (subject: string) => {
      const [id, editor] = subject.split(' ')
      const target = this.records.get(id)
      if (target && target.headUserId !== editor)
        this.tell(target.headUserId, target, 1, this.services.people.user(editor))
    },
    'target to cancel': (id: string) => {
      const target = this.records.get(id)
      if (target && this.statusOf(target) === 1) this.records.change(target, { outcome: cancelled })
    },
    'target to remove': (id: string) => this.remove(id),
    'progress of removed target': (targetPlanId: string) => {
      for (const id of this.progress.ids({ where: { targetPlanId } })) this.progress.remove(id)
    },
    'target progress of leaver': (id: string) => this.findChecker(this.progress.get(id)),
    /** Where progress counts goes by the units. */
    'target tree to renew': (rootId: string) => {
      const tree = this.records.list({ where: { rootId }, isOldestFirst: true })
      for (const { id, fields } of outdatedTargets(tree)) this.records.change(id, fields)
    },
  }

  private doSoon(task: keyof typeof this.tasks, subjects: string[]) {
    this.services.jobQueue.enqueueAll(task, subjects)
  }

  private doEach(task: keyof typeof this.tasks, subjects: string[]) {
    for (const subject of subjects.slice(0, atOnce)) this.tasks[task](subject)
    this.doSoon(task, subjects.slice(atOnce))
  }

  /** What waits for someone who has left is checked by whoever would be asked now. */
  handOver(leaver: string) {
    const waiting = this.progress.ids({ people: { person: leaver, role: 'checker', state: 1 } })
    this.doSoon('target progress of leaver', waiting)
  }

  private get now() {
    return formatDate(this.services.now())
  }

  /** Whoever heads or has made a target, or checks for a head who has left, sees all of its tree. */
  private seenBy = (user: SessionUser): Filter<Target> => {
    const { userId, companyId } = user
    if (isAdministrator(user)) return { companyId }
    const trees = [
      this.records.valuesOf('rootId', { companyId, where: { headUserId: userId } }),
      this.records.valuesOf('rootId', { companyId, ownerId: userId }),
      this.progress.valuesOf('rootId', { people: { person: userId, role: 'checker' } }),
    ]
    return { companyId, where: { rootId: { among: trees } } }
  }

  private isSeenBy({ rootId, companyId }: Stored<Target>, user: SessionUser) {
    const { userId } = user
    if (companyId !== user.companyId) return false
    return (
      isAdministrator(user) ||
      this.records.count({ where: { rootId }, any: [{ headUserId: userId }, { createId: userId }] }) > 0 ||
      this.progress.count({ people: { person: userId, role: 'checker' }, where: { rootId } }) > 0
    )
  }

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

  private partsOf = (id: string) => this.records.list({ where: { parentId: id }, isOldestFirst: true })

  /** Describes targets to someone. */
  private show(targets: Stored<Target>[], { userId }: SessionUser): TargetPlanV2[] {
    const userOf = memoize(id => this.services.people.user(id))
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

  /** All levels: first those whose progress the user has to check, then the newest. A period finds what overlaps it. */
  list(
    user: SessionUser,
    { title, headUserId, createUserId, startTime, endTime, status, ...page }: TargetsQuery,
  ) {
    const { where, ...seen } = this.seenBy(user)
    const waiting = this.progress.countBy('targetPlanId', {
      people: { person: user.userId, role: 'checker', state: 1 },
    })
    const found = this.records.page(page, {
      ...seen,
      ownerId: createUserId,
      where: {
        ...where,
        title: { contains: title },
        headUserId,
        startTime: { to: endTime && `${endTime.slice(0, 10)} 23:59:59` },
        endTime: { from: startTime },
      },
      any: status ? [this.withStatus(status)] : undefined,
      first: waiting.size ? { id: [...waiting.keys()] } : undefined,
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

  /** Refuses wrong amounts, and new heads who do not work here. */
  private checkForms({ companyId }: SessionUser, forms: CheckedForm[]) {
    for (const [, target] of forms) checkAmounts(target)
    const { people } = this.services
    const heads = forms.flatMap(([{ headUserId }]) => headUserId ?? [])
    if (people.areColleagues(heads, companyId)) return
    const isGone = (userId?: string) => userId && !people.isColleague(userId, companyId)
    const [, { title }] = forms.find(([{ headUserId }]) => isGone(headUserId))!
    throw new Refused(`“${title}”的负责人已离职，请重新选择`)
  }

  add(user: SessionUser, { subTargetPlans, ...form }: NewTargetForm) {
    const { userId: editor, companyId } = user
    if (!this.services.people.isColleague(editor, companyId)) throw new Refused('访客不能新增目标')
    const parts = form.createSubtarget ? subTargetPlans : []
    this.checkForms(
      user,
      [form, ...parts].map(target => [target, target]),
    )
    const id = newId()
    const createdAt = this.services.now()
    const origin = { companyId, ownerId: editor, createdAt }
    this.records.insert({ ...form, ...rootTreeFields(id), ...nothingDone }, origin, id)
    this.saveParts(
      parts.map(fields => ({ id: newId(), parentId: id, fields, createdAt, editor, isNews: false })),
    )
    return id
  }

  /** Takes back what a form has saved, which comes again with another text since the answer got lost. */
  undoSubmission({ userId }: SessionUser, ids: string[]) {
    const tree = this.records.getMany(this.withBelow(ids))
    const isUsed =
      !ids.every(id => tree.some(target => target.id === id)) ||
      tree.some(({ createId }) => createId !== userId) ||
      this.progress.count({ where: { targetPlanId: tree.map(({ id }) => id) } })
    if (isUsed) throw savedAlready()
    for (const id of ids) this.remove(id)
  }

  /**
   * Two people may have the same tree open: only what a form has changed is changed, and only what was removed there
   * goes. Yields the ids of the new parts. Some may be `given`: the heads were told of parts that these replace.
   */
  change(
    user: SessionUser,
    { targetPlanId: parentId, loaded, subTargetPlans, ...form }: ChangedTargetForm,
    given: string[] = [],
  ) {
    const ids = [...given]
    const target = this.allowed(user, parentId, '编辑')
    const parts = new Map(this.partsOf(parentId).map(part => [part.id, part]))
    const loadedParts = new Map(loaded.subTargetPlans.map(part => [part.targetPlanId, part]))
    const state = (each: Stored<Target>) => ({ targetPlanId: each.id, status: this.statusOf(each) })
    const sent = new Set(subTargetPlans.map(part => part.targetPlanId))
    // What this form takes out locks nothing any more.
    const staying = [...parts.values()].filter(
      ({ id }) => !form.createSubtarget || !loadedParts.has(id) || sent.has(id),
    )
    const locked = lockedFields({ ...target, ...state(target) }, staying.map(state))
    const changes = changesOf(form, loaded, locked)
    const changed: CheckedForm[] = [[changes, { ...target, ...changes }]]

    const about = { parentId, editor: user.userId, isNews: true }
    const kept = form.createSubtarget ? subTargetPlans : []
    const saved = kept.flatMap(({ targetPlanId: id, ...fields }): SavedPart | [] => {
      const before = id && loadedParts.get(id)
      if (!before) {
        changed.push([fields, fields])
        return { ...about, id: ids.shift() ?? newId(), fields, createdAt: this.services.now() }
      }
      const stored = parts.get(id)
      const own = changesOf(fields, before, stored ? lockedSubtargetFields(state(stored)) : new Set())
      const isChanged = Object.keys(own).length > 0
      if (!stored && isChanged) throw new Refused(`“${fields.title}”已被删除，请移除后重试`)
      if (!stored) return []
      if (isChanged) changed.push([own, { ...stored, ...own }])
      return { ...about, id, fields: own }
    })
    this.checkForms(
      user,
      changed.filter(([fields]) => Object.keys(fields).length),
    )

    const heads = new Map(saved.map(({ id, fields }) => [id, fields.headUserId]))
    heads.set(parentId, changes.headUserId)
    const isGivenAway = ({ id, headUserId }: Stored<Target>) => (heads.get(id) ?? headUserId) !== headUserId
    this.tellFormerHeads(user, [target, ...parts.values()].filter(isGivenAway))
    this.changeFields(target, changes)
    if (isGivenAway(target)) this.doSoon('target to look at', [`${parentId} ${user.userId}`])
    this.saveParts(saved)
    const keptIds = new Set(saved.map(({ id }) => id))
    const isRemoved = (part: Stored<Target>) =>
      form.createSubtarget
        ? loadedParts.has(part.id) && !keptIds.has(part.id)
        : changes.createSubtarget === 0 && this.statusOf(part) === 1
    const removed = [...parts.values()].filter(isRemoved)
    this.tellOfEnd(user, '删除', this.endingWith(removed, { outcome: { not: cancelled } }))
    this.doEach(
      'target to remove',
      removed.map(({ id }) => id),
    )
    return saved.flatMap(({ id, createdAt }) => (createdAt ? id : []))
  }

  private saveParts(parts: SavedPart[]) {
    this.doEach(
      'target part',
      parts.map(part => JSON.stringify(part)),
    )
  }

  private savePart({ id, parentId, fields, createdAt, editor, isNews }: SavedPart) {
    const above = this.records.get(parentId)
    if (!above) return
    if (createdAt) {
      const form = fields as TargetFields
      this.records.insert(
        { ...form, ...subtargetTreeFields(above, form), ...nothingDone },
        { companyId: above.companyId, ownerId: editor, createdAt },
        id,
      )
    } else {
      const part = this.records.get(id)
      if (part) this.changeFields(part, fields, above)
    }
    if (isNews) this.doSoon('target to look at', [`${id} ${editor}`])
  }

  private changeFields(target: Stored<Target>, changes: Partial<TargetFields>, above?: Stored<Target>) {
    if (!Object.keys(changes).length) return
    const changed = { ...target, ...changes }
    const place = above && subtargetTreeFields(above, changed)
    this.records.change(target, { ...changes, ...place, outcome: outcomeOf(changed) })
    if (changes.amountUnit) this.doSoon('target tree to renew', [target.rootId])
    // What is reported below waits for the new head.
    if (changes.headUserId) {
      const parts = this.records.ids({ where: { parentId: target.id } })
      const waiting = this.progress.ids({ where: { targetPlanId: parts, status: 1 } })
      this.doSoon('target progress of leaver', waiting)
    }
  }

  /** The ids of these targets and of all below them. */
  private withBelow(top: string[]) {
    const ids = [...top]
    for (let level = ids; level.length; ids.push(...level))
      level = this.records.ids({ where: { parentId: level } })
    return ids
  }

  private remove(id: string) {
    const gone = this.records.getMany(this.withBelow([id]))
    for (const target of gone) this.records.remove(target.id)
    this.count(gone.map(target => ({ ...target, done: -target.done, doneRatio: -target.doneRatio })))
    this.doSoon(
      'progress of removed target',
      gone.map(target => target.id),
    )
  }

  /** What has not begun below goes along. */
  cancel(user: SessionUser, id: string) {
    const target = this.allowed(user, id, '取消')
    const ending = this.endingWith([target], this.withStatus(1))
    this.tellOfEnd(user, '取消', ending)
    this.doEach(
      'target to cancel',
      ending.map(({ id }) => id),
    )
  }

  /** Targets with those below them that fit. */
  private endingWith = (top: Stored<Target>[], where: Filter<Target>['where']) =>
    this.records.pluck(['title', 'headUserId', 'createId'], {
      where: { ...where, id: this.withBelow(top.map(({ id }) => id)) },
      isOldestFirst: true,
    })

  /** Who has or has made some of what ends hears so. */
  private tellOfEnd(
    user: SessionUser,
    what: '取消' | '删除',
    ending: Pick<Stored<Target>, 'title' | 'headUserId' | 'createId'>[],
  ) {
    const theirs = ending.flatMap(({ title, headUserId, createId }) =>
      [headUserId, createId].map(person => ({ person, title })),
    )
    this.tellEach(user, theirs, titles => `${what}了目标${titles}`)
  }

  private tellFormerHeads(user: SessionUser, targets: Stored<Target>[]) {
    const theirs = targets.map(({ title, headUserId: person }) => ({ person, title }))
    this.tellEach(user, theirs, titles => `已将目标${titles}转给他人负责`)
  }

  /** What the user has done with their targets: one text for each of the others. */
  private tellEach(
    { userId, nickName }: SessionUser,
    theirs: { person: string; title: string }[],
    news: (titles: string) => string,
  ) {
    for (const [person, own] of groupBy(theirs, ({ person }) => person)) {
      const titles = shortenTitles(own.map(({ title }) => title))
      if (person !== userId) this.services.chat.write([person], nickName + news(titles))
    }
  }

  /** Who checks what is reported on a target: the head of the one above, for a root its creator. */
  private checkerOf({ parentId, createId, companyId }: Stored<Target>) {
    const { people } = this.services
    const checker = this.records.get(parentId)?.headUserId ?? createId
    return people.isColleague(checker, companyId) ? checker : people.successorIdOf(checker)!
  }

  /** Has waiting progress checked by whoever does that now. */
  private findChecker(record: Stored<Progress> | undefined) {
    const target = record?.status === 1 && this.records.get(record.targetPlanId)
    if (!target) return
    const checkUserId = this.checkerOf(target)
    if (checkUserId === record.checkUserId) return
    // Nobody is asked about their own work.
    const isPassed = checkUserId === record.createId
    this.progress.change(record, { checkUserId, status: isPassed ? 2 : 1 })
    if (isPassed) this.pass(target, record)
    else this.tell(checkUserId, target, 2)
  }

  report(user: SessionUser, { doneRatioTargetAmount, ...form }: ProgressForm) {
    const target = this.allowed(user, form.targetPlanId, '进度更新')
    const isRatio = target.nodeType === 2
    if (isRatio && doneRatioTargetAmount === '') throw new Refused('请输入比例目标')
    const { rootId, targetAmount, amountProportion, ratioTargetAmount } = target
    const checkUserId = this.checkerOf(target)
    const isPassed = target.isNeedCheck === 1 || checkUserId === user.userId
    const record = this.progress.insert(
      {
        ...form,
        doneRatioTargetAmount: isRatio ? doneRatioTargetAmount : '',
        doneAmountProportion: toPercent(form.doneTargetAmout, targetAmount),
        doneRatioTargetAmountProportion: isRatio
          ? toPercent(Number(doneRatioTargetAmount), Number(ratioTargetAmount))
          : '',
        rootId,
        targetAmount,
        amountProportion,
        checkUserId,
        status: isPassed ? 2 : 1,
      },
      { companyId: target.companyId, ownerId: user.userId, createdAt: this.services.now() },
    )
    if (isPassed) this.pass(target, record)
    else this.tell(checkUserId, target, 2)
    return record.id
  }

  /** The same form with another text, since the answer got lost. */
  resubmitProgress(user: SessionUser, form: ProgressForm, id: string) {
    const record = this.progress.get(id)
    const target = this.records.get(record?.targetPlanId ?? '')
    const isChecked = record?.status === 2 && target?.isNeedCheck === 2 && record.checkUserId !== user.userId
    if (!target || !record || record.status === 3 || isChecked) throw savedAlready()
    const { doneTargetAmout, doneRatioTargetAmount } = record
    if (record.status === 2)
      this.pass(target, {
        ...record,
        doneTargetAmout: -doneTargetAmout,
        doneRatioTargetAmount: -Number(doneRatioTargetAmount),
      })
    this.progress.remove(id)
    return this.report(user, form)
  }

  private pass(target: Stored<Target>, { doneTargetAmout, doneRatioTargetAmount }: Progress) {
    const [done, doneRatio] = [doneTargetAmout, Number(doneRatioTargetAmount)]
    this.records.change(target, {
      done: sumAmounts([target.done, done]),
      doneRatio: sumAmounts([target.doneRatio, doneRatio]),
    })
    this.count([{ ...target, done, doneRatio }])
  }

  /** Adds to the sums wherever this counts. */
  private count(done: OwnProgress[]) {
    for (const [id, more] of progressTotals(done)) {
      const target = this.records.get(id)
      if (!target) continue
      const sums = {
        totalFinishAmount: sumAmounts([target.totalFinishAmount, more.totalFinishAmount]),
        totalFinishRatioAmount: sumAmounts([target.totalFinishRatioAmount, more.totalFinishRatioAmount]),
      }
      this.records.change(target, { ...sums, outcome: outcomeOf({ ...target, ...sums }) })
    }
  }

  check({ userId }: SessionUser, id: string, status: 2 | 3) {
    const record = this.progress.get(id)
    const target = this.records.get(record?.targetPlanId ?? '')
    if (!target || record?.checkUserId !== userId) throw new Refused('该进度不存在或不由您审核')
    if (record.status !== 1) throw new Refused('该进度已审核')
    this.progress.change(record, { status })
    if (status === 2) this.pass(target, record)
    else this.tell(target.headUserId, target, 3)
  }

  listProgress(
    user: SessionUser,
    { targetPlanId, status, ...page }: PageQuery & { targetPlanId: string; status?: number },
  ) {
    this.seen(user, targetPlanId)
    const { nameOf } = this.services.people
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
    const data = { title, targetPlanId: id, type }
    this.services.chat.notify({ to: userId, from: from?.userId, description: 'newTargetPlan', data })
  }
}

export const targetsOf = defineDomain(services => new Targets(services))
