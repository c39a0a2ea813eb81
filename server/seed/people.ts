import type { People } from '../people'
import type { Sessions } from '../sessions'
import { samplePassword } from '../settings'
import { changePassword, verifyPasswordSync, hashPasswordSync } from '../sign-in/passwords'

interface Sample {
  name: string
  userName: string
  post: string
  /** Undefined for visitors. */
  department?: string
  superior?: string
  /** The colleague whose share code brought the visitor. */
  sharedBy?: string
}

const samples = [
  {
    companyCode: 'CG',
    companyName: '晨光科技',
    industry: '软件和信息技术服务',
    /** Names of each department and its parent. */
    departments: [
      ['总经办'],
      ['研发中心'],
      ['客户端组', '研发中心'],
      ['服务端组', '研发中心'],
      ['市场部'],
      ['人事行政部'],
    ],
    people: [
      { name: '周明远', userName: 'zhoumy', post: '总经理', department: '总经办' },
      { name: '林小满', userName: 'linxm', post: '研发总监', department: '研发中心', superior: '周明远' },
      {
        name: '陈一诺',
        userName: 'chenyn',
        post: '客户端工程师',
        department: '客户端组',
        superior: '林小满',
      },
      {
        name: '赵子轩',
        userName: 'zhaozx',
        post: '客户端工程师',
        department: '客户端组',
        superior: '林小满',
      },
      { name: '孙若溪', userName: 'sunrx', post: '服务端工程师', department: '服务端组', superior: '林小满' },
      { name: '吴俊杰', userName: 'wujj', post: '测试工程师', department: '服务端组', superior: '林小满' },
      { name: '黄雅婷', userName: 'huangyt', post: '市场经理', department: '市场部', superior: '周明远' },
      { name: '刘思远', userName: 'liusy', post: '客户经理', department: '市场部', superior: '黄雅婷' },
      { name: '郑可心', userName: 'zhengkx', post: '客户经理', department: '市场部', superior: '黄雅婷' },
      { name: '马文静', userName: 'mawj', post: '人事主管', department: '人事行政部', superior: '周明远' },
      { name: '何嘉树', userName: 'hejs', post: '行政专员', department: '人事行政部', superior: '马文静' },
      { name: '高远航', userName: 'gaoyh', post: '财务主管', department: '总经办', superior: '周明远' },
      { name: '陆思齐', userName: 'lusq', post: '启明医疗采购', sharedBy: '林小满' },
      { name: '沈悦', userName: 'shenyue', post: '合作律师' },
    ] as Sample[],
  },
  {
    companyCode: 'HC',
    companyName: '海川商贸',
    industry: '批发和零售业',
    departments: [['总经办'], ['采购部'], ['华东组', '采购部'], ['仓储部']],
    people: [
      { name: '徐海川', userName: 'xuhc', post: '总经理', department: '总经办' },
      { name: '林小满', userName: 'linxm.hc', post: '技术顾问', department: '总经办', superior: '徐海川' },
      { name: '宋佳宁', userName: 'songjn', post: '采购经理', department: '采购部', superior: '徐海川' },
      { name: '唐一鸣', userName: 'tangym', post: '采购专员', department: '华东组', superior: '宋佳宁' },
      { name: '韩雪', userName: 'hanxue', post: '仓储主管', department: '仓储部', superior: '徐海川' },
    ] as Sample[],
  },
  {
    companyCode: 'MV',
    companyName: 'Morvanta 服务中心',
    industry: '软件和信息技术服务',
    departments: [['客户服务部']],
    people: [
      { name: '客服小莫', userName: 'xiaomo', post: '在线客服', department: '客户服务部' },
      { name: '技术支持小凡', userName: 'xiaofan', post: '技术支持', department: '客户服务部' },
    ] as Sample[],
  },
]

/**
 * Creates two companies that share a person, and the one that supports the app's users. Phone numbers count up from
 * 13800000001 in the order of the list.
 */
export function seedPeople(people: People, password: string) {
  const hashed = hashPasswordSync(password)
  const personIds = new Map<string, string>()
  for (const { departments, people: staff, ...company } of samples) {
    const companyId = people.companies.insert(company, { companyId: '' }).id
    const scope = { companyId }
    const departmentIds = new Map<string, string>()
    for (const [name, parent] of departments)
      departmentIds.set(
        name,
        people.departments.insert({ name, parentId: departmentIds.get(parent) }, scope).id,
      )
    const userIds = new Map<string, string>()
    for (const { name, userName, post, department, superior, sharedBy } of staff) {
      if (!personIds.has(name)) {
        const phonenumber = String(13800000001 + personIds.size)
        personIds.set(
          name,
          people.persons.insert({ name, phonenumber, avatar: '', password: hashed }, { companyId: '' }).id,
        )
      }
      const account = {
        personId: personIds.get(name)!,
        userName,
        nickName: name,
        deptId: department ? departmentIds.get(department)! : '',
        visitor: !department || undefined,
        postName: post,
        superiorId: superior && userIds.get(superior),
        sharedBy: sharedBy && userIds.get(sharedBy),
      }
      userIds.set(name, people.accounts.insert(account, scope).id)
    }
  }
}

/** Replaces the password of all sample people who still have the one from the README. */
export function replaceSamplePassword(services: { people: People; sessions: Sessions }, password: string) {
  const { accounts, persons } = services.people
  const userName = samples.flatMap(({ people }) => people.map(({ userName }) => userName))
  const personIds = new Set(accounts.list({ where: { userName } }).map(({ personId }) => personId))
  const staff = persons.getMany([...personIds])
  const former = [...new Set(staff.map(({ password }) => password))].filter(hashed =>
    verifyPasswordSync(samplePassword, hashed),
  )
  if (!former.length) return
  const hashed = hashPasswordSync(password)
  for (const { id } of staff.filter(({ password }) => former.includes(password)))
    changePassword(services, id, hashed)
}
