import type { Industry, UniversityType } from '@/api/records/university'
import { allTypes, typeNodes, type TypeNode } from '@/features/knowledge/home/types'

/** The types of classes below their industries. Each key is the industry's code, "-" and the type's id, if any. */
export const typesByIndustry = (
  industries: readonly Industry[],
  types: readonly UniversityType[],
): TypeNode[] =>
  industries.map(({ industryCode: code, industryName: name }) => ({
    id: `${code}-`,
    name,
    child: typeNodes(
      types.filter(({ industryCode }) => industryCode === code),
      ({ universityTypeId }) => `${code}-${universityTypeId}`,
    ),
  }))

/** The form of a search for classes as the server takes it. */
export function classSearch<Form extends { typeId: string }>(form: Form) {
  const universityTypeId = form.typeId === allTypes ? '-' : form.typeId
  const [industryCode, typeId] = universityTypeId.split('-')
  return { ...form, universityTypeId, industryCode, typeId }
}
