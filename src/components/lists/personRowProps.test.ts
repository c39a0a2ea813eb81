import { expect, it } from 'vitest'
import { personRowProps, type ListedPerson, type PeopleListKind } from './personRowProps'

it.each<[PeopleListKind, ListedPerson & { realName?: string }, string, string?]>([
  ['chat', { remark: '老王', profile: { nick: '王伟' } }, '老王'],
  ['chat', { remark: '', profile: { nick: '王伟' }, nickName: 'ww' }, '王伟'],
  ['chat', { profile: {}, nickName: 'ww' }, 'ww'],
  ['frequent', { remark: '', userProfile: { nick: '王伟' } }, '王伟'],
  ['plain', { nickName: '', name: '王伟' }, '王伟'],
  ['plain', { realName: '王伟', nickName: 'ww' }, '王伟', 'realName'],
])('name in a %s row for %o', (kind, person, name, nameKey) => {
  expect(personRowProps(person, kind, nameKey).name).toBe(name)
})
