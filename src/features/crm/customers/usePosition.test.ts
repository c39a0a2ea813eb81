import { beforeEach, expect, it, vi } from 'vitest'
import { showLocationDenied } from '@/components/dialogs/withPermission'
import { getPosition, type Position } from '@/platform/location'
import { canLocate } from '@/platform/permission'

vi.mock('@/platform/location')
vi.mock('@/platform/permission')
vi.mock('@/platform/storage')
vi.mock('@/components/dialogs/withPermission', () => ({
  withPermission: (_: string, run: () => unknown) => run(),
  showLocationDenied: vi.fn(),
}))
let show: () => unknown
vi.mock('@/app/navigation/pageStack', () => ({
  usePage() {},
  topPage() {},
  onShow: (action: () => unknown) => (show = action),
}))

beforeEach(() => void vi.resetModules())

it.each([
  ['a refusal', { code: 1 }, 1],
  ['one that took too long', { code: 3, message: 'Timeout expired' }, 0],
])('shows at most one message about %s', async (_, failure, told) => {
  vi.mocked(showLocationDenied).mockClear()
  vi.mocked(getPosition).mockRejectedValue(failure)
  const { usePosition } = await import('./usePosition')
  for (let opened = 0; opened < 3; opened++) {
    usePosition(() => {})
    show()
    await vi.waitFor(() => expect(getPosition).toHaveBeenCalled())
    await new Promise(setImmediate)
  }
  expect(showLocationDenied).toHaveBeenCalledTimes(told)
})

it('locates the phone after a change in the settings', async () => {
  vi.mocked(getPosition)
    .mockRejectedValueOnce({ code: 1 })
    .mockResolvedValue({} as Position)
  const { usePosition } = await import('./usePosition')
  const found = vi.fn()
  usePosition(found)
  for (const allowed of [false, false, true]) {
    vi.mocked(canLocate).mockResolvedValue(allowed)
    show()
    await new Promise(setImmediate)
    expect(found).toHaveBeenCalledTimes(Number(allowed))
  }
})
