import type { OrganizationNode } from '@/api/records/people'
import type { SessionUser } from '@/api/records/session'

export type Organization = readonly OrganizationNode[]

interface IndexedNode {
  node: OrganizationNode
  parent?: IndexedNode
}

interface Index {
  people: OrganizationNode[]
  byId: Map<string, IndexedNode>
  byCode: Map<string, IndexedNode>
}

/** One index for each tree, created at the first lookup. When the organisation changes, a new tree is loaded. */
const indexes = new WeakMap<Organization, Index>()

function getIndex(tree: Organization) {
  const existing = indexes.get(tree)
  if (existing) return existing
  const index: Index = { people: [], byId: new Map(), byCode: new Map() }
  const addNodes = (nodes: Organization, parent?: IndexedNode) => {
    for (const node of nodes) {
      const entry = { node, parent }
      if (node.type === 3 && !index.byId.has(node.id)) index.people.push(node)
      if (!index.byId.has(node.id)) index.byId.set(node.id, entry)
      if (!index.byCode.has(node.code)) index.byCode.set(node.code, entry)
      addNodes(node.sysDeptInfo ?? [], entry)
    }
  }
  addNodes(tree)
  indexes.set(tree, index)
  return index
}

export const isPerson = (node: OrganizationNode) => node.type === 3

/** Everyone in the tree, in its order. People in several departments are listed once. */
export const peopleOf = (tree: Organization): readonly OrganizationNode[] => getIndex(tree).people

export const nodeOfId = (tree: Organization, id: string) => getIndex(tree).byId.get(String(id))?.node

export const nodeOfCode = (tree: Organization, code: string) => getIndex(tree).byCode.get(code)?.node

/** A user code is the company's code, "-" and the user's id. */
export function parseUserCode(code: string) {
  const dash = code.lastIndexOf('-')
  return { companyCode: code.slice(0, Math.max(dash, 0)), userId: code.slice(dash + 1) }
}

/** The user's id for a user code; an empty text for people outside the company. */
export const codeToId = (tree: Organization, code: string) => nodeOfCode(tree, code)?.id ?? ''

/** The path from the company to a node; empty if the node is not in the tree. */
export function pathToId(tree: Organization, id: string) {
  const path: OrganizationNode[] = []
  for (let entry = getIndex(tree).byId.get(String(id)); entry; entry = entry.parent) path.unshift(entry.node)
  return path
}

const normalize = (text = '') => text.replace(/\s/g, '').toLowerCase()

/** Returns a filter for people whose name contains the text, also as pinyin. */
export function matchesName(text: string) {
  const searchText = normalize(text)
  return ({ name, pinyin }: Pick<OrganizationNode, 'name' | 'pinyin'>) =>
    normalize(name).includes(searchText) || normalize(pinyin).includes(searchText)
}

/** Both kinds of administrators have the same rights, such as to see all projects of their company. */
export const isAdministrator = ({ isSysAdmin, isAdmin }: SessionUser) => !!(isSysAdmin || isAdmin)
