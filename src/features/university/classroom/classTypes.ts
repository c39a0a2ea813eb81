import type { UniversityType } from '@/api/records/university'
import { getIndustryListApi, getUniversityTypeTreeApi } from '@/api/university'
import { allTypes, toTypeNodes, type TypeNode } from '@/features/knowledge/home/articleTypes'

/** Types of university classes, grouped by industry. The id of an industry is its code and "-". */
export async function loadClassTypes(
  keyOf: (type: UniversityType) => string,
): Promise<TypeNode[] | undefined> {
  const [industries, types] = await Promise.all([
    getIndustryListApi(),
    getUniversityTypeTreeApi({ isShield: 0 }),
  ])
  const typesOfIndustry = (industry: string) =>
    types?.data.filter(({ industryCode }) => industryCode === industry)
  return (
    types &&
    industries?.data.map(({ industryCode, industryName: name }) => ({
      id: `${industryCode}-`,
      name,
      child: toTypeNodes(typesOfIndustry(industryCode), keyOf),
    }))
  )
}

export function toClassSearchQuery<Form extends { typeId: string }>(form: Form) {
  const universityTypeId = form.typeId === allTypes ? '-' : form.typeId
  const [industryCode, typeId] = universityTypeId.split('-')
  return { ...form, universityTypeId, industryCode, typeId }
}
