import { getKnowledgeType, getMySpaceTyepTree } from '@/api/knowledge'

/** A type of articles, or a department or company, to choose from. */
export interface TypeNode {
  id: string
  name: string
  child?: TypeNode[]
}

export const allTypes = 'all'

export const toSearchQuery = <Form extends { typeId: string }>(form: Form) => ({
  ...form,
  typeId: form.typeId === allTypes ? '' : form.typeId,
})

/** `idOf` returns the id, which has a different name in each kind of tree. */
export const toTypeNodes = <Type extends { typeName: string; child?: Type[] }>(
  types: readonly Type[] | null | undefined,
  idOf: (type: Type) => string,
): TypeNode[] =>
  (types ?? []).map(type => ({ id: idOf(type), name: type.typeName, child: toTypeNodes(type.child, idOf) }))

export async function loadArticleTypes() {
  const answer = await getKnowledgeType()
  return answer && toTypeNodes(answer.data, type => type.repositoryTypeId)
}

export async function loadSpaceTypes(spaceId: string) {
  const answer = await getMySpaceTyepTree(spaceId)
  return answer && toTypeNodes(answer.data, type => type.spaceTypeTypeId)
}

export const idsOf = (types: readonly TypeNode[]): string[] =>
  types.flatMap(({ id, child }) => [id, ...idsOf(child ?? [])])
