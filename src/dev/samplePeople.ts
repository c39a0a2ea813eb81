import type { OrganizationNode } from '@/api/records/people'

const surnames = '赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨朱秦尤许何吕施张孔曹严华金魏陶姜'
const names = ['子轩', '一诺', '若溪', '俊杰', '雅婷', '思远', '可心', '文静', '嘉树', '远航', '小满', '明']

/** Creates a company with this many people in nested departments. */
export function sampleCompany(people = 60): OrganizationNode[] {
  const person = (index: number): OrganizationNode => {
    const name = surnames[index % surnames.length] + names[Math.floor(index / 7) % names.length]
    return { id: `u${index}`, name, type: 3, code: `CG-${index}`, userCode: `CG-${index}`, nickName: name }
  }
  const size = Math.ceil(people / 12)
  const department = (index: number): OrganizationNode => ({
    id: `d${index}`,
    name: `${['研发', '市场', '客户成功', '供应链'][index % 4]}${Math.floor(index / 4) + 1}组`,
    type: 2,
    code: `d${index}`,
    sysDeptInfo: Array.from({ length: size }, (_, place) => index * size + place)
      .filter(place => place < people)
      .map(person),
  })
  const area = (name: string, first: number): OrganizationNode => ({
    id: name,
    name,
    type: 2,
    code: name,
    sysDeptInfo: [0, 1, 2, 3].map(place => department(first + place)),
  })
  return [
    {
      id: 'c1',
      name: '晨光科技',
      type: 1,
      code: 'CG',
      sysDeptInfo: [area('总部', 0), area('华东大区', 4), area('西南大区', 8)],
    },
  ]
}
