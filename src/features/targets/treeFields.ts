import type { TargetPlanV2 } from '@/api/records/targets'
import { percent, sumOf } from './amounts'

/** How targets stand to each other, and what counts where. */

const idsOf = (path: string) => path.split(',').filter(Boolean)
/** "1级" for the root of a tree. */
export const parentIdPathLevel = (path: string) => `${idsOf(path).length + 1}级`
export const isBelow = ({ parentIdPath }: Pick<TargetPlanV2, 'parentIdPath'>, id: string) =>
  idsOf(parentIdPath).includes(id)

type TreeFields = Pick<
  TargetPlanV2,
  'parentId' | 'rootId' | 'parentIdPath' | 'nodeType' | 'countPath' | 'ratioCountPath' | 'ratioTargetAmount'
>
type Node = TreeFields & Pick<TargetPlanV2, 'targetPlanId' | 'amountUnit'>

export const rootFields = (id: string): TreeFields => ({
  parentId: '',
  rootId: id,
  parentIdPath: '',
  nodeType: '',
  countPath: '',
  ratioCountPath: '',
  ratioTargetAmount: '',
})

/** Where a target stands in its tree, and where its progress counts, by the one above. */
export function deriveSubTargetTreeFields(
  parent: Node,
  { amountUnit, amountProportion }: Pick<TargetPlanV2, 'amountUnit' | 'amountProportion'>,
): TreeFields {
  const pathFrom = (path: string) => [...idsOf(path), parent.targetPlanId].join()
  const place = {
    ...rootFields(parent.rootId || parent.targetPlanId),
    parentId: parent.targetPlanId,
    parentIdPath: pathFrom(parent.parentIdPath),
  }
  if (amountUnit === parent.amountUnit)
    return { ...place, nodeType: 1, countPath: pathFrom(parent.countPath) }
  if (parent.amountUnit !== percent) return { ...place, nodeType: 3 }
  return {
    ...place,
    nodeType: 2,
    ratioCountPath: pathFrom(parent.ratioCountPath || parent.countPath),
    ratioTargetAmount: amountProportion,
  }
}

/** A target of a tree with what was done on itself. */
type Counted = Pick<TargetPlanV2, 'targetPlanId' | 'countPath' | 'ratioCountPath'> & {
  done: number
  doneRatio: number
}

/** What each target of a tree has reached, with what counts there from below. */
export function totalsOf(tree: Counted[]) {
  const totals = new Map(tree.map(({ targetPlanId }) => [targetPlanId, { amounts: [0], ratios: [0] }]))
  for (const { targetPlanId, countPath, ratioCountPath, done, doneRatio } of tree) {
    for (const id of [targetPlanId, ...idsOf(countPath)]) totals.get(id)?.amounts.push(done)
    for (const id of [targetPlanId, ...idsOf(ratioCountPath)]) totals.get(id)?.ratios.push(doneRatio)
  }
  return new Map(
    [...totals].map(([id, { amounts, ratios }]) => [
      id,
      { totalFinishAmount: sumOf(amounts), totalFinishRatioAmount: sumOf(ratios) },
    ]),
  )
}
