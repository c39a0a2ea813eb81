import type { FormInstance } from 'vant'
import { nextTick, useTemplateRef, watch, type Ref } from 'vue'
import { getPersonalAttendanceRecord } from '@/api/attendance'
import type { WorkflowDetails } from '@/api/records/approvals'
import type { Span } from '@/api/records/attendance'
import { getDate } from '@/app/dates'
import { dayAfter } from '@/app/moments'
import { refilledForm } from '../rules/records'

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

/** What hands over the form: its record once `before` is done, or false when a field is wrong. */
export function useSubmit<Form>(form: Ref<Form>, before?: () => Promise<unknown>) {
  const valid = useValid()
  return async () => {
    await before?.()
    return (await valid()) && form.value
  }
}

/**
 * The day before, whose shift may reach into them, and the days from start to end, with what the user has asked for. Of
 * a form that may be saved already, the shifts alone.
 */
export async function askDays(userId: string, { stime, etime }: Span, isSent: boolean) {
  const answer = await getPersonalAttendanceRecord({
    STime: dayAfter(getDate(stime), -1),
    etiem: getDate(etime),
    timeType: 2,
    userId,
  })
  const nothing = { leaveInfoDetailVos: [], overtimeRecordDetailVos: [] }
  return answer?.data.map(day => (isSent ? { ...day, ...nothing } : day))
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
      if (details && keys.some(key => details[key])) Object.assign(form.value, refilledForm(details))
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
