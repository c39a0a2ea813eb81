import { defineStore } from 'pinia'
import type { AnyDay, ShiftPoint } from '@/api/records/shiftPoints'
import { getAnyDay } from '@/api/shiftPoints'
import { dateFormats } from '@/app/formatting/dates'
import { addDays } from '@/app/formatting/dateMath'
import { pinia } from './pinia'

/**
 * Adds the date to each time of a shift: the next day for all times after midnight, and for a time that equals the
 * previous one.
 */
export function addDates(points: ShiftPoint[], today: string, tomorrow: string) {
  let date = today
  return points.map((point, index) => {
    const previousTime = points[index - 1]?.workDate
    if (point.workDate < previousTime) date = tomorrow
    return { ...point, workDateAll: `${point.workDate === previousTime ? tomorrow : date} ${point.workDate}` }
  })
}

const clockInStore = defineStore('clockIn', {
  state: () => ({
    attendance: [] as ShiftPoint[],
    machine: null as AnyDay['machine'] | '' | null,
    zhClockDay: '',
    recordList: null as ShiftPoint[] | null,
  }),
  actions: {
    setClockTime() {
      this.zhClockDay = dateFormats().zhYYMMdd
    },
    /** Loads the current shift and its clock-ins. Rejects on errors. */
    async getClockAnyDay() {
      const today = dateFormats().yyMMdd
      const answer = await getAnyDay(today)
      if (!answer) throw new Error('No answer about the shift of today')
      this.recordList = answer.data?.recordList ?? null
      const { attendance = [], workDay = today } = answer.data ?? {}
      this.zhClockDay = dateFormats(workDay).zhYYMMdd
      this.attendance = addDates(attendance, workDay, addDays(workDay, 1))
      this.machine = answer.data?.machine ?? ''
    },
  },
})

export const useClockInStore = () => clockInStore(pinia)
