import type { FormInstance } from 'vant'
import { nextTick, useTemplateRef, watch, type Ref } from 'vue'
import { getPersonalAttendanceRecord } from '@/api/attendance'
import type { WorkflowDetails } from '@/api/records/approvals'
import type { Span } from '@/api/records/attendance'
import { getDate } from '@/app/formatting/dates'
import { addDays } from '@/app/formatting/dateMath'
import { prefilledForm } from '../rules/records'

/**
 * Returns a function that validates the `<VanForm ref="fields">` of the component. Errors are shown below the fields.
 */
export function useValidate() {
  const fields = useTemplateRef<FormInstance>('fields')
  return async function validate() {
    await nextTick()
    return fields.value!.validate().then(
      () => true,
      () => false,
    )
  }
}

/** Returns a function that waits for `before` and returns the form's record, or `false` if a field is invalid. */
export function useSubmit<Form>(form: Ref<Form>, before?: () => Promise<unknown>) {
  const validate = useValidate()
  return async () => {
    await before?.()
    return (await validate()) && form.value
  }
}

/**
 * Loads the attendance from start to end, and of the day before, whose night shift may end on the first day. With
 * `isSent`, leave and overtime are left out: the form may be saved already, and would conflict with itself.
 */
export async function loadAttendanceDays(userId: string, { stime, etime }: Span, isSent: boolean) {
  const answer = await getPersonalAttendanceRecord({
    STime: addDays(getDate(stime), -1),
    etiem: getDate(etime),
    timeType: 2,
    userId,
  })
  const noRequests = { leaveInfoDetailVos: [], overtimeRecordDetailVos: [] }
  return answer?.data.map(day => (isSent ? { ...day, ...noRequests } : day))
}

/** Copies an earlier approval into a built-in form if the approval has one of the fields `keys`. */
export function usePrefill(
  form: Ref<object>,
  earlierApproval: () => WorkflowDetails | undefined,
  keys: (keyof WorkflowDetails)[],
  then?: () => unknown,
) {
  watch(
    earlierApproval,
    details => {
      if (details && keys.some(key => details[key])) Object.assign(form.value, prefilledForm(details))
      then?.()
    },
    { immediate: true },
  )
}

export const multilineProps = {
  type: 'textarea',
  rows: 1,
  autosize: true,
  maxlength: 200,
  showWordLimit: true,
} as const
