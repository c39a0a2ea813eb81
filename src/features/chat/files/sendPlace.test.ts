import { expect, it, vi } from 'vitest'
import { addCloudList } from '@/api/cloud'
import { openForAnswer } from '@/app/navigation/pageStack'
import { getPosition } from '@/platform/location'
import type { InputContext } from '../input/inputContext'
import { sendCloudFiles } from './sendFiles'
import { sendPosition } from './sendPlace'

let page = 'chat'
vi.mock('@/app/navigation/pageStack', () => ({ topPage: () => page, openForAnswer: vi.fn() }))
vi.mock('@/app/toasts')
vi.mock('@/api/cloud')
vi.mock('@/platform/location')
vi.mock('@/platform/links', () => ({ isAppInstalled: async () => true }))
vi.mock('@/components/dialogs/chooseOption', () => ({ chooseOption: async ([option]: string[]) => option }))
vi.mock('@/components/dialogs/withPermission')

it.each([
  ['places', sendPosition, getPosition],
  ['files', sendCloudFiles, addCloudList],
])('offers no %s for a chat that the user has left', async (_, send, request) => {
  for (const pageAfterwards of ['chat', 'another chat']) {
    page = 'chat'
    vi.mocked(request as () => Promise<unknown>).mockImplementationOnce(async () => {
      page = pageAfterwards
      return { data: {} }
    })
    await send({ chat: {} } as InputContext)
    expect(openForAnswer).toHaveBeenCalledOnce()
  }
  vi.mocked(openForAnswer).mockClear()
})
