// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { useDraft } from './draft'

vi.mock('@/app/kept', () => ({ useKept: () => ({ keep() {} }) }))
vi.mock('./unsaved', () => ({ useUnsaved() {} }))
vi.mock(import('vue'), async vue => ({ ...(await vue()), onUnmounted: () => {} }))

it('knows what the user has changed, and what they began with, while others save the same record', () => {
  const form = ref({ name: 'a', text: 'a' })
  const { touch, renew, changes, stored } = useDraft(form)
  touch()
  form.value.text = 'b'
  renew({ name: 'c', text: 'c' })
  expect(form.value).toEqual({ name: 'c', text: 'b' })
  expect(changes()).toEqual({ own: { text: 'b' }, before: { text: 'a' } })

  stored({ text: 'b' })
  renew({ text: 'b and c' })
  expect(form.value.text).toBe('b and c')
  form.value.text = 'd'
  expect(changes()).toEqual({ own: { text: 'd' }, before: { text: 'b and c' } })
})
