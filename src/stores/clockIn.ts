import { defineStore } from 'pinia'
import type { AnyDay, ShiftPoint } from '@/api/records/shiftPoints'
import { getAnyDay } from '@/api/shiftPoints'
import { dateFormats } from '@/app/formatting/dates'
import { addDays } from '@/app/formatting/dateMath'
import { pinia } from './pinia'

/** A time smaller than the one before lies past midnight, and so do all that follow. */
export function datePoints(points: ShiftPoint[], today: string, tomorrow: string) {
  let date = today
  return points.map((point, index) => {
    const former = points[index - 1]?.workDate
    if (point.workDate < former) date = tomorrow
    return { ...point, workDateAll: `${point.workDate === former ? tomorrow : date} ${point.workDate}` }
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
    /** The shift under way and its clocks. Rejects when they can't be had. */
    async getClockAnyDay() {
      const today = dateFormats().yyMMdd
      const answer = await getAnyDay(today)
      if (!answer) throw new Error('No answer about the shift of today')
      this.recordList = answer.data?.recordList ?? null
      const { attendance = [], workDay = today } = answer.data ?? {}
      this.zhClockDay = dateFormats(workDay).zhYYMMdd
      this.attendance = datePoints(attendance, workDay, addDays(workDay, 1))
      this.machine = answer.data?.machine ?? ''
    },
  },
})

export const useClockInStore = () => clockInStore(pinia)
