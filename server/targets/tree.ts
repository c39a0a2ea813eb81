import { reachedStatus } from '../../src/features/targets/rules'
import { subtargetTreeFields, rootTreeFields, progressTotals } from '../../src/features/targets/treeFields'
import { groupBy } from '../people'
import type { Stored } from '../storage/records'
import type { TargetFields } from './requests'

/** The outcome of a target that was cancelled. */
export const cancelled = 6

export interface Target extends TargetFields, ReturnType<typeof rootTreeFields> {
  /** What was passed on the target itself, without those below. */
  done: number
  doneRatio: number
  totalFinishAmount: number
  totalFinishRatioAmount: number
  /** 3 reached, 4 exceeded, 6 cancelled; 0 while the time tells how it stands. */
  outcome: number
}

/** What a target has come to by its sums, unless it was cancelled. */
export const outcomeOf = (target: Target) =>
  target.outcome === cancelled ? cancelled : reachedStatus(target)

/** The targets of a tree whose place, sums or state differ from what follows from the others, with these fields. */
export function outdatedTargets(targets: Stored<Target>[]) {
  const partsOf = groupBy(targets, ({ parentId }) => parentId)
  const tree = partsOf.get('')!.map(target => ({ target, place: rootTreeFields(target.id) }))
  // What it finds below a target, the walk comes to later.
  for (const { target, place } of tree) {
    const above = { ...place, id: target.id, amountUnit: target.amountUnit }
    for (const part of partsOf.get(target.id) ?? [])
      tree.push({ target: part, place: subtargetTreeFields(above, part) })
  }
  const totals = progressTotals(tree.map(({ target, place }) => ({ ...target, ...place })))
  return tree.flatMap(({ target, place }) => {
    const sums = totals.get(target.id)!
    const fields: Partial<Target> = { ...place, ...sums, outcome: outcomeOf({ ...target, ...sums }) }
    const isNew = (name: string) => fields[name as keyof Target] !== target[name as keyof Target]
    return Object.keys(fields).some(isNew) ? { id: target.id, fields } : []
  })
}
