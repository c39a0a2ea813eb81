import { expect, it } from 'vitest'
import { fileForamt, isImg, isMp4, ossImgUrl, urlIsUrlPrefix } from './fileNames'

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
])('gives %j', (value, expected) => expect(value).toEqual(expected))
