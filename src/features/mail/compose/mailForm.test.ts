import { expect, it } from 'vitest'
import type { EmailInfo } from '@/api/records/mail'
import { bareAddress, hasAddress, isBareAddress, splitAddresses } from '@/app/formatting/mailAddresses'
import { paths } from '../../../../server/http/fields'
import { formatAttachments, parseAttachments } from '../attachments'
import { QuotedHeader, splitSections } from './quotedHeader'
import { mailToForm } from './mailForm'

const mail = {
  emailUserId: '7',
  subject: '报价 <b>',
  fromAddr: '林小满 <lin@a.example>',
  receiveAddr: 'a@a.example,b@a.example',
  carbonAddr: 'c@a.example',
  sendDate: '2025-03-05 08:00:00',
  content: '<p>正文</p>',
  attachment: 'http://here/files/1.pdf',
} as EmailInfo

it('escapes quoted headers, and marks missing fields', () => {
  const header = new QuotedHeader({ ...mail, subject: '<img src=x> & co' }).getHtmlStr()
  expect(header).toContain('&lt;img src=x&gt; &amp; co')
  expect(header).toContain('林小满 &lt;lin@a.example&gt;')
  const empty = new QuotedHeader({ subject: '' }).getHtmlStr()
  expect(empty.match(/未填写/g)).toHaveLength(3)
  expect(empty).toContain('暂无时间')
})

it('fills in answers, forwards and mails that are edited again', () => {
  const header = new QuotedHeader(mail).getHtmlStr()
  const answer = { emailUserId: '7', subject: '回复-报价 <b>', content: '', carbonAddr: '' }
  const reply = mailToForm(mail, 'reply')
  expect(reply).toMatchObject({ form: { ...answer, receiveAddr: 'lin@a.example' }, quoted: header })
  const forward = mailToForm(mail, 'relay')
  expect(forward).toMatchObject({ form: { ...answer, receiveAddr: '' }, quoted: `${header}<p>正文</p>` })
  expect(forward.form.attachment).toHaveLength(1)

  const { subject, receiveAddr, carbonAddr } = mail
  const again = mailToForm({ ...mail, content: `<p>我的话</p>${forward.quoted}` }, 'reRdit')
  expect(again).toMatchObject({
    form: { subject, receiveAddr, carbonAddr, content: '<p>我的话</p>' },
    quoted: forward.quoted,
  })
})

it.each([
  ['lin@a.com', true],
  ['林小满 <lin@a.example>', true],
  ['lin@my-company.example', true],
  ['lin@Mail.163.COM', true],
  ['写给 lin@a.comX', true],
  ['lin', false],
  ['lin@a', false],
  ['@a.com', false],
])('finds an address in %s: %s', (text, holds) => expect(hasAddress(text)).toBe(holds))

it('splits typed addresses', () => {
  expect(splitAddresses(' a@a.com，林 <b@a.com>；c@a.com; ,')).toEqual(['a@a.com', '林 <b@a.com>', 'c@a.com'])
  expect(['林 <b@a.com>', 'b@a.com', 'b@a.com>'].map(bareAddress)).toEqual(Array(3).fill('b@a.com'))
  expect(['b@a.com', '林 <b@a.com>', 'a@a.com,b@a.com'].map(isBareAddress)).toEqual([true, false, false])
})

it('keeps file names', () => {
  const stored = (ending: string) => `/files/${'a'.repeat(32)}${ending}`
  const files = [
    [stored('.xlsx'), '预算, 100%#1.xlsx', 'xlsx'],
    [stored('.jpg'), '展位.JPG', 'JPG'],
    [stored(''), 'README', ''],
    ['/folders/12', '展台资料', ''],
  ].map(([url, name, type], uid) => ({ uid, url, name, type }))
  const text = paths.parse(formatAttachments(files))
  const received = text.replaceAll('/f', 'http://10.0.0.1:80/f')
  expect(parseAttachments(received)).toEqual(files)
  expect(parseAttachments(paths.parse(formatAttachments(parseAttachments(received))))).toEqual(files)
})

it.each([
  ['', []],
  ['https://a.com/files/1.pdf,http://10.0.0.1:80/files/2', ['附件0.pdf', '附件1']],
  ['http://a.com/files/1.pdf/合同', ['合同.pdf']],
])('names the files of "%s": %j', (attachment, names) =>
  expect(parseAttachments(attachment).map(({ name }) => name)).toEqual(names),
)

it('splits a mail before and after each quoted header', () => {
  const header = new QuotedHeader(mail).getHtmlStr()
  const foreign = '<style>.email-show-e { display: none }</style>优惠'
  expect(splitSections(`请看${header}${foreign}${header}`)).toEqual(['请看', header, foreign, header])
  expect(splitSections(header.slice(0, 200))).toEqual([header.slice(0, 200)])
})
