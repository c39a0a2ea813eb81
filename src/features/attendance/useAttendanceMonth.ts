import { computed, watch, type Ref } from 'vue'
import { personalAttendanceStatistics } from '@/api/attendance'
import { useLoaded } from '@/app/requests/useLoaded'
import { useNow } from '@/app/useNow'
import { useSignedIn } from '@/stores/signedIn'
import { loadMakeupRule } from './makeupCard'
import { dayWithFlags } from './rules/status'

/** The user's attendance in a month ("YYYY-MM"). When the month changes, the old data is removed at once. */
export function useAttendanceMonth(month: Readonly<Ref<string>>) {
  const userId = useSignedIn().user?.userId ?? ''
  const now = useNow(20_000)
  const { value, reload, ...state } = useLoaded(async () => {
    const [statistics, cardRule] = await Promise.all([
      personalAttendanceStatistics({ timeType: 3, userId, month: month.value }),
      loadMakeupRule(userId, month.value),
    ])
    return statistics && { sums: statistics.data, cardRule }
  }, 'shown')
  watch(month, () => {
    value.value = undefined
    void reload()
  })
  const days = computed(() =>
    (value.value?.sums.personalAttendanceRecordVos ?? []).map(day => dayWithFlags(day, now.value)),
  )
  return { value, days, now, reload, ...state }
}
