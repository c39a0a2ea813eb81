import type { WorkflowDetails } from '@/api/records/approvals'
import type { ShiftPair } from '@/api/records/attendance'
import type { AttachmentItem } from '@/api/records/common'
import { formatDate } from '@/app/formatting/dates'
import { jsonField, roundToTenth } from '@/app/formatting/values'

/** Calculated hours with one decimal, or hours as typed. Empty if there are none. */
export type Hours = number | string

/** Form data of leave and outings. Date-times have the format "YYYY-MM-DD HH:mm:ss". */
export class LeaveInfo {
  attachment: AttachmentItem[] = []
  etime = ''
  stime = ''
  duration: Hours = ''
  leavePerson = ''
  leaveType = 1
  reason = ''
  remark = ''
  /** One entry per day with a fixed shift. Outings have none. */
  leaveInfoDetailEditBos: LeaveInfoDetailEdit[] = []
}

export class LeaveInfoDetailEdit {
  duration: Hours
  etime: string
  stime: string
  /** The day of the shift. Leave during a night shift may end on the next day. */
  leaveDate: string
  leaveType: number
  userId: string

  constructor({ duration, etime, stime, leaveDate, leaveType, userId }: LeaveInfoDetailEdit) {
    this.duration = duration
    this.etime = etime
    this.stime = stime
    this.leaveDate = leaveDate
    this.leaveType = leaveType
    this.userId = userId
  }
}

export class OvertimeRecord {
  attachment: AttachmentItem[] = []
  compensationMethod = 2
  etime = ''
  stime = ''
  duration: Hours = ''
  overtimePersonnel = ''
  reason = ''
  remark = ''
  detailEditBos: OvertimeRecordItem[] = []
  /** 1: time off, 2: pay. */
  exchangeMethod?: 1 | 2 = 1
}

/** One day of overtime, with times of that day as "HH:mm". */
export class OvertimeRecordItem {
  duration: Hours
  stime: string
  etime: string
  overtimeDate: string
  overtimePersonnel = ''
  shiftTimeVos: ShiftPair[]

  constructor({
    duration,
    stime,
    etime,
    overtimeDate,
    shiftTimeVos,
  }: Partial<Omit<OvertimeRecordItem, 'overtimePersonnel'>>) {
    this.duration = duration || 0
    this.stime = stime || ''
    this.etime = etime || ''
    this.overtimeDate = overtimeDate || ''
    this.shiftTimeVos = shiftTimeVos ?? []
  }
}

export class BusinessTripRecord {
  attachment: AttachmentItem[] = []
  departureLocation = ''
  destinationLocation = ''
  etime = ''
  stime = ''
  /** Only if `transportationMethod` is 4. */
  otherTransportationMethod = ''
  transportationMethod: number | '' = ''
  reason = ''
  remark = ''
}

export class MakeupCardRecord {
  attachment: AttachmentItem[] = []
  /** 1: clock-in, 2: clock-out. */
  checkinType: 1 | 2 | '' = 1
  /** Number of the clock-in and clock-out pair in the day's shift, 1 to 3. */
  commuteTimes: number | '' = ''
  makeupCardReason = ''
  makeupCardRecordId = ''
  /** "HH:mm" in the form. Sent together with the date. */
  makeupCardTime = ''
  createId = ''
  attendanceDate?: string
}

/** Placeholder for a missing clock-in or clock-out. */
export class ClockInItemForm {
  checkinTime = ''
  location = ''

  constructor(public checkinType: 1 | 2) {}
}

export type BuiltInRecord = LeaveInfo | OvertimeRecord | BusinessTripRecord | MakeupCardRecord

/** Determines the built-in form of an approval. */
export interface WorkflowKind {
  workflowType: number | string
  workflowSubtype: number | string
}

/** Name of the request field for the data of the built-in form. */
export type BuiltInKey =
  | 'leaveInfoEditBo'
  | 'outingRecordEditBo'
  | 'businessTripRecordEditBo'
  | 'overtimeRecordEditBo'
  | 'makeupCardRecordEditBo'

export function builtInKey({ workflowType, workflowSubtype }: WorkflowKind): BuiltInKey | '' {
  if (Number(workflowType) === 1) return 'leaveInfoEditBo'
  if (Number(workflowType) !== 4) return ''
  return attendanceKeys[Number(workflowSubtype)] ?? ''
}

const attendanceKeys: Record<number, BuiltInKey> = {
  1: 'outingRecordEditBo',
  2: 'businessTripRecordEditBo',
  3: 'overtimeRecordEditBo',
  4: 'makeupCardRecordEditBo',
}

export const toMinutes = (hours: Hours) => roundToTenth(Number(hours) * 60)
export const toHours = (minutes: number) => roundToTenth(minutes / 60)

/** Converts the data of a built-in form for the server. Doesn't change the form. */
export function recordToSend(
  record: BuiltInRecord,
  { userId, ...kind }: WorkflowKind & { userId: string },
): { key: BuiltInKey | ''; form: object } {
  const key = builtInKey(kind)
  const form = { ...record, attachment: JSON.stringify(record.attachment) }
  switch (key) {
    case 'leaveInfoEditBo': {
      const { duration, leaveInfoDetailEditBos } = record as LeaveInfo
      const days = leaveInfoDetailEditBos.map(day => ({
        ...day,
        stime: formatDate(day.stime),
        etime: formatDate(day.etime),
        duration: toMinutes(day.duration),
      }))
      return {
        key,
        form: {
          ...form,
          leavePerson: userId,
          leaveType: Number(kind.workflowSubtype),
          duration: toMinutes(duration),
          leaveInfoDetailEditBos: days,
        },
      }
    }
    case 'outingRecordEditBo': {
      const duration = toMinutes((record as LeaveInfo).duration)
      return { key, form: { ...form, outingPerson: userId, duration, leaveInfoDetailEditBos: undefined } }
    }
    case 'overtimeRecordEditBo': {
      const { duration, detailEditBos } = record as OvertimeRecord
      const days = detailEditBos.map(day => ({
        ...day,
        stime: `${day.overtimeDate} ${day.stime}:00`,
        etime: `${day.overtimeDate} ${day.etime}:00`,
        duration: toMinutes(day.duration),
      }))
      return { key, form: { ...form, duration: toMinutes(duration), detailEditBos: days } }
    }
    case 'makeupCardRecordEditBo':
      return { key, form: { ...form, createId: userId } }
    default:
      return { key, form }
  }
}

/** Returns an empty list for invalid JSON. */
function parseFiles(text: string) {
  const files = jsonField<AttachmentItem[]>(text, 'parse')
  return Array.isArray(files) ? files : []
}

/** Returns the values of an earlier approval for its built-in form, or `undefined` if it had none. */
export function prefilledForm(details: Partial<WorkflowDetails>) {
  const { AdMakeupCardRecord, AdOutingRecord, AdLeaveInfo, AdOvertimeRecord, AdBusinessTripRecord } = details
  if (AdMakeupCardRecord) {
    const { makeupCardReason, checkinType, commuteTimes } = AdMakeupCardRecord
    return {
      attachment: parseFiles(AdMakeupCardRecord.attachment),
      attendanceDate: formatDate(AdMakeupCardRecord.attendanceDate, 'YYYY-MM-DD'),
      makeupCardReason,
      makeupCardTime: formatDate(AdMakeupCardRecord.makeupCardTime, 'HH:mm'),
      checkinType,
      commuteTimes,
    }
  }
  if (AdOutingRecord) {
    const { outingPerson, duration } = AdOutingRecord
    return {
      ...commonFields(AdOutingRecord),
      outingPerson,
      duration: toHours(duration),
      leaveInfoDetailEditBos: [],
    }
  }
  if (AdLeaveInfo) {
    const { leaveType, duration, details = [] } = AdLeaveInfo
    const leaveInfoDetailEditBos = details.map(
      day =>
        new LeaveInfoDetailEdit({
          ...day,
          stime: formatDate(day.stime),
          etime: formatDate(day.etime),
          duration: toHours(day.duration),
          leaveDate: formatDate(day.leaveDate, 'YYYY-MM-DD'),
        }),
    )
    return { ...commonFields(AdLeaveInfo), leaveType, duration: toHours(duration), leaveInfoDetailEditBos }
  }
  if (AdOvertimeRecord) {
    const {
      compensationMethod,
      overtimePersonnel,
      overtimeRecordId,
      duration,
      details = [],
    } = AdOvertimeRecord
    const detailEditBos = details.map(({ overtimePersonnel, shiftTimeVos = [], ...day }) => ({
      overtimePersonnel,
      shiftTimeVos,
      overtimeDate: formatDate(day.overtimeDate, 'YYYY-MM-DD'),
      stime: formatDate(day.stime, 'HH:mm'),
      etime: formatDate(day.etime, 'HH:mm'),
      duration: toHours(day.duration),
    }))
    return {
      ...commonFields(AdOvertimeRecord),
      compensationMethod,
      overtimePersonnel,
      overtimeRecordId,
      duration: toHours(duration),
      detailEditBos,
      // The user has to choose this again.
      exchangeMethod: undefined,
    }
  }
  return AdBusinessTripRecord && { ...AdBusinessTripRecord, ...commonFields(AdBusinessTripRecord) }
}

const commonFields = (record: {
  attachment: string
  stime: string
  etime: string
  reason: string
  remark: string
}) => ({
  attachment: parseFiles(record.attachment),
  stime: formatDate(record.stime),
  etime: formatDate(record.etime),
  reason: record.reason,
  remark: record.remark,
})

/** `key` is the field of the user's leave balance with the remaining minutes. */
export const leaveTypeList = [
  { value: 1, label: '事假', key: 'leaveOfAbsence' },
  { value: 2, label: '年假', key: 'annualLeave' },
  { value: 3, label: '病假', key: 'sickLeave' },
  { value: 4, label: '婚假', key: 'marriageLeave' },
  { value: 5, label: '丧假', key: 'bereavementLeave' },
  { value: 6, label: '产假', key: 'maternityLeave' },
  { value: 7, label: '陪产假', key: 'paternityLeave' },
  { value: 8, label: '调休假', key: 'compensatoryLeave' },
] as const

export const exchangeMethods = [
  { label: '转调休', value: 1 },
  { label: '加班费', value: 2 },
] as const

export const cardTypes = [
  { label: '上班卡', value: 1 },
  { label: '下班卡', value: 2 },
] as const

/** Value 4 requires `otherTransportationMethod`. */
export const transportationMethods = ['飞机', '火车/高铁', '骑车', '其他'].map((label, index) => ({
  label,
  name: label,
  value: index + 1,
}))
