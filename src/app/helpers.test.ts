import { afterEach, expect, it, vi } from 'vitest'
import {
  formatCommentTime,
  formatTimer,
  getDataZ,
  getWeek,
  isBeforeDay,
  formatDate,
  transformDate,
  transformDay,
} from './dates'
import { fileForamt, isImg, isMp4, ossImgUrl, urlIsUrlPrefix } from './fileNames'
import { debounce, throttle } from './timing'
import { fileJson, foramtDict, idToIds } from './values'

afterEach(() => vi.useRealTimers())

const moment = new Date(2024, 2, 5, 8, 7, 9, 45)

it('writes a moment in every form', () => {
  expect(transformDate(moment)).toMatchObject({
    timeStamp: moment.getTime(),
    MN: 2,
    q: '01',
    S: '45',
    yyMMddHHmmss: '2024-03-05 08:07:09',
    zhYMd: '24年3月5日',
    zhdHHmm: '5日 08:07',
    zhyyMMddHHmmss: '2024年03月05日 08:07:09',
  })
  expect(transformDate('2024-11-30', '/')).toMatchObject({
    yyMMdd: '2024/11/30',
    MMdd: '11-30',
    q: '04',
    h: 0,
  })
  expect(transformDate(moment, '').yyMM).toBe('2024-03')
})

it.each([
  [formatDate(moment, 'YYYY-MM-DD hh:mm'), '2024-03-05 08:07'],
  [formatDate('2024-03-05 15:00', 'hh:mm:ss'), '15:00:00'],
  [formatDate(''), ''],
  [formatTimer(0), '--'],
  [formatTimer(''), '--'],
  [formatTimer('no date'), '--'],
  [formatTimer('2024-3-5'), '2024-03-05'],
  [formatTimer('2024-03'), '2024-03-01'],
  [formatTimer('2024-02-29 24:00:00', true), '2024-03-01 00:00:00'],
  [String(transformDate('2024-03-05 08:07:09.045').timeStamp), String(moment.getTime())],
  [formatTimer(moment, true), '2024-03-05 08:07:09'],
  [transformDay(90061000), '1天1时1分1秒'],
  [transformDay(-5), '0天0时0分0秒'],
  [getWeek('2024-03-10').label + getWeek('2024-03-10').value, '星期日7'],
  [formatCommentTime('2024-03-05 00:01', moment), '今天 00:01'],
  [formatCommentTime('2024-03-04 23:59', moment), '昨天 23:59'],
  [formatCommentTime('2024-03-06 09:00', moment), '2024-03-06 09:00'],
  [String(isBeforeDay('2024-03-03', 2, moment)), 'true'],
  [getDataZ('2024-01-02', moment), '1月2日'],
  [getDataZ('2023-12-31', moment), '2023/12/31'],
])('writes %s', (text, expected) => expect(text).toBe(expected))

it.each([
  ['photo.PNG', 'picture'],
  ['a.png?x=1', 'picture'],
  ['https://files/a.jpeg!small', 'picture'],
  ['x.WMF', 'picture'],
  ['clip.MOV', 'video'],
  ['information.pdf', 'other'],
  ['notes.txt', 'other'],
  ['my.png.zip', 'other'],
  ['', 'other'],
])('takes "%s" for a %s', (name, kind) =>
  expect(isImg(name) ? 'picture' : isMp4(name) ? 'video' : 'other').toBe(kind),
)

it.each([
  [fileForamt({ name: 'report.final.pdf' }).fileType, 'final.pdf'],
  [fileForamt({ name: 'a.docx?v=1' }).fileType, 'docx'],
  [ossImgUrl('//cdn/x.png'), '//cdn/x.png'],
  [ossImgUrl('https://cdn/x.png'), 'https://cdn/x.png'],
  [urlIsUrlPrefix('https://a/', 'files/1.png'), 'https://a/files/1.png'],
  [urlIsUrlPrefix('https://a/', 'https://a/files/1.png'), 'https://a/files/1.png'],
  [urlIsUrlPrefix('https://a/', 'javascript:x//https://a/1.zip'), 'https://a/javascript:x//https://a/1.zip'],
  [urlIsUrlPrefix('https://a/', 'https://b/1.png'), 'https://b/1.png'],
  [foramtDict([{ value: 1, label: 'A' }], '1'), 'A'],
  [foramtDict([{ value: 0, label: 'A' }], ''), ''],
  [foramtDict([{ id: 2 }], 2, { status: 'id', label: 'name' }), ''],
  [fileJson([]), '[]'],
  [fileJson(''), null],
  [fileJson('kept'), 'kept'],
  [fileJson('[1]', 'parse'), [1]],
  [fileJson('{half', 'parse'), null],
])('gives %j', (value, expected) => expect(value).toEqual(expected))

it('finds the first way to an id', () => {
  const tree = [
    { id: 1, name: 'A', child: [{ id: 2, name: 'B', child: [] }] },
    { id: 3, name: 'C', child: [{ id: 2, name: 'D' }] },
  ]
  expect(idToIds(2, tree)).toMatchObject({ ids: [1, 2], nameList: ['A', 'B'] })
  expect(idToIds('2', tree)).toEqual({ ids: [], nameList: [], list: [] })
})

it('keeps the last call of a burst', () => {
  vi.useFakeTimers()
  const calls: string[] = []
  const throttled = throttle((text: string) => calls.push(`throttled ${text}`), 100)
  const debounced = debounce((text: string) => calls.push(`debounced ${text}`), 100)
  for (const text of ['a', 'ab', 'abc']) {
    throttled(text)
    debounced(text)
    vi.advanceTimersByTime(20)
  }
  expect(calls).toEqual(['throttled a'])
  vi.advanceTimersByTime(500)
  expect(calls).toEqual(['throttled a', 'throttled abc', 'debounced abc'])
})
