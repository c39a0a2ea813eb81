import { expect, test } from 'vitest'
import { localCardInfo } from './cardInfo'

test('a card begins with the remark, since the dialog that changes it does too', () => {
  const users = [{ code: 'chen', name: '陈一诺', remark: '小陈' }]
  expect(localCardInfo('chen', [], users)).toMatchObject({ nick: '陈一诺', remark: '小陈' })
})
