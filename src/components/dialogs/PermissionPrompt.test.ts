// @vitest-environment jsdom
import { flushPromises, mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { localGet, localSave } from '@/platform/storage'
import PermissionPrompt from './PermissionPrompt.vue'
import { retryIfDenied } from './withPermission'

const phone = vi.hoisted(() => ({ isIOS: false, answer: 1, asked: 0, settings: 0 }))
vi.mock('@/app/navigation/pageStack', () => ({ onBack() {}, topPage() {}, usePage() {} }))
vi.mock('@/platform/system', () => ({
  get isIOS() {
    return phone.isIOS
  },
}))
vi.mock('@/platform/permission', () => ({
  async requestAndroidPermission(_: unknown, answered: () => void) {
    phone.asked++
    await Promise.resolve()
    answered()
    return phone.answer
  },
  gotoAppPermissionSetting: async () => Boolean(++phone.settings),
}))

beforeEach(() => {
  localStorage.clear()
  Object.assign(phone, { isIOS: false, answer: 1, asked: 0, settings: 0 })
})

const stubs = { VanPopup: { props: ['show'], template: '<div v-if="show"><slot /></div>' } }
const prompt = () => mount(PermissionPrompt, { global: { stubs } })

it.each([
  { name: 'first time, granted', answer: 1, asked: 1, runs: 1, kept: { RECORD_AUDIO: 1 } },
  { name: 'first time, refused', answer: 0, asked: 1, runs: 0, kept: { RECORD_AUDIO: 0 } },
  { name: 'granted before', stored: 1, answer: 0, asked: 0, runs: 1, kept: { RECORD_AUDIO: 1 } },
  { name: 'refused before', stored: 0, answer: 1, asked: 1, runs: 1, kept: { RECORD_AUDIO: 1 } },
  { name: 'on iOS', isIOS: true, answer: 0, asked: 0, runs: 1, kept: null },
])('$name', async ({ stored, answer, asked, runs, kept, isIOS = false }) => {
  Object.assign(phone, { answer, isIOS })
  if (stored !== undefined) localSave('permission', { RECORD_AUDIO: stored })
  const allowed = vi.fn()
  const authorize = prompt()
  void authorize.vm.showView('RECORD_AUDIO', allowed)
  await authorize.vm.$nextTick()
  await flushPromises()
  expect(phone.asked).toBe(asked)
  expect(allowed).toHaveBeenCalledTimes(runs)
  expect(localGet('permission')).toEqual(kept)
  expect(authorize.text().includes('您已禁止麦克风权限,如需要使用请设置！')).toBe(runs === 0)
})

it('offers the settings if the position could not be read', async () => {
  const authorize = prompt()
  authorize.vm.tellRefusal('LOCATION')
  await authorize.vm.$nextTick()
  expect(authorize.text()).toContain('您已禁止位置权限')
  await authorize.get('button').trigger('click')
  expect(phone).toMatchObject({ asked: 0, settings: 1 })
  expect(authorize.text()).toBe('')
})

it('removes an outdated answer, and retries once before it refers to the settings', async () => {
  localSave('permission', { CAMERA: 1, LOCATION: 1 })
  const retry = vi.fn()
  retryIfDenied('CAMERA', new DOMException('', 'AbortError'), retry)
  expect(localGet('permission')).toEqual({ CAMERA: 1, LOCATION: 1 })
  for (let time = 0; time < 2; time++) retryIfDenied('CAMERA', new DOMException('', 'NotAllowedError'), retry)
  expect(localGet('permission')).toEqual({ LOCATION: 1 })
  expect(retry).toHaveBeenCalledTimes(1)
  await flushPromises()
  expect(document.body.textContent).toContain('您已禁止相机权限')
})
