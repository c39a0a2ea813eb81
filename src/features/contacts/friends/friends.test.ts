import { expect, it } from 'vitest'
import type { Friend } from '@/chat/client/types'
import { friendName, groupPanels, indexFriends, searchFriends } from './friends'
import { loadInitials } from './initials'

const friend = (nick: string, remark = ''): Friend => ({
  userID: `CG-${nick}`,
  remark,
  profile: { userID: `CG-${nick}`, nick, avatar: '' },
  groupList: [],
})

it('groups friends by the first letter of their name', async () => {
  const names = ['张伟', 'ivy', '李娜', '曾小贤', '123', 'Kim', '', '陈一诺', '路飞', '😀', '单丹']
  const friends = [...names.map(name => friend(name)), friend('王芳', '阿芳')]
  const index = indexFriends(friends, await loadInitials())
  expect(index.map(({ letter, list }) => `${letter} ${list.map(friendName)}`)).toEqual([
    'A 阿芳',
    'C 陈一诺',
    'I ivy',
    'K Kim',
    'L 李娜,路飞',
    'S 单丹',
    'Z 张伟,曾小贤',
    '# 123,,😀',
  ])
})

it.each([
  ['芳', ['阿芳']],
  ['王', ['阿芳']],
  ['伟', ['张伟']],
  ['x', []],
])('finds friends by remark or nick: %s', (text, found) => {
  expect(searchFriends([friend('张伟'), friend('王芳', '阿芳')], text).map(friendName)).toEqual(found)
})

it('counts all members of a group, but lists only friends', () => {
  const groups = [{ name: '同学', userIDList: ['CG-李娜', 'CG-gone', 'CG-张伟'] }]
  const [panel] = groupPanels(groups, [friend('张伟'), friend('王芳'), friend('李娜')])
  expect(panel).toMatchObject({ name: '同学', size: 3 })
  expect(panel.members.map(friendName)).toEqual(['张伟', '李娜'])
})
