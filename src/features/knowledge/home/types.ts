import { getKnowledgeType, getMySpaceTyepTree } from '@/api/knowledge'

/** A type of articles, as the search panel shows it. */
export interface TypeNode {
  id: string
  name: string
  child?: TypeNode[]
}

/** Stands for every type. */
export const allTypes = 'all'

/** The form of a search as the server takes it. */
export const searchOf = <Form extends { typeId: string }>(form: Form) => ({
  ...form,
  typeId: form.typeId === allTypes ? '' : form.typeId,
})

/** A type tree whose ids have a name of their own. */
export const typeNodes = <Type extends { typeName: string; child?: Type[] }>(
  types: readonly Type[] | null | undefined,
  idOf: (type: Type) => string,
): TypeNode[] =>
  (types ?? []).map(type => ({ id: idOf(type), name: type.typeName, child: typeNodes(type.child, idOf) }))

export async function loadArticleTypes() {
  const answer = await getKnowledgeType()
  return answer && typeNodes(answer.data, type => type.repositoryTypeId)
}

/** Each space has its own. */
export async function loadSpaceTypes(spaceId: string) {
  const answer = await getMySpaceTyepTree(spaceId)
  return answer && typeNodes(answer.data, type => type.spaceTypeTypeId)
}

export const idsOf = (types: readonly TypeNode[]): string[] =>
  types.flatMap(({ id, child }) => [id, ...idsOf(child ?? [])])
