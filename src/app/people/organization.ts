import type { OrganizationNode } from '@/api/records/people'
import type { SessionUser } from '@/api/records/session'

export type Organization = readonly OrganizationNode[]

/** A node with the one above it. */
interface Place {
  node: OrganizationNode
  above?: Place
}

interface Index {
  people: OrganizationNode[]
  byId: Map<string, Place>
  byCode: Map<string, Place>
}

/** One index for each tree, made at the first look-up. A changed company arrives as a new tree. */
const indexes = new WeakMap<Organization, Index>()

function indexOf(tree: Organization) {
  const known = indexes.get(tree)
  if (known) return known
  const index: Index = { people: [], byId: new Map(), byCode: new Map() }
  const read = (nodes: Organization, above?: Place) => {
    for (const node of nodes) {
      const place = { node, above }
      if (node.type === 3 && !index.byId.has(node.id)) index.people.push(node)
      if (!index.byId.has(node.id)) index.byId.set(node.id, place)
      if (!index.byCode.has(node.code)) index.byCode.set(node.code, place)
      read(node.sysDeptInfo ?? [], place)
    }
  }
  read(tree)
  indexes.set(tree, index)
  return index
}

export const isPerson = (node: OrganizationNode) => node.type === 3

/** Everyone in the tree, at whatever depth, in its order; who stands in two departments comes once. */
export const peopleOf = (tree: Organization): readonly OrganizationNode[] => indexOf(tree).people

export const nodeOfId = (tree: Organization, id: string) => indexOf(tree).byId.get(String(id))?.node

/** The person behind a chat account. */
export const nodeOfCode = (tree: Organization, code: string) => indexOf(tree).byCode.get(code)?.node

/** A chat account is the company's code, "-" and the user's id. */
export function parseUserCode(code: string) {
  const dash = code.lastIndexOf('-')
  return { companyCode: code.slice(0, Math.max(dash, 0)), userId: code.slice(dash + 1) }
}

/** The user's id behind a chat account; empty for someone outside the company. */
export const codeToId = (tree: Organization, code: string) => nodeOfCode(tree, code)?.id ?? ''

/** From the company down to the node; empty when it is not in the tree. */
export function pathToId(tree: Organization, id: string) {
  const path: OrganizationNode[] = []
  for (let place = indexOf(tree).byId.get(String(id)); place; place = place.above) path.unshift(place.node)
  return path
}

const plain = (text = '') => text.replace(/\s/g, '').toLowerCase()

/** Tells whose name, also in Latin letters, contains the text. */
export function matchesName(text: string) {
  const sought = plain(text)
  return ({ name, pinyin }: Pick<OrganizationNode, 'name' | 'pinyin'>) =>
    plain(name).includes(sought) || plain(pinyin).includes(sought)
}

/** Administrators of either kind see and change what others of their company have made. */
export const isAdministrator = ({ isSysAdmin, isAdmin }: SessionUser) => !!(isSysAdmin || isAdmin)
