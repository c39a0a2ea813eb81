import { expect, it } from 'vitest'
import { findUsers } from './findUsers'

const users = [
  { name: '赵子轩', pinyin: 'zhaozixuan', phonenumber: '13800000004' },
  { name: 'Zoe 138' },
  { nickName: '赵' },
  { name: '唐一鸣', remark: '海川小唐' },
]

it.each([
  ['赵', ['赵子轩']],
  ['zix', ['赵子轩']],
  ['138', ['赵子轩', 'Zoe 138']],
  [' 138', ['Zoe 138']],
  ['小唐', ['唐一鸣']],
  ['undefined', []],
])('"%s" finds %j', (text, names) => {
  expect(findUsers(users, text).map(({ name }) => name)).toEqual(names)
})
