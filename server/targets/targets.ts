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

/** Progress since the last report. */
interface Progress extends Omit<ProgressForm, 'doneRatioTargetAmount'> {
  doneRatioTargetAmount: number | ''
  doneAmountProportion: number | ''
  doneRatioTargetAmountProportion: number | ''
  /** Copied from the target when the progress was reported. */
  targetAmount: number
  amountProportion: number
  rootId: string
  checkUserId: string
  status: 1 | 2 | 3
}

const noProgress = { done: 0, doneRatio: 0, totalFinishAmount: 0, totalFinishRatioAmount: 0, outcome: 0 }

/** The fields that a form sets, and the resulting target. */
type CheckedForm = [fields: Partial<TargetFields>, target: TargetFields]

interface SavedPart {
  id: string
  parentId: string
  /** All fields of a new subtarget, otherwise the changed ones. */
  fields: Partial<TargetFields>
  /** Only for new subtargets, in ms. */
  createdAt?: number
  /** `userId` of the person who has saved the form. */
  editor: string
  /** Whether to notify the person in charge of the subtarget. */
  isNews: boolean
}

/** Maximum number of targets that one request changes. Jobs change the rest, since hundreds would block the server. */
const maxPerRequest = 50

/** Returns the fields that the form has changed, without locked ones. */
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

/** Measurable targets, divided into subtargets for other people, with their progress. */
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
      read: (target, user) => this.canRead(target, user),
      change: (target, user) => this.actions(target, user).includes('编辑'),
    })
    access.add('target progress', {
      find: id => this.records.get(this.progress.get(id)?.targetPlanId ?? ''),
      read: (target, user) => this.canRead(target, user),
      change: () => false,
    })
    search.add('目标', {
      records: this.records,
      readable: user => this.readableBy(user),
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
    for (const [kind, handle] of Object.entries(this.jobHandlers)) jobQueue.on(kind, handle)
    services.people.onLeave(userId => this.handOver(userId))
    const openFilter = () => ({ outcome: 0, endTime: { from: this.now } })
    inherit(services, '目标', this.records, { openRecords: () => ({ where: openFilter() }) })
    askToReassign(services, '请更换其目标的负责人', leaver =>
      this.records
        .list({ where: { headUserId: leaver, ...openFilter() } })
        .map(target => ({ title: target.title, assignerId: this.checkerOf(target) })),
    )
  }

  /** Work that may concern hundreds of targets, by kind of job. */
  private readonly jobHandlers = {
    'target part': (part: string) => this.savePart(JSON.parse(part) as SavedPart),
    'target to look at': (subject: string) => {
      const [id, editor] = subject.split(' ')
      const target = this.records.get(id)
      if (target && target.headUserId !== editor)
        this.notify(target.headUserId, target, 1, this.services.people.user(editor))
    },
    'target to cancel': (id: string) => {
      const target = this.records.get(id)
      if (target && this.statusOf(target) === 1) this.records.change(target, { outcome: cancelled })
    },
    'target to remove': (id: string) => this.remove(id),
    'progress of removed target': (targetPlanId: string) => {
      for (const id of this.progress.ids({ where: { targetPlanId } })) this.progress.remove(id)
    },
    'target progress of leaver': (id: string) => this.updateChecker(this.progress.get(id)),
    /** Runs when a target's unit has changed, since the units decide whether progress counts in the parent target. */
    'target tree to renew': (rootId: string) => {
      const tree = this.records.list({ where: { rootId }, isOldestFirst: true })
      for (const { id, fields } of outdatedTargets(tree)) this.records.change(id, fields)
    },
  }

  private enqueue(kind: keyof typeof this.jobHandlers, subjects: string[]) {
    this.services.jobQueue.enqueueAll(kind, subjects)
  }

  private runOrEnqueue(kind: keyof typeof this.jobHandlers, subjects: string[]) {
    for (const subject of subjects.slice(0, maxPerRequest)) this.jobHandlers[kind](subject)
    this.enqueue(kind, subjects.slice(maxPerRequest))
  }

  /** Finds new checkers for progress that waits for a leaver. */
  handOver(leaverId: string) {
    const waiting = this.progress.ids({ people: { person: leaverId, role: 'checker', state: 1 } })
    this.enqueue('target progress of leaver', waiting)
  }

  private get now() {
    return formatDate(this.services.now())
  }

  /** Filter for trees in which the user has created, checks or is in charge of a target. Administrators read all. */
  private readableBy = (user: SessionUser): Filter<Target> => {
    const { userId, companyId } = user
    if (isAdministrator(user)) return { companyId }
    const trees = [
      this.records.valuesOf('rootId', { companyId, where: { headUserId: userId } }),
      this.records.valuesOf('rootId', { companyId, ownerId: userId }),
      this.progress.valuesOf('rootId', { people: { person: userId, role: 'checker' } }),
    ]
    return { companyId, where: { rootId: { among: trees } } }
  }

  private canRead({ rootId, companyId }: Stored<Target>, user: SessionUser) {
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

  private findReadable(user: SessionUser, id: string) {
    const target = this.records.get(id)
    if (!target || !this.canRead(target, user)) throw new Refused('该目标不存在或您无权查看')
    return target
  }

  private findAllowed(user: SessionUser, id: string, action: TargetAction) {
    const target = this.findReadable(user, id)
    if (!this.actions(target, user).includes(action))
      throw new Refused('您没有权限，或目标已有变化，请刷新后重试')
    return target
  }

  private partsOf = (id: string) => this.records.list({ where: { parentId: id }, isOldestFirst: true })

  private toListItems(targets: Stored<Target>[], { userId }: SessionUser): TargetPlanV2[] {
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

  /**
   * Targets with progress for the user to check come first, then the newest. A period finds all targets that overlap
   * it.
   */
  list(
    user: SessionUser,
    { title, headUserId, createUserId, startTime, endTime, status, ...page }: TargetsQuery,
  ) {
    const { where, ...seen } = this.readableBy(user)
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
      any: status ? [this.statusFilter(status)] : undefined,
      first: waiting.size ? { id: [...waiting.keys()] } : undefined,
    })
    return { ...found, list: this.toListItems(found.list, user) }
  }

  /** Returns a filter for the targets whose `statusOf` is `status`. */
  private statusFilter(status: number): NonNullable<Filter<Target>['where']> {
    const { now } = this
    if (status === 1) return { outcome: 0, startTime: { from: now, not: now } }
    if (status === 5) return { outcome: 0, startTime: { to: now }, endTime: { before: now } }
    if (status === 2) return { outcome: 0, startTime: { to: now }, endTime: { from: now } }
    return { outcome: status }
  }

  get(user: SessionUser, id: string): TargetPlanV2 {
    const [target, ...subTargetPlans] = this.toListItems(
      [this.findReadable(user, id), ...this.partsOf(id)],
      user,
    )
    return { ...target, subTargetPlans }
  }

  /** Refuses wrong amounts, and a new `headUserId` who doesn't work in the company. */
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
    if (!this.services.people.isColleague(editor, companyId)) throw new Refused('游客不能新增目标')
    const parts = form.createSubtarget ? subTargetPlans : []
    this.checkForms(
      user,
      [form, ...parts].map(target => [target, target]),
    )
    const id = newId()
    const createdAt = this.services.now()
    const origin = { companyId, ownerId: editor, createdAt }
    this.records.insert({ ...form, ...rootTreeFields(id), ...noProgress }, origin, id)
    this.saveParts(
      parts.map(fields => ({ id: newId(), parentId: id, fields, createdAt, editor, isNews: false })),
    )
    return id
  }

  /**
   * Removes the targets that a form has added, so that it can be submitted again. Refuses this if somebody has worked
   * on them.
   */
  undoSubmission({ userId }: SessionUser, ids: string[]) {
    const tree = this.records.getMany(this.idsWithBelow(ids))
    const isUsed =
      !ids.every(id => tree.some(target => target.id === id)) ||
      tree.some(({ createId }) => createId !== userId) ||
      this.progress.count({ where: { targetPlanId: tree.map(({ id }) => id) } })
    if (isUsed) throw savedAlready()
    for (const id of ids) this.remove(id)
  }

  /**
   * Saves only changed fields and deletes only subtargets that this form has removed, since two people may edit the
   * same tree. Returns the ids of new subtargets: the `formerIds` if the form is submitted again, since notices link
   * to them.
   */
  change(
    user: SessionUser,
    { targetPlanId: parentId, loaded, subTargetPlans, ...form }: ChangedTargetForm,
    formerIds: string[] = [],
  ) {
    const ids = [...formerIds]
    const target = this.findAllowed(user, parentId, '编辑')
    const parts = new Map(this.partsOf(parentId).map(part => [part.id, part]))
    const loadedParts = new Map(loaded.subTargetPlans.map(part => [part.targetPlanId, part]))
    const state = (each: Stored<Target>) => ({ targetPlanId: each.id, status: this.statusOf(each) })
    const sent = new Set(subTargetPlans.map(part => part.targetPlanId))
    // Subtargets that this form removes don't lock any fields.
    const remainingParts = [...parts.values()].filter(
      ({ id }) => !form.createSubtarget || !loadedParts.has(id) || sent.has(id),
    )
    const locked = lockedFields({ ...target, ...state(target) }, remainingParts.map(state))
    const changes = changesOf(form, loaded, locked)
    const changed: CheckedForm[] = [[changes, { ...target, ...changes }]]

    const common = { parentId, editor: user.userId, isNews: true }
    const sentParts = form.createSubtarget ? subTargetPlans : []
    const changedParts = sentParts.flatMap(({ targetPlanId: id, ...fields }): SavedPart | [] => {
      const before = id && loadedParts.get(id)
      if (!before) {
        changed.push([fields, fields])
        return { ...common, id: ids.shift() ?? newId(), fields, createdAt: this.services.now() }
      }
      const stored = parts.get(id)
      const partChanges = changesOf(fields, before, stored ? lockedSubtargetFields(state(stored)) : new Set())
      const isChanged = Object.keys(partChanges).length > 0
      if (!stored && isChanged) throw new Refused(`“${fields.title}”已被删除，请移除后重试`)
      if (!stored) return []
      if (isChanged) changed.push([partChanges, { ...stored, ...partChanges }])
      return { ...common, id, fields: partChanges }
    })
    this.checkForms(
      user,
      changed.filter(([fields]) => Object.keys(fields).length),
    )

    const heads = new Map(changedParts.map(({ id, fields }) => [id, fields.headUserId]))
    heads.set(parentId, changes.headUserId)
    const hasNewHead = ({ id, headUserId }: Stored<Target>) => (heads.get(id) ?? headUserId) !== headUserId
    this.notifyFormerHeads(user, [target, ...parts.values()].filter(hasNewHead))
    this.changeFields(target, changes)
    if (hasNewHead(target)) this.enqueue('target to look at', [`${parentId} ${user.userId}`])
    this.saveParts(changedParts)
    const keptIds = new Set(changedParts.map(({ id }) => id))
    const isRemoved = (part: Stored<Target>) =>
      form.createSubtarget
        ? loadedParts.has(part.id) && !keptIds.has(part.id)
        : changes.createSubtarget === 0 && this.statusOf(part) === 1
    const removed = [...parts.values()].filter(isRemoved)
    this.notifyOfEnd(user, '删除', this.findWithBelow(removed, { outcome: { not: cancelled } }))
    this.runOrEnqueue(
      'target to remove',
      removed.map(({ id }) => id),
    )
    return changedParts.flatMap(({ id, createdAt }) => (createdAt ? id : []))
  }

  private saveParts(parts: SavedPart[]) {
    this.runOrEnqueue(
      'target part',
      parts.map(part => JSON.stringify(part)),
    )
  }

  private savePart({ id, parentId, fields, createdAt, editor, isNews }: SavedPart) {
    const parent = this.records.get(parentId)
    if (!parent) return
    if (createdAt) {
      const form = fields as TargetFields
      this.records.insert(
        { ...form, ...subtargetTreeFields(parent, form), ...noProgress },
        { companyId: parent.companyId, ownerId: editor, createdAt },
        id,
      )
    } else {
      const part = this.records.get(id)
      if (part) this.changeFields(part, fields, parent)
    }
    if (isNews) this.enqueue('target to look at', [`${id} ${editor}`])
  }

  private changeFields(target: Stored<Target>, changes: Partial<TargetFields>, parent?: Stored<Target>) {
    if (!Object.keys(changes).length) return
    const changed = { ...target, ...changes }
    const place = parent && subtargetTreeFields(parent, changed)
    this.records.change(target, { ...changes, ...place, outcome: outcomeOf(changed) })
    if (changes.amountUnit) this.enqueue('target tree to renew', [target.rootId])
    // The new person in charge has to check progress on the subtargets.
    if (changes.headUserId) {
      const parts = this.records.ids({ where: { parentId: target.id } })
      const waiting = this.progress.ids({ where: { targetPlanId: parts, status: 1 } })
      this.enqueue('target progress of leaver', waiting)
    }
  }

  private idsWithBelow(top: string[]) {
    const ids = [...top]
    for (let level = ids; level.length; ids.push(...level))
      level = this.records.ids({ where: { parentId: level } })
    return ids
  }

  private remove(id: string) {
    const removed = this.records.getMany(this.idsWithBelow([id]))
    for (const target of removed) this.records.remove(target.id)
    this.addToTotals(removed.map(target => ({ ...target, done: -target.done, doneRatio: -target.doneRatio })))
    this.enqueue(
      'progress of removed target',
      removed.map(target => target.id),
    )
  }

  /** Cancels a target and all below it that have not started. */
  cancel(user: SessionUser, id: string) {
    const target = this.findAllowed(user, id, '取消')
    const ending = this.findWithBelow([target], this.statusFilter(1))
    this.notifyOfEnd(user, '取消', ending)
    this.runOrEnqueue(
      'target to cancel',
      ending.map(({ id }) => id),
    )
  }

  /** Searches the `top` targets and all targets below them. */
  private findWithBelow = (top: Stored<Target>[], where: Filter<Target>['where']) =>
    this.records.pluck(['title', 'headUserId', 'createId'], {
      where: { ...where, id: this.idsWithBelow(top.map(({ id }) => id)) },
      isOldestFirst: true,
    })

  /** Notifies the creators of cancelled or deleted targets, and the people in charge of them. */
  private notifyOfEnd(
    user: SessionUser,
    action: '取消' | '删除',
    ending: Pick<Stored<Target>, 'title' | 'headUserId' | 'createId'>[],
  ) {
    const recipients = ending.flatMap(({ title, headUserId, createId }) =>
      [headUserId, createId].map(person => ({ person, title })),
    )
    this.writeToOthers(user, recipients, titles => `${action}了目标${titles}`)
  }

  private notifyFormerHeads(user: SessionUser, targets: Stored<Target>[]) {
    const recipients = targets.map(({ title, headUserId: person }) => ({ person, title }))
    this.writeToOthers(user, recipients, titles => `已将目标${titles}转给他人负责`)
  }

  /** Sends each person except the user one text for all their targets. */
  private writeToOthers(
    { userId, nickName }: SessionUser,
    entries: { person: string; title: string }[],
    toText: (titles: string) => string,
  ) {
    for (const [person, own] of groupBy(entries, ({ person }) => person)) {
      const titles = shortenTitles(own.map(({ title }) => title))
      if (person !== userId) this.services.chat.write([person], nickName + toText(titles))
    }
  }

  /**
   * Returns who checks progress: the person in charge of the parent target or, for a root, its creator. If they have
   * left, it is their successor.
   */
  private checkerOf({ parentId, createId, companyId }: Stored<Target>) {
    const { people } = this.services
    const checker = this.records.get(parentId)?.headUserId ?? createId
    return people.isColleague(checker, companyId) ? checker : people.successorIdOf(checker)!
  }

  /** Reassigns waiting progress to the person who has to check it now. */
  private updateChecker(record: Stored<Progress> | undefined) {
    const target = record?.status === 1 && this.records.get(record.targetPlanId)
    if (!target) return
    const checkUserId = this.checkerOf(target)
    if (checkUserId === record.checkUserId) return
    // Nobody checks their own progress, so it passes at once.
    const isPassed = checkUserId === record.createId
    this.progress.change(record, { checkUserId, status: isPassed ? 2 : 1 })
    if (isPassed) this.addProgress(target, record)
    else this.notify(checkUserId, target, 2)
  }

  report(user: SessionUser, { doneRatioTargetAmount, ...form }: ProgressForm) {
    const target = this.findAllowed(user, form.targetPlanId, '进度更新')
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
    if (isPassed) this.addProgress(target, record)
    else this.notify(checkUserId, target, 2)
    return record.id
  }

  /** Replaces the progress of an earlier submit, unless it has been checked. */
  resubmitProgress(user: SessionUser, form: ProgressForm, id: string) {
    const record = this.progress.get(id)
    const target = this.records.get(record?.targetPlanId ?? '')
    const isChecked = record?.status === 2 && target?.isNeedCheck === 2 && record.checkUserId !== user.userId
    if (!target || !record || record.status === 3 || isChecked) throw savedAlready()
    const { doneTargetAmout, doneRatioTargetAmount } = record
    if (record.status === 2)
      this.addProgress(target, {
        ...record,
        doneTargetAmout: -doneTargetAmout,
        doneRatioTargetAmount: -Number(doneRatioTargetAmount),
      })
    this.progress.remove(id)
    return this.report(user, form)
  }

  private addProgress(target: Stored<Target>, { doneTargetAmout, doneRatioTargetAmount }: Progress) {
    const [done, doneRatio] = [doneTargetAmout, Number(doneRatioTargetAmount)]
    this.records.change(target, {
      done: sumAmounts([target.done, done]),
      doneRatio: sumAmounts([target.doneRatio, doneRatio]),
    })
    this.addToTotals([{ ...target, done, doneRatio }])
  }

  /** Adds progress to all targets in which it counts. */
  private addToTotals(done: OwnProgress[]) {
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
    if (status === 2) this.addProgress(target, record)
    else this.notify(target.headUserId, target, 3)
  }

  listProgress(
    user: SessionUser,
    { targetPlanId, status, ...page }: PageQuery & { targetPlanId: string; status?: number },
  ) {
    this.findReadable(user, targetPlanId)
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

  /** `type`: 1 a target to look at, 2 progress to check, 3 rejected progress. */
  private notify(userId: string, { id, title }: Stored<Target>, type: 1 | 2 | 3, from?: SessionUser) {
    const data = { title, targetPlanId: id, type }
    this.services.chat.notify({ to: userId, from: from?.userId, description: 'newTargetPlan', data })
  }
}

export const targetsOf = defineDomain(services => new Targets(services))
