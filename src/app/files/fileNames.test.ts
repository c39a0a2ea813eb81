import { expect, it } from 'vitest'
import { nameAndType, isPictureName, isVideoName, pictureAddress, withPrefix } from './fileNames'

it.each([
  ['photo.PNG', 'picture'],
  ['a.png?x=1', 'picture'],
  ['https://files/a.jpeg!small', 'picture'],
  ['drawing.DXF', 'other'],
  ['clip.MOV', 'video'],
  ['information.pdf', 'other'],
  ['notes.txt', 'other'],
  ['my.png.zip', 'other'],
  ['', 'other'],
])('classifies "%s" as %s', (name, kind) =>
  expect(isPictureName(name) ? 'picture' : isVideoName(name) ? 'video' : 'other').toBe(kind),
)

it.each([
  [nameAndType({ name: 'report.final.pdf' }).fileType, 'final.pdf'],
  [nameAndType({ name: 'a.docx?v=1' }).fileType, 'docx'],
  [pictureAddress('//cdn/x.png'), '//cdn/x.png'],
  [pictureAddress('https://cdn/x.png'), 'https://cdn/x.png'],
  [withPrefix('https://a/', 'files/1.png'), 'https://a/files/1.png'],
  [withPrefix('https://a/', 'https://a/files/1.png'), 'https://a/files/1.png'],
  [withPrefix('https://a/', 'javascript:x//https://a/1.zip'), 'https://a/javascript:x//https://a/1.zip'],
  [withPrefix('https://a/', 'https://b/1.png'), 'https://b/1.png'],
])('finds file types and completes addresses: %j', (value, expected) => expect(value).toEqual(expected))
