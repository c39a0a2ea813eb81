import { expect, it } from 'vitest'
import { attachmentsOf, fileActions, fileAddress, fileInfo, splitFileName } from './attachments'

it.each([
  [
    { type: 'docx', pkid: 7, url: 'a.pdf?id=1' },
    { type: 'docx', pkid: 7 },
  ],
  [{ url: 'files/plan.v2.docx?type=1&id=99' }, { type: 'docx', pkid: '99' }],
  [{ url: 'files/plan.docx' }, { type: 'docx', pkid: undefined }],
])('type and id of %j', (file, info) => expect(fileInfo(file)).toEqual(info))

const megabytes = 1024 * 1024
it.each([
  ['docx', 1, 44 * megabytes, { edit: true, preview: true }],
  ['docx', 1, 50 * megabytes, { edit: false, preview: false }],
  ['docx', undefined, 0, { edit: false, preview: true }],
  ['mp4', 1, 500 * megabytes, { edit: false, preview: true }],
])('actions for %s with id %s and %d bytes', (type, pkid, size, actions) =>
  expect(fileActions({ uid: 1, name: 'x', url: 'x', type, pkid, size })).toEqual(actions),
)

it.each([
  [{ name: '年度.方案.docx', type: 'docx' }, '年度.方案', '.docx'],
  [{ name: '%E6%96%B9%E6%A1%88.pdf?x=1' }, '方案', '.pdf'],
  [{ name: '方案.pdf?x=1.2' }, '方案', '.pdf'],
  [{ name: '100%.txt' }, '100%', '.txt'],
  [{ name: '行吗?.docx', type: 'docx' }, '行吗?', '.docx'],
  [{ name: 'README' }, 'README', ''],
  [{ name: '行吗?' }, '行吗?', ''],
])('splits the name of %j', (file, name, extension) =>
  expect(splitFileName(file)).toEqual({ name, extension }),
)

it.each([
  ['[{"name":"a"}]', 1],
  ['{}', 0],
  ['not JSON', 0],
  ['[{"name":"a","url":"https://elsewhere/a.png"},{"name":"b","url":"//elsewhere/a.png"}]', 0],
  ['[{"name":"a","url":"https://here/files/b96568839d2131fabf1ebc8a2310313f.png"}]', 1],
  [null, 0],
])('%s has %d attachments', (value, length) => expect(attachmentsOf(value)).toHaveLength(length))

const stored = '/files/b96568839d2131fabf1ebc8a2310313f_10x10.png'
it.each([
  [stored, `http://here${stored}`],
  [`http://there:5180${stored}`, `http://here${stored}`],
  ['https://elsewhere/files/a.png', 'https://elsewhere/files/a.png'],
])('loads %s from %s', (url, address) => expect(fileAddress({ url }, 'http://here')).toBe(address))
