import type { UniversityType } from '@/api/records/university'
import { getIndustryListApi, getUniversityTypeTreeApi } from '@/api/university'
import { allTypes, typeNodes, type TypeNode } from '@/features/knowledge/home/types'

/** The types of classes below their industries, whose own keys are their code and "-". */
export async function loadClassTypes(
  keyOf: (type: UniversityType) => string,
): Promise<TypeNode[] | undefined> {
  const [industries, types] = await Promise.all([
    getIndustryListApi(),
    getUniversityTypeTreeApi({ isShield: 0 }),
  ])
  const typesOf = (industry: string) => types?.data.filter(({ industryCode }) => industryCode === industry)
  return (
    types &&
    industries?.data.map(({ industryCode, industryName: name }) => ({
      id: `${industryCode}-`,
      name,
      child: typeNodes(typesOf(industryCode), keyOf),
    }))
  )
}

/** The form of a search for classes as the server takes it. */
export function classSearch<Form extends { typeId: string }>(form: Form) {
  const universityTypeId = form.typeId === allTypes ? '-' : form.typeId
  const [industryCode, typeId] = universityTypeId.split('-')
  return { ...form, universityTypeId, industryCode, typeId }
}
