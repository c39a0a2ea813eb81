import type { OrganizationNode } from '@/api/records/people'
import { isPerson, type Organization } from './organization'

/** A row of the organisation tree: a department that can be expanded, or a person. */
interface OrganizationLine {
  key: string
  node: OrganizationNode
  depth: number
  /** Number of people in the department. Those in several subdepartments count several times. */
  size: number
}

const sizes = new WeakMap<OrganizationNode, number>()

function sizeOf(node: OrganizationNode): number {
  if (isPerson(node)) return 1
  const size = sizes.get(node) ?? (node.sysDeptInfo ?? []).reduce((sum, below) => sum + sizeOf(below), 0)
  sizes.set(node, size)
  return size
}

/** Returns the visible rows: top-level departments and the contents of expanded ones. */
export function organizationLines(tree: Organization, isOpen: (unit: OrganizationNode) => boolean) {
  const lines: OrganizationLine[] = []
  const add = (nodes: Organization, depth: number, parentKey: string) => {
    for (const node of nodes) {
      const key = `${parentKey}/${node.id}`
      lines.push({ key, node, depth, size: sizeOf(node) })
      if (!isPerson(node) && isOpen(node)) add(node.sysDeptInfo ?? [], depth + 1, key)
    }
  }
  add(tree, 0, '')
  return lines
}
