import type { FormInstance } from 'vant'
import { nextTick, useTemplateRef, watch, type Ref } from 'vue'
import { getPersonalAttendanceRecord } from '@/api/attendance'
import type { WorkflowDetails } from '@/api/records/approvals'
import type { Span } from '@/api/records/attendance'
import { getDate } from '@/app/formatting/dates'
import { addDays } from '@/app/formatting/dateMath'
import { prefilledForm } from '../rules/records'

/** Checks the `<VanForm ref="fields">` of the calling component. What is wrong shows under the fields. */
export function useValidate() {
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
  const valid = useValidate()
  return async () => {
    await before?.()
    return (await valid()) && form.value
  }
}

/**
 * The day before, whose shift may reach into them, and the days from start to end, with what the user has asked for. Of
 * a form that may be saved already, the shifts alone.
 */
export async function loadAttendanceDays(userId: string, { stime, etime }: Span, isSent: boolean) {
  const answer = await getPersonalAttendanceRecord({
    STime: addDays(getDate(stime), -1),
    etiem: getDate(etime),
    timeType: 2,
    userId,
  })
  const nothing = { leaveInfoDetailVos: [], overtimeRecordDetailVos: [] }
  return answer?.data.map(day => (isSent ? { ...day, ...nothing } : day))
}

/** Fills a built-in form from an earlier approval that has a record of its kind, under one of the keys. */
export function usePrefill(
  form: Ref<object>,
  againForm: () => WorkflowDetails | undefined,
  keys: (keyof WorkflowDetails)[],
  then?: () => unknown,
) {
  watch(
    againForm,
    details => {
      if (details && keys.some(key => details[key])) Object.assign(form.value, prefilledForm(details))
      then?.()
    },
    { immediate: true },
  )
}

/** For what may take some lines. */
export const multilineProps = {
  type: 'textarea',
  rows: 1,
  autosize: true,
  maxlength: 200,
  showWordLimit: true,
} as const
