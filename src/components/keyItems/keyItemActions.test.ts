// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import type { KeyItem } from '@/api/records/keyItems'
import type { PagedRecords } from '@/components/lists/usePagedList'
import { keyItemActions } from './keyItemActions'

vi.mock('@/app/navigation/pageStack', () => ({}))
vi.mock('@/api/keyItems', () => ({ updateStatus: () => new Promise(() => {}) }))

it('keeps a completed item out of a list that was requested before', () => {
  const items = [{ id: '1' }, { id: '2' }] as KeyItem[]
  const list = shallowReactive({ items }) as unknown as PagedRecords<KeyItem>
  void keyItemActions(list, () => true).remove(items[0], 2)
  list.items = [...items]
  expect(list.items).toEqual([{ id: '2' }])
})
