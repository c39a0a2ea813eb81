import type { OrganizationNode } from '@/api/records/people'
import { isPerson, type Organization } from './organization'

/** A line of the organisation as it is drawn: a unit that opens and closes, or someone in it. */
interface OrganizationLine {
  key: string
  node: OrganizationNode
  depth: number
  /** People in the unit and below it. */
  size: number
}

const sizes = new WeakMap<OrganizationNode, number>()

function sizeOf(node: OrganizationNode): number {
  if (isPerson(node)) return 1
  const known = sizes.get(node) ?? (node.sysDeptInfo ?? []).reduce((sum, below) => sum + sizeOf(below), 0)
  sizes.set(node, known)
  return known
}

/** The lines in sight: the units of the tree, and what is in those that are open. */
export function organizationLines(tree: Organization, isOpen: (unit: OrganizationNode) => boolean) {
  const lines: OrganizationLine[] = []
  const add = (nodes: Organization, depth: number, above: string) => {
    for (const node of nodes) {
      const key = `${above}/${node.id}`
      lines.push({ key, node, depth, size: sizeOf(node) })
      if (!isPerson(node) && isOpen(node)) add(node.sysDeptInfo ?? [], depth + 1, key)
    }
  }
  add(tree, 0, '')
  return lines
}
