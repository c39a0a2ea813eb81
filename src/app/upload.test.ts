import { beforeEach, expect, it, vi } from 'vitest'
import { extensionOf, storeFile, storeInTurn } from './upload'

const phone = vi.hoisted(() => ({
  answers: [] as (string | Error)[],
  sent: [] as string[],
  shown: [] as string[],
}))
vi.mock('@/platform/files', () => ({
  async upload(_: string, file: File, { onProgress }: { onProgress?: (part: number) => void }) {
    phone.sent.push(file.name)
    onProgress?.(0.5)
    const answer = phone.answers.shift()
    if (answer instanceof Error) throw answer
    return answer
  },
}))
vi.mock('@/stores/root', () => ({ useRootStore: () => ({ token: 'token' }) }))
vi.mock('@/api/request', () => ({ sessionExpired() {} }))
vi.mock('./notices', () => ({
  showLoading: (text: string) => phone.shown.push(text),
  hideLoading: () => phone.shown.push('hidden'),
  sysToast: (text: string) => phone.shown.push(text),
}))
beforeEach(() => {
  phone.sent = []
  phone.shown = []
})

const stored = (data: string) => JSON.stringify({ code: 1000, data })
const file = (name: string, size = 1) => Object.defineProperty(new File([], name), 'size', { value: size })
const tooLarge = 2048 * 1024 * 1024 + 1

it.each([
  { name: 'refused by the server', answer: '{"code":1001,"msg":"类型不允许"}', text: '类型不允许' },
  { name: 'refused without a reason', answer: '{"code":1001}', text: '上传失败' },
  { name: 'answered with a page', answer: '<html>', text: '上传失败' },
  { name: 'broken off', answer: new Error('网络异常'), text: '上传失败' },
  { name: 'too large', size: tooLarge, sent: 0, text: '文件超过2048M' },
])('a file $name is not taken for stored', async ({ answer = '', size, sent = 1, text }) => {
  phone.answers = [answer]
  await expect(storeFile(file('a.pdf', size))).rejects.toThrow(text)
  expect(phone.sent).toHaveLength(sent)
})

it('keeps what was stored before a failure, and sends nothing after it', async () => {
  phone.answers = [stored('/files/1'), '{"code":1001,"msg":"空间不足"}', stored('/files/3')]
  const files = ['1', '2', '3'].map(name => file(name))
  expect(await storeInTurn(files, (file, onProgress) => storeFile(file, { onProgress }))).toEqual([
    '/files/1',
  ])
  expect(phone.sent).toEqual(['1', '2'])
  expect(phone.shown).toEqual(['上传中...', '上传中... 16%', '上传中... 50%', 'hidden', '空间不足'])
})

it.each([
  ['photo.JPG', 'image/jpeg', 'jpeg'],
  ['photo.PNG', '', 'PNG'],
  ['报告.final.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'docx'],
  ['README', '', ''],
])('%s of type "%s" is a "%s"', (name, type, extension) =>
  expect(extensionOf({ name, type })).toBe(extension),
)
