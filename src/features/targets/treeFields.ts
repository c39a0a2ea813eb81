import type { TargetPlanV2 } from '@/api/records/targets'
import { percentUnit, sumAmounts } from './amounts'

/** This file calculates the place of targets in their tree, and where their progress counts. */

const idsOf = (path: string) => path.split(',').filter(Boolean)
/** "1级" for the root of a tree. */
export const levelText = (path: string) => `${idsOf(path).length + 1}级`

type TreeFields = Pick<
  TargetPlanV2,
  'parentId' | 'rootId' | 'parentIdPath' | 'nodeType' | 'countPath' | 'ratioCountPath' | 'ratioTargetAmount'
>
type Node = TreeFields & Pick<TargetPlanV2, 'amountUnit'> & { id: string }

export const rootTreeFields = (id: string): TreeFields => ({
  parentId: '',
  rootId: id,
  parentIdPath: '',
  nodeType: '',
  countPath: '',
  ratioCountPath: '',
  ratioTargetAmount: '',
})

/** Returns the position of a subtarget in the tree, and the parents that include its progress. */
export function subtargetTreeFields(
  parent: Node,
  { amountUnit, amountProportion }: Pick<TargetPlanV2, 'amountUnit' | 'amountProportion'>,
): TreeFields {
  const pathFrom = (path: string) => [...idsOf(path), parent.id].join()
  const position = {
    ...rootTreeFields(parent.rootId || parent.id),
    parentId: parent.id,
    parentIdPath: pathFrom(parent.parentIdPath),
  }
  if (amountUnit === parent.amountUnit)
    return { ...position, nodeType: 1, countPath: pathFrom(parent.countPath) }
  if (parent.amountUnit !== percentUnit) return { ...position, nodeType: 3 }
  return {
    ...position,
    nodeType: 2,
    ratioCountPath: pathFrom(parent.ratioCountPath || parent.countPath),
    ratioTargetAmount: amountProportion,
  }
}

/** Progress reported on the target itself. */
export type OwnProgress = Pick<TargetPlanV2, 'countPath' | 'ratioCountPath'> & {
  id: string
  done: number
  doneRatio: number
}

/** Adds up the progress of each target and the subtargets that count towards it. */
export function progressTotals(targets: OwnProgress[]) {
  const totals = new Map<string, { amounts: number[]; ratios: number[] }>()
  const at = (id: string) => {
    if (!totals.has(id)) totals.set(id, { amounts: [], ratios: [] })
    return totals.get(id)!
  }
  for (const { id: own, countPath, ratioCountPath, done, doneRatio } of targets) {
    for (const id of [own, ...idsOf(countPath)]) at(id).amounts.push(done)
    for (const id of [own, ...idsOf(ratioCountPath)]) at(id).ratios.push(doneRatio)
  }
  return new Map(
    [...totals].map(([id, { amounts, ratios }]) => [
      id,
      { totalFinishAmount: sumAmounts(amounts), totalFinishRatioAmount: sumAmounts(ratios) },
    ]),
  )
}
