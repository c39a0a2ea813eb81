import type { FormInstance } from 'vant'
import { nextTick, useTemplateRef, watch, type Ref } from 'vue'
import type { WorkflowDetails } from '@/api/records/approvals'
import { againCreate } from '../rules/records'

/** Checks the `<VanForm ref="fields">` of the calling component. What is wrong shows under the fields. */
export function useValid() {
  const fields = useTemplateRef<FormInstance>('fields')
  return async function valid() {
    await nextTick()
    return fields.value!.validate().then(
      () => true,
      () => false,
    )
  }
}

/** Fills a built-in form from an earlier approval that has a record of its kind, under one of the keys. */
export function useRefill(
  form: Ref<object>,
  againForm: () => WorkflowDetails | undefined,
  keys: (keyof WorkflowDetails)[],
  then?: () => unknown,
) {
  watch(
    againForm,
    details => {
      if (details && keys.some(key => details[key])) Object.assign(form.value, againCreate(details))
      then?.()
    },
    { immediate: true },
  )
}

/** For what may take some lines. */
export const longText = {
  type: 'textarea',
  rows: 1,
  autosize: true,
  maxlength: 200,
  showWordLimit: true,
} as const
