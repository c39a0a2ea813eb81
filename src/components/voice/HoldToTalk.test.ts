// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import type { RecorderOptions } from '@/platform/recorder'
import HoldToTalk from './HoldToTalk.vue'

/** The phone's microphone. `allow` grants the permission, `deliver` passes on the last recording. */
const phone = vi.hoisted(() => ({ duration: 0, starts: 0, allow: () => {}, deliver: () => {} }))
const toast = vi.hoisted(() => vi.fn())
vi.mock('@/app/toasts', () => ({ sysToast: toast }))
vi.mock('@/platform/recorder', () => ({
  useRecorder({ onStop }: RecorderOptions) {
    const recording = ref(false)
    return {
      recording,
      seconds: ref(0),
      level: ref(0),
      start: async () => void (phone.starts++, (recording.value = true)),
      stop() {
        if (recording.value)
          phone.deliver = () => onStop({ file: new File([], 'a.webm'), duration: phone.duration })
        recording.value = false
      },
      discard: () => (recording.value = false),
    }
  },
}))

const PermissionPrompt = {
  setup(_: object, { expose }: { expose: (exposed: object) => void }) {
    expose({ showView: (_key: string, allowed: () => void) => (phone.allow = allowed) })
  },
  render: () => null,
}

beforeEach(() => {
  Object.assign(phone, { duration: 5000, starts: 0, deliver() {} })
  toast.mockClear()
  HTMLElement.prototype.setPointerCapture = () => {}
})

it.each([
  { name: 'sends when the finger is lifted', steps: ['allow', 'pointerup'], sent: 1 },
  { name: 'sends after a small slip', steps: ['allow', 'up 100', 'pointerup'], sent: 1 },
  { name: 'drops what the finger slid away from', steps: ['allow', 'up 101', 'pointerup'], sent: 0 },
  {
    name: 'drops it if the finger slid away before the start',
    steps: ['up 101', 'allow', 'pointerup'],
    sent: 0,
  },
  { name: 'drops it after the next press', steps: ['allow', 'up 101', 'pointerup', 'pointerdown'], sent: 0 },
  { name: 'sends when the finger came back', steps: ['allow', 'up 200', 'up 0', 'pointerup'], sent: 1 },
  { name: 'tells of a short one', steps: ['allow', 'pointerup'], duration: 999, sent: 0, told: 1 },
  { name: 'drops it when the system takes over', steps: ['allow', 'pointercancel'], sent: 0 },
  { name: 'does not begin when lifted while asked', steps: ['pointerup', 'allow'], starts: 0, sent: 0 },
])('$name', async ({ steps, duration = 5000, starts = 1, sent, told = 0 }) => {
  phone.duration = duration
  const button = mount(HoldToTalk, { global: { stubs: { PermissionPrompt } } })
  await button.trigger('pointerdown', { clientY: 700 })
  for (const step of steps) {
    if (step === 'allow') phone.allow()
    else if (step.startsWith('up'))
      await button.trigger('pointermove', { clientY: 700 - Number(step.slice(3)) })
    else await button.trigger(step)
    await new Promise(resolve => setTimeout(resolve))
  }
  phone.deliver()
  expect([phone.starts, button.emitted('recorded')?.length ?? 0]).toEqual([starts, sent])
  expect(toast.mock.calls).toEqual(told ? [['录音时间太短']] : [])
})
