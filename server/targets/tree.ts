import { reachedStatus } from '../../src/features/targets/rules'
import { subtargetTreeFields, rootTreeFields, progressTotals } from '../../src/features/targets/treeFields'
import { groupBy } from '../people'
import type { Stored } from '../storage/records'
import type { TargetFields } from './requests'

/** The `outcome` of cancelled targets. */
export const cancelled = 6

export interface Target extends TargetFields, ReturnType<typeof rootTreeFields> {
  /** Progress on the target itself, without its subtargets. */
  done: number
  doneRatio: number
  totalFinishAmount: number
  totalFinishRatioAmount: number
  /** 3 reached, 4 exceeded, 6 cancelled. With 0, the status depends on the time. */
  outcome: number
}

/** Returns the outcome for the target's totals. Cancelled targets stay cancelled. */
export const outcomeOf = (target: Target) =>
  target.outcome === cancelled ? cancelled : reachedStatus(target)

/** Returns the targets whose place in the tree, totals or outcome have to be updated, with the new values. */
export function outdatedTargets(targets: Stored<Target>[]) {
  const partsOf = groupBy(targets, ({ parentId }) => parentId)
  const tree = partsOf.get('')!.map(target => ({ target, place: rootTreeFields(target.id) }))
  // The loop also visits the subtargets that are added here.
  for (const { target, place } of tree) {
    const parent = { ...place, id: target.id, amountUnit: target.amountUnit }
    for (const part of partsOf.get(target.id) ?? [])
      tree.push({ target: part, place: subtargetTreeFields(parent, part) })
  }
  const totals = progressTotals(tree.map(({ target, place }) => ({ ...target, ...place })))
  return tree.flatMap(({ target, place }) => {
    const sums = totals.get(target.id)!
    const fields: Partial<Target> = { ...place, ...sums, outcome: outcomeOf({ ...target, ...sums }) }
    const isNew = (name: string) => fields[name as keyof Target] !== target[name as keyof Target]
    return Object.keys(fields).some(isNew) ? { id: target.id, fields } : []
  })
}
