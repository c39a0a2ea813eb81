// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { createApp, h, ref } from 'vue'
import RichText from './RichText.vue'

/** Long texts are rendered in steps, which takes long on a busy machine. */
const slowTimeout = { timeout: 20_000 }

it('keeps rendered paragraphs while more text arrives', async () => {
  const markdown = ref('')
  const area = document.createElement('div')
  createApp(() => h(RichText, { markdown: markdown.value })).mount(area)
  const shown = () => [...area.firstElementChild!.children]
  const counts: number[] = []
  new MutationObserver(() => counts.push(shown().length)).observe(area.firstElementChild!, {
    childList: true,
  })

  markdown.value = '一段较长的话。\n\n'.repeat(80)
  await vi.waitFor(() => expect(shown()).toHaveLength(80), slowTimeout)
  const [first] = shown()
  for (let written = 81; written < 90; written++) {
    markdown.value += '又一段。\n\n'
    await vi.waitFor(() => expect(shown()).toHaveLength(written), slowTimeout)
  }
  expect(shown()[0]).toBe(first)
  expect(counts).toEqual(counts.toSorted((one, other) => one - other))

  markdown.value = '别的'
  await vi.waitFor(() => expect(area.textContent?.trim()).toBe('别的'), slowTimeout)
})

it('shows only plain text if parsing the HTML would freeze the phone', () => {
  const area = document.createElement('div')
  createApp(() => h(RichText, { html: `<p>一</p>${'<b>'.repeat(60_000)}二` })).mount(area)
  expect([area.textContent, area.querySelector('b')]).toEqual(['一\n二', null])
})
