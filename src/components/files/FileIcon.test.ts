// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import FileIcon from './FileIcon.vue'

it('shows the next picture after one that could not be loaded', async () => {
  const icon = mount(FileIcon, { props: { file: { url: '/deleted.png' } } })
  await icon.get('img').trigger('error')
  expect(icon.find('img').exists()).toBe(false)
  await icon.setProps({ file: { url: '/next.png' } })
  expect(icon.find('img').exists()).toBe(true)
})
