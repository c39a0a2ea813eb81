import { readdirSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { openCompany } from '../testing'

const { as, app, services } = await openCompany()
const lin = as('linxm')
const store = (content: BlobPart, name: string) =>
  lin.upload('/storage/v1/uploadAvatar', new File([content], name), { flag: '1019' })

const picture =
  'iVBORw0KGgoAAAANSUhEUgAAAAMAAAACCAYAAACddGYaAAAAEUlEQVR4nGP8z8Dwn4GBgQEAEQMCAQnoLZIAAAAASUVORK5CYII='

it.each([
  {
    name: '照片.PNG',
    content: Buffer.from(picture, 'base64'),
    stored: /_3x2\.png$/,
    type: 'image/png',
    shown: 'inline',
  },
  { name: 'broken.png', content: 'text', stored: /[0-9a-f]{32}\.png$/, type: 'image/png', shown: 'inline' },
  {
    name: '../../../etc/报告.tar.pdf',
    stored: /[0-9a-f]{32}\.pdf$/,
    type: 'application/pdf',
    shown: 'inline',
  },
  {
    name: 'readme.txt',
    content: '第一行',
    stored: /\.txt$/,
    type: 'text/plain; charset=utf-8',
    shown: 'inline',
  },
  {
    name: 'from Windows.txt',
    content: Buffer.from('b5dad2bbd0d0', 'hex'),
    stored: /\.txt$/,
    type: 'text/plain; charset=gb18030',
    shown: 'inline',
  },
  { name: 'page.html', stored: /\.html$/, type: 'text/html', shown: 'attachment' },
  { name: 'drawing.svg', stored: /\.svg$/, type: 'image/svg+xml', shown: 'attachment' },
  { name: 'run.php', stored: /[0-9a-f]{32}$/, type: 'application/octet-stream', shown: 'attachment' },
  {
    name: 'empty',
    content: '',
    stored: /[0-9a-f]{32}$/,
    type: 'application/octet-stream',
    shown: 'attachment',
  },
])('stores $name and serves it as $shown', async ({ name, content = 'content', stored, type, shown }) => {
  const { code, data } = await store(content, name)
  expect(code).toBe(1000)
  expect(data).toMatch(/^\/files\/[0-9a-f]{32}/)
  expect(data).toMatch(stored)
  const file = await app.request(data)
  expect(file.headers.get('Content-Type')).toBe(type)
  expect(file.headers.get('Content-Disposition')).toBe(shown)
  expect(file.headers.get('X-Content-Type-Options')).toBe('nosniff')
  expect(Buffer.from(await file.arrayBuffer())).toEqual(Buffer.from(content))
})

it('serves a file at an address that ends with its name', async () => {
  const { data } = await store('content', '报价单.txt')
  const file = await app.request(`${data}/${encodeURIComponent('报价单 (1), 折扣5%.txt')}`)
  expect([file.status, await file.text()]).toEqual([200, 'content'])
})

it('sends parts of a file, so that players can seek', async () => {
  const { data } = await store('0123456789', 'voice.m4a')
  const part = await app.request(data, { headers: { Range: 'bytes=3-5' } })
  expect([part.status, await part.text(), part.headers.get('Content-Range')]).toEqual([
    206,
    '345',
    'bytes 3-5/10',
  ])
})

it('serves only stored files', async () => {
  for (const path of [
    '/files/..%2Fcompany.db',
    '/files/',
    '/files/%2e%2e/company.db',
    `/files/${'0'.repeat(32)}/..%2Fcompany.db`,
    `/files/${'0'.repeat(32)}`,
  ])
    expect((await app.request(path)).status, path).toBe(404)
})

it('accepts large forms only for uploads', async () => {
  const large = new File([new Uint8Array(5 * 1024 * 1024)], 'large.pdf')
  const lin = as('linxm')
  expect(await lin.upload('/im/topMsg/queryUnReadImTopMsg', large)).toMatchObject({ msg: '内容过大' })
  expect(await lin.upload('/storage/v1/uploadAvatar', large)).toMatchObject({ code: 1000 })
})

it('refuses a form without a file, an incomplete one, and one with a long text, and stores nothing', async () => {
  const before = readdirSync(services.filesFolder)
  const { token } = as('linxm')
  const forms = [
    '--x\r\nContent-Disposition: form-data; name="flag"\r\n\r\n1\r\n--x--\r\n',
    '--x\r\nContent-Disposition: form-data; name="file"; filename="a.txt"\r\n\r\nhalf',
    `--x\r\nContent-Disposition: form-data; name="flag"\r\n\r\n${'书'.repeat(2000)}\r\n` +
      '--x\r\nContent-Disposition: form-data; name="file"; filename="a.txt"\r\n\r\nwhole\r\n--x--\r\n',
  ]
  for (const body of forms) {
    const answer = await app.request('/api/storage/v1/uploadAvatar', {
      method: 'POST',
      headers: { Authorization: token, 'Content-Type': 'multipart/form-data; boundary=x' },
      body,
    })
    expect(await answer.json()).toMatchObject({ code: 1001 })
  }
  expect(readdirSync(services.filesFolder)).toEqual(before)
})

it('refuses an upload at once if the disk has no space for it', { timeout: 60_000 }, async () => {
  const { filesFolder } = services
  services.filesFolder = '/missing'
  expect((await store('x'.repeat(5_000_000), '视频.mp4')).msg).toBe('上传失败，请重试！')
  services.filesFolder = filesFolder
})

it('keeps no file of an upload that could not be saved', async () => {
  const before = readdirSync(services.filesFolder)
  const exec = services.db.exec.bind(services.db)
  const disk = vi.spyOn(services.db, 'exec').mockImplementation(sql => {
    if (sql === 'commit') throw Object.assign(new Error('full'), { code: 'SQLITE_FULL' })
    return exec(sql)
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  expect((await store('content', '视频.mp4')).code).toBe(500)
  disk.mockRestore()
  expect(readdirSync(services.filesFolder)).toEqual(before)
})
