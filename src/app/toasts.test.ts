import { beforeEach, expect, it, vi } from 'vitest'
import { hideLoading, toastInTurn, showLoading, sysToast } from './toasts'

const shown = vi.hoisted(() => [] as string[])
vi.mock('./vantToasts', () => ({
  showLoadingToast: () => shown.push('loading'),
  showToast: ({ message }: { message: string }) => shown.push(message),
  closeToast: () => shown.push('closed'),
}))
beforeEach(() => void shown.splice(0))

it('hideLoading keeps a toast that has replaced the loading indicator', async () => {
  await showLoading()
  await sysToast('上传失败')
  await hideLoading()
  expect(shown).toEqual(['loading', '上传失败'])
  await showLoading()
  await hideLoading()
  expect(shown.slice(2)).toEqual(['loading', 'closed'])
})

it('shows the second toast unless another one has come in between', async () => {
  vi.useFakeTimers()
  await toastInTurn('网络异常', '网络错误')
  await vi.runAllTimersAsync()
  await toastInTurn('网络异常', '网络错误')
  await sysToast('保存失败')
  await vi.runAllTimersAsync()
  expect(shown).toEqual(['网络异常', '网络错误', '网络异常', '保存失败'])
  vi.useRealTimers()
})
