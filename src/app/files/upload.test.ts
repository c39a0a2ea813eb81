import { beforeEach, expect, it, vi } from 'vitest'
import { extensionOf, uploadFile, uploadAll } from './upload'
import type { TransferState } from './TransferProgress.vue'

interface Notice {
  state: TransferState
  /** Called when the progress display is closed, also by the user. */
  onVnodeUnmounted: () => void
}

const phone = vi.hoisted(() => ({
  answers: [] as (string | Error)[],
  sent: [] as string[],
  toasts: [] as string[],
  notice: undefined as Notice | undefined,
}))
vi.mock('@/platform/files', () => ({
  async upload(_: string, file: File) {
    phone.sent.push(file.name)
    const answer = phone.answers.shift()
    if (answer instanceof Error) throw answer
    return answer
  },
}))
vi.mock('@/api/request', () => ({}))
vi.mock('../toasts', () => ({ sysToast: (text: string) => phone.toasts.push(text) }))
vi.mock('../navigation/overlay', () => ({
  showOverlay(_: unknown, notice: Notice) {
    phone.notice = notice
    return () => {
      phone.notice = undefined
      notice.onVnodeUnmounted()
    }
  },
}))
beforeEach(() => Object.assign(phone, { sent: [], toasts: [], notice: undefined }))

const stored = (data: string) => JSON.stringify({ code: 1000, data })
const file = (name: string, size = 1) => Object.defineProperty(new File([], name), 'size', { value: size })
const tooLarge = 2048 * 1024 * 1024 + 1

it.each([
  { name: 'refused by the server', answer: '{"code":1001,"msg":"类型不允许"}', text: '类型不允许' },
  { name: 'refused without a reason', answer: '{"code":1001}', text: '上传失败' },
  { name: 'answered with a page', answer: '<html>', text: '上传失败' },
  { name: 'broken off', answer: new Error('网络异常'), text: '上传失败' },
  { name: 'too large', size: tooLarge, sent: 0, text: '文件超过2048M' },
])('rejects an upload that is $name', async ({ answer = '', size, sent = 1, text }) => {
  phone.answers = [answer]
  await expect(uploadFile(file('a.pdf', size))).rejects.toThrow(text)
  expect(phone.sent).toHaveLength(sent)
})

const storeAll = (...names: string[]) =>
  uploadAll(
    names.map(name => file(name)),
    uploadFile,
  )

it('keeps files that were stored before a refusal, and uploads none after it', async () => {
  phone.answers = [stored('/files/1'), '{"code":1001,"msg":"空间不足"}', stored('/files/3')]
  expect(await storeAll('1', '2', '3')).toEqual(['/files/1'])
  expect(phone).toMatchObject({ sent: ['1', '2'], toasts: ['空间不足'], notice: undefined })
})

it.each([
  ['goes on where the line broke', (notice: Notice) => notice.state.retry!(), ['1', '2', '2'], 2],
  ['stops in silence', (notice: Notice) => notice.onVnodeUnmounted(), ['1', '2'], 1],
])('after a failed upload, %s if the user chooses so', async (_, answer, sent, count) => {
  phone.answers = [stored('/files/1'), new Error('网络异常'), stored('/files/2')]
  const run = storeAll('1', '2')
  await vi.waitFor(() => expect(phone.notice?.state.retry).toBeDefined())
  answer(phone.notice!)
  expect(await run).toHaveLength(count)
  expect(phone).toMatchObject({ sent, toasts: [], notice: undefined })
})

it.each([
  ['photo.JPG', 'image/jpeg', 'jpeg'],
  ['photo.PNG', '', 'PNG'],
  ['报告.final.docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', 'docx'],
  ['README', '', ''],
])('the extension of %s with type "%s" is "%s"', (name, type, extension) =>
  expect(extensionOf({ name, type })).toBe(extension),
)
