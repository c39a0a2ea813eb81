import type { Services } from '../server/services'

export const newStaffCount = 2000

/** Adds 2,000 people to the marketing department of the sample company: 新同事1 and so on. */
export function addStaff({ people, db }: Services) {
  const chief = people.accounts.find({ where: { userName: 'huangyt' } })!
  db.transaction(() => {
    for (let number = 1; number <= newStaffCount; number++) {
      const name = `新同事${number}`
      const phonenumber = `139${String(number).padStart(8, '0')}`
      const { id } = people.persons.insert({ name, phonenumber, avatar: '', password: '' }, { companyId: '' })
      people.accounts.insert(
        {
          personId: id,
          userName: `new${number}`,
          nickName: name,
          deptId: chief.deptId,
          postName: '客户经理',
        },
        { companyId: chief.companyId },
      )
    }
  })()
}

/** Returns the ids of the first new people, in the order of their numbers. */
export const idsOfStaff = ({ people }: Services, count: number) =>
  people.accounts.ids({
    where: { nickName: Array.from({ length: count }, (_, index) => `新同事${index + 1}`) },
    isOldestFirst: true,
  })
