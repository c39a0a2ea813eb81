import type { Base } from '../base'
import { groupBy } from '../people'
import { Records, type Stored } from '../storage/records'

interface ArticleType {
  typeName: string
  /** The type above it. */
  parentId: string
  /** Whose tree it stands in: that of a company, of a space or of the university. */
  treeOf: string
  /** Of the types of the university that have none above them. */
  industryCode?: string
}

/** Beside these it has its id, under the name that phones know. */
interface Node {
  typeName: string
  /** From the top of the tree down, joined by ",". */
  namePath: string
  industryCode: string
  child?: Node[]
}

/** A tree to begin with: the name of each type with what is below it. */
export interface TypeNames {
  [name: string]: TypeNames
}

/** By what articles are sorted. No page changes these trees. */
export class ArticleTypes {
  private readonly records

  constructor({ db }: Pick<Base, 'db'>) {
    this.records = new Records<ArticleType>(db, 'article-type', { fields: ['treeOf'] })
  }

  insertTree(
    treeOf: string,
    names: TypeNames,
    { company: companyId = '', parentId = '', industryCode = '' } = {},
  ) {
    for (const [typeName, below] of Object.entries(names)) {
      const { id } = this.records.insert({ typeName, parentId, treeOf, industryCode }, { companyId })
      this.insertTree(treeOf, below, { company: companyId, parentId: id, industryCode })
    }
  }

  private list = (treeOf: string) => this.records.list({ where: { treeOf }, isOldestFirst: true })

  /** `key` is what phones call the id of a type in this tree. */
  tree(treeOf: string, key: string): Node[] {
    const children = groupBy(this.list(treeOf), ({ parentId }) => parentId)
    const below = (parent: string, path: string[]): Node[] =>
      (children.get(parent) ?? []).map(({ id, typeName, industryCode = '' }) => {
        const names = [...path, typeName]
        const child = children.has(id) ? below(id, names) : undefined
        return { [key]: id, typeName, industryCode, namePath: names.join(), child }
      })
    return below('', [])
  }

  search(treeOf: string, key: string, name: string) {
    const sought = name.trim().toLowerCase()
    const found = this.list(treeOf).filter(({ typeName }) => typeName.toLowerCase().includes(sought))
    return found.map(({ id, typeName }) => ({ [key]: id, typeName }))
  }

  /** A type of this tree with all above it, from the top down; nothing when it does not stand there. */
  path(treeOf: string, id: string): Stored<ArticleType>[] {
    const type = this.records.get(id)
    return type?.treeOf === treeOf ? [...this.path(treeOf, type.parentId), type] : []
  }

  /** What a filter means: a type with all below it, or all of an industry. */
  idsBelow(treeOf: string, { typeId = '', industryCode = '' }) {
    if (!typeId && !industryCode) return undefined
    const types = this.list(treeOf)
    const found = new Set(
      types
        .filter(type => (typeId ? type.id === typeId : type.industryCode === industryCode))
        .map(({ id }) => id),
    )
    // Types are older than those below them.
    for (const { id, parentId } of types) if (found.has(parentId)) found.add(id)
    return [...found]
  }
}
