// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { getGroupId, getTopMsgList } from './chat'
import { getTypeList } from './crm'
import { dataList } from './dictionaries'
import { addEmailAccount } from './email'
import { knowleDelete } from './knowledge'
import { getUserListByNicename, toAddFriend } from './people'
import { http } from './request'
import { defaultLogin, sendCode } from './session'
import { getDetailsApi, getUniversityTypeTreeApi, queryExpertUserApi } from './university'
import { addOrEdit, getWorkOrderStatusNub, keyPointsChange } from './workOrder'

const sent: string[] = []
beforeEach(() => {
  sent.length = 0
  vi.stubGlobal('fetch', async (url: string, { method, body = '' }: RequestInit) => {
    sent.push(`${method} ${new URL(url).href.replace(/.*\/api\//, '/')} ${body}`.trim())
    return Response.json({ code: 1000, data: 'found' })
  })
})

it.each([
  ['a query', () => sendCode({ phoneNumber: '138' }), 'GET /getSmsCode?phoneNumber=138'],
  [
    'a list in a query',
    () => getWorkOrderStatusNub({ typeArray: [1, 3] }),
    'GET /workOrder/getWorkOrderStatisticsForStatus?typeArray=1%2C3',
  ],
  ['a fixed query', () => dataList(), 'GET /system/dict/data/list?dictType=job_tag'],
  ['a body', () => toAddFriend(['CG-1', 'CG-2']), 'POST /config/v1/addUserFriend ["CG-1","CG-2"]'],
  ['no body', () => getGroupId(), 'POST /im/group/getGroupId {}'],
  [
    'a form',
    () => getTopMsgList({ topType: 1, imId: '@TGS#1' }),
    'POST /im/topMsg/queryUnReadImTopMsg topType=1&imId=%40TGS%231',
  ],
  ['ids in the path', () => knowleDelete(['1', '2']), 'DELETE /repository/v2/delRepository/1,2 {}'],
  ['text in the path', () => getUserListByNicename('a/b'), 'GET /sys/user/v1/getUserListByNicename/a%2Fb'],
  ['a default segment', () => getDetailsApi('5'), 'GET /university/getInfoById/5/0'],
  [
    'a query beside an empty body',
    () => queryExpertUserApi({ userId: '5' }),
    'POST /universityExpert/queryExpertUser?userId=5 {}',
  ],
  ['a new record', () => addOrEdit({ workOrderId: '' }), 'POST /workOrder/insertByAddBo {"workOrderId":""}'],
  [
    'a changed record',
    () => addOrEdit({ workOrderId: 7 }),
    'PUT /workOrder/updateByWorkOrder {"workOrderId":7}',
  ],
  ['the default method', () => addEmailAccount({}), 'POST /email/emailUser {}'],
  ['a chosen method', () => addEmailAccount({}, 'PUT'), 'PUT /email/emailUser {}'],
  [
    'a mark',
    () => keyPointsChange({ isEmphasis: '1', workOrderDetailId: '7' }),
    'PUT /workOrder/markEmphasis/7 {}',
  ],
  ['no mark', () => keyPointsChange({ workOrderDetailId: '7' }), 'PUT /workOrder/deEmphasis/7 {}'],
  ['hidden types', () => getUniversityTypeTreeApi({ isShield: '0' }), 'GET /university/universityTypeTree/0'],
  ['types', () => getUniversityTypeTreeApi(), 'GET /university/universityTypeTree/1'],
  ['customer types', () => getTypeList({ type: 1 }), 'GET /tCustomerType/getTCustomerType?type=1'],
])('sends %s', async (_, call, request) => {
  await call()
  expect(sent).toEqual([request])
})

it('signs in as a guest only if the build has a guest account', async () => {
  expect(await defaultLogin()).toBeUndefined()
  expect(sent).toEqual([])
})

it('passes the data of a response to the callback', async () => {
  expect(await new Promise(success => http.get('/attendance/clock/count', {}, success))).toBe('found')
})
