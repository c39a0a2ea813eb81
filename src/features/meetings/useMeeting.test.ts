// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { addOrUpd, getDetail } from '@/api/meeting'
import { stack } from '@/app/navigation/pageStack'
import { useMeeting } from './useMeeting'

vi.mock('@/api/meeting')

function openMeeting(id: string) {
  let meeting!: ReturnType<typeof useMeeting>
  createApp({ setup: () => ((meeting = useMeeting(id)), () => null) }).mount(document.createElement('div'))
  return meeting
}

it('merges no notes from an older response, nor while the editor is open', async () => {
  let saved = 'old'
  const answers: (() => void)[] = []
  vi.mocked(getDetail).mockImplementation(() => {
    const data = { remark: saved, participatesList: [], status: 2 }
    return new Promise(resolve => answers.push(() => resolve({ data } as never)))
  })
  vi.mocked(addOrUpd).mockImplementation(async form => {
    saved = (form as { remark: string }).remark
    return {} as never
  })
  const { form, draft, reload, saveNotes } = openMeeting('1')
  // The first response counts even if the user has already opened another page.
  stack.push({} as never)
  const opened = reload()
  answers.shift()!()
  await opened
  stack.pop()
  expect(form.value.remark).toBe('old')

  const late = reload()
  draft.touch()
  form.value.remark = 'new'
  const saving = saveNotes()
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1]()
  await saving
  answers[0]()
  await late
  expect(form.value.remark).toBe('new')

  saved = 'of others'
  stack.push({} as never)
  const covered = reload()
  answers.at(-1)!()
  await covered
  expect(form.value.remark).toBe('new')
})

it('saves notes one after the other, and before the page closes', async () => {
  const answers: (() => void)[] = []
  vi.mocked(getDetail).mockResolvedValue(undefined as never)
  vi.mocked(addOrUpd).mockReset()
  vi.mocked(addOrUpd).mockImplementation(
    () => new Promise(resolve => answers.push(() => resolve({} as never))),
  )
  const { form, draft, saveNotes, saveChanges } = openMeeting('2')
  draft.touch()
  form.value.remark = 'a'
  void saveNotes()
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  form.value.remark = 'ab'
  void saveNotes()
  const leaving = saveChanges()
  answers[0]()
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1]()
  expect(await leaving).toBe(true)
  expect(addOrUpd).toHaveBeenCalledTimes(2)
  // Otherwise the server would merge "ab" with the "a" that it has just stored.
  expect(addOrUpd).toHaveBeenLastCalledWith({ meetingId: '2', remark: 'ab', before: { remark: 'a' } })
})
