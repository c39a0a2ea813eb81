// @vitest-environment jsdom
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { h } from 'vue'
import PrivacyPolicyTips from './PrivacyPolicyTips.vue'

vi.mock('@/components/web-view/openWebPage')

it('does not submit the form when the user reads the policy or the agreement', () => {
  const onSubmit = vi.fn()
  const form = mount(() => h('form', { onSubmit }, h(PrivacyPolicyTips)), { attachTo: document.body })
  for (const { element } of form.findAll('button')) element.click()
  expect(onSubmit).not.toHaveBeenCalled()
})
