import { beforeEach, expect, it, vi } from 'vitest'
import { hideLoading, toastInTurn, showLoading, sysToast } from './toasts'

const seen = vi.hoisted(() => [] as string[])
vi.mock('./vantToasts', () => ({
  showLoadingToast: () => seen.push('loading'),
  showToast: ({ message }: { message: string }) => seen.push(message),
  closeToast: () => seen.push('closed'),
}))
beforeEach(() => void seen.splice(0))

it('leaves a notice that came in place of the loading indicator', async () => {
  await showLoading()
  await sysToast('上传失败')
  await hideLoading()
  expect(seen).toEqual(['loading', '上传失败'])
  await showLoading()
  await hideLoading()
  expect(seen.slice(2)).toEqual(['loading', 'closed'])
})

it('shows the second of two notices unless something else has come', async () => {
  vi.useFakeTimers()
  await toastInTurn('网络异常', '网络错误')
  await vi.runAllTimersAsync()
  await toastInTurn('网络异常', '网络错误')
  await sysToast('保存失败')
  await vi.runAllTimersAsync()
  expect(seen).toEqual(['网络异常', '网络错误', '网络异常', '保存失败'])
  vi.useRealTimers()
})
