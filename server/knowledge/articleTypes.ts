import type { Base } from '../base'
import { groupBy } from '../people'
import { Records, type Stored } from '../storage/records'

interface ArticleType {
  typeName: string
  parentId: string
  /** The owner of the type: the id of a company or space, or "university". */
  treeOf: string
  /** Only for types of the university. */
  industryCode?: string
}

/** A type as phones expect it. The field name of its id depends on the kind of article. */
interface TypeNode {
  typeName: string
  /** Names from the top of the tree down, joined by ",". */
  namePath: string
  industryCode: string
  child?: TypeNode[]
}

/** Names of article types, each with its subtypes. */
export interface TypeNames {
  [name: string]: TypeNames
}

/** Types of articles. The app can't change them. */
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
    for (const [typeName, subtypes] of Object.entries(names)) {
      const { id } = this.records.insert({ typeName, parentId, treeOf, industryCode }, { companyId })
      this.insertTree(treeOf, subtypes, { company: companyId, parentId: id, industryCode })
    }
  }

  private list = (treeOf: string) => this.records.list({ where: { treeOf }, isOldestFirst: true })

  tree(treeOf: string, idField: string): TypeNode[] {
    const children = groupBy(this.list(treeOf), ({ parentId }) => parentId)
    const nodesBelow = (parent: string, path: string[]): TypeNode[] =>
      (children.get(parent) ?? []).map(({ id, typeName, industryCode = '' }) => {
        const namesFromTop = [...path, typeName]
        const child = children.has(id) ? nodesBelow(id, namesFromTop) : undefined
        return { [idField]: id, typeName, industryCode, namePath: namesFromTop.join(), child }
      })
    return nodesBelow('', [])
  }

  search(treeOf: string, idField: string, name: string) {
    const text = name.trim().toLowerCase()
    const matches = this.list(treeOf).filter(({ typeName }) => typeName.toLowerCase().includes(text))
    return matches.map(({ id, typeName }) => ({ [idField]: id, typeName }))
  }

  /** Returns all types above a type, from the top down, and then the type. Empty if it isn't in this tree. */
  path(treeOf: string, id: string): Stored<ArticleType>[] {
    const type = this.records.get(id)
    return type?.treeOf === treeOf ? [...this.path(treeOf, type.parentId), type] : []
  }

  /** Returns the ids of a type and all types below it, or of all types of an industry. */
  idsBelow(treeOf: string, { typeId = '', industryCode = '' }) {
    if (!typeId && !industryCode) return undefined
    const types = this.list(treeOf)
    const matches = new Set(
      types
        .filter(type => (typeId ? type.id === typeId : type.industryCode === industryCode))
        .map(({ id }) => id),
    )
    // Types are older than their subtypes, so one loop finds all.
    for (const { id, parentId } of types) if (matches.has(parentId)) matches.add(id)
    return [...matches]
  }
}
