// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { createApp, ref } from 'vue'
import { sessionRecord } from '@/api/currentSession'
import type { SessionRecord } from '@/api/records/session'
import { requestEvents } from '@/api/request'
import { pageKey, type OpenPage } from '@/app/navigation/pageStack'
import { useDraft } from './draft'

const persist = vi.hoisted(() => vi.fn())
const pageState = vi.hoisted(() => ({ restored: undefined as unknown }))
vi.mock('@/app/navigation/pageState', () => ({
  formKey: '',
  usePageState: () => ({ ...pageState, persist }),
  hasAnswer: () => false,
}))
vi.mock('./confirmLeave', () => ({ useConfirmLeave() {} }))
vi.mock('./dialogs/ask', () => ({ ask: vi.fn() }))
vi.mock(import('vue'), async vue => ({ ...(await vue()), onUnmounted: () => {} }))

it('tracks changed fields and their original values while others save the same record', () => {
  const form = ref({ name: 'a', text: 'a' })
  const { touch, merge, changes, markSaved } = useDraft(form)
  touch()
  form.value.text = 'b'
  merge({ name: 'c', text: 'c' })
  expect(form.value).toEqual({ name: 'c', text: 'b' })
  expect(changes()).toEqual({ own: { text: 'b' }, before: { text: 'a' } })

  markSaved({ text: 'b' })
  form.value.text = 'bb'
  expect(changes()).toEqual({ own: { text: 'bb' }, before: { text: 'b' } })
  form.value.text = 'b'
  merge({ text: 'b and c' })
  expect(form.value.text).toBe('b and c')
  form.value.text = 'd'
  expect(changes()).toEqual({ own: { text: 'd' }, before: { text: 'b and c' } })
})

it('asks before overwriting changes of others, even if the record was loaded again in the meantime', async () => {
  const form = ref({ text: 'a' })
  const { touch, merge, send } = useDraft(form)
  touch()
  form.value.text = 'b'
  merge({ text: 'c' })
  const save = vi.fn(async () => true)
  const load = async () => ({ text: 'c' })
  await send(save, load)
  expect(save).not.toHaveBeenCalled()
  await send(save, load)
  expect(save).toHaveBeenCalledOnce()
  expect(form.value.text).toBe('b')
})

it('saves the original value if the user returns to it after a lost response', async () => {
  const form = ref({ price: 5 })
  const { touch, send } = useDraft(form)
  touch()
  let stored = 5
  const save = async (isAnswered: boolean) => {
    stored = form.value.price
    return isAnswered
  }
  const load = async () => ({ price: stored })
  form.value.price = 50
  await send(() => save(false), load)
  form.value.price = 5
  await send(() => save(true), load)
  expect([stored, form.value.price]).toEqual([5, 5])
})

it('treats a number and the same number as a text as unchanged', async () => {
  const form = ref({ amount: 12000 as number | string })
  const { touch, send } = useDraft(form)
  form.value.amount = '12000'
  touch()
  form.value.amount = '12500'
  expect(
    await send(
      async () => true,
      async () => ({ amount: 12000 }),
    ),
  ).toBe(true)
})

it("recognises its own values in the server's format after a lost response", async () => {
  const form = ref({ title: '', cover: [] as object[], steps: [] as object[] })
  const { touch, send } = useDraft(form)
  touch()
  const fileUrl = `/files/${'0a'.repeat(16)}.txt`
  const load = async () => ({
    title: '盘点',
    cover: [{ uid: 0, name: '封面.txt', url: fileUrl }],
    steps: [{ price: '250.56', key: '1', fileUrl }],
  })
  form.value = {
    title: '盘点 ',
    cover: [{ uid: 1700000000000, name: '仓库.txt', url: fileUrl, size: 5 }],
    steps: [{ key: '1', price: '250.555', fileUrl: `http://office.example${fileUrl}`, remark: '' }],
  }
  await send(async () => false)
  form.value.title = '年终盘点'
  expect(await send(async () => true, load)).toBe(true)
})

it('leaves nothing to restore after saving, even if the app is reloaded before the page has closed', async () => {
  const form = ref({ text: 'a' })
  const { touch, send, finish } = useDraft(form)
  touch()
  form.value.text = 'b'
  await send(async () => true)
  finish()
  expect(persist).toHaveBeenLastCalledWith(null)
})

it('restores the draft of a record that has changed in its list since', () => {
  sessionRecord.value = { user: { userCode: '1' } } as SessionRecord
  function open(progress: number) {
    const page = { record: { path: '/todo' }, props: { given: { id: '7', progress } } }
    const form = ref({ text: '' })
    const app = createApp({}).provide(pageKey, page as unknown as OpenPage)
    return app.runWithContext(() => ({ form, ...useDraft(form) }))
  }
  const { form, touch } = open(0)
  touch()
  form.value.text = 'a'
  requestEvents.emit('sessionOver', { token: '' })
  expect(open(50).form.value.text).toBe('a')
})

it('saves a record of its own in a copied browser tab, unless the form was sent before', async () => {
  /** The stored draft, which a copied tab and a reload restore. */
  function stored() {
    dispatchEvent(new Event('pagehide'))
    return persist.mock.lastCall![0] as { id: string }
  }
  const { touch, send } = useDraft(ref({ text: '' }))
  touch()
  const unsent = (pageState.restored = stored())
  useDraft(ref({ text: '' }))
  expect(stored().id).not.toBe(unsent.id)
  await send(async () => false)
  const sent = (pageState.restored = persist.mock.lastCall![0])
  useDraft(ref({ text: '' }))
  expect(stored().id).toBe(sent.id)
  pageState.restored = undefined
})
