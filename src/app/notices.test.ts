import { expect, it, vi } from 'vitest'
import { hideLoading, showLoading, sysToast } from './notices'

const seen = vi.hoisted(() => [] as string[])
vi.mock('./toasts', () => ({
  showLoadingToast: () => seen.push('loading'),
  showToast: ({ message }: { message: string }) => seen.push(message),
  closeToast: () => seen.push('closed'),
}))

it('leaves a notice that came in place of the loading indicator', async () => {
  await showLoading()
  await sysToast('上传失败')
  await hideLoading()
  expect(seen).toEqual(['loading', '上传失败'])
  await showLoading()
  await hideLoading()
  expect(seen.slice(2)).toEqual(['loading', 'closed'])
})
