import { defineStore } from 'pinia'
import { get } from '@/api/request'
import { transformDate } from '@/app/dates'
import { pinia } from './session'

/** One time of today's shift at which the user clocks in or out. */
export interface ShiftPoint {
  id?: string
  /** Set once the user has clocked. */
  recordId?: string
  /** 1 comes to work, 2 leaves. */
  type?: number
  attendanceType?: number
  /** "HH:mm" */
  workDate: string
  /** `workDate` with its day: tomorrow's for a time after midnight. */
  workDateAll?: string
  /** 1 marks the one to clock next. */
  thisTime?: number
  late?: number
  upMiss?: number
  early?: number
  attendancePoint?: string
  attendanceTime?: string
  workedDate?: string
}

interface AnyDay {
  attendance?: ShiftPoint[]
  machine?: { latitude: number; longitude: number }
  recordList?: ShiftPoint[]
}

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
    clockDay: '',
    zhClockDay: '',
    clockNum: 0,
    recordList: null as ShiftPoint[] | null,
  }),
  actions: {
    setClockTime() {
      const now = transformDate()
      this.clockDay = now.yyMMdd
      this.zhClockDay = now.zhYYMMdd
      this.clockNum = now.timeStamp
    },
    /** Today's shift and clocks. Rejects when they can't be had. */
    async getClockAnyDay() {
      const today = transformDate()
      const tomorrow = transformDate(today.timeStamp + 86_400_000)
      const answer = await get<AnyDay | null>('/attendance/clock/anyDay', { anyDay: today.yyMMdd })
      if (!answer) throw new Error('No answer about the shift of today')
      this.recordList = answer.data?.recordList ?? null
      this.attendance = datePoints(answer.data?.attendance ?? [], today.yyMMdd, tomorrow.yyMMdd)
      this.machine = answer.data?.machine ?? ''
    },
  },
})

export const useClockInStore = () => clockInStore(pinia)
