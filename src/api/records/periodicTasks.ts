export interface RemindedEntry {
  companyId?: string
  companyName?: string
  deptId?: string
  deptName?: string
  userId?: string
  userName?: string
  userCode?: string
}

/** A reminder that is sent once or repeatedly. */
export interface PeriodicTask {
  periodicTaskId: string
  title: string
  content: string
  /** 1 yearly, 2 quarterly, 3 monthly, 4 weekly, 5 once. */
  timeType: 1 | 2 | 3 | 4 | 5
  /** Time of the next or only reminder ("YYYY-MM-DD HH:mm:ss"). */
  cronExpression: string
  timeObj: { list: number[]; time: string; month: string }
  /** 1 chat, 2 text message, joined by ",". */
  remindMethod: string
  /** 1 companies, 2 departments, 3 members. */
  remindedType: 1 | 2 | 3
  remindedCompanies: RemindedEntry[]
  remindedDepts: RemindedEntry[]
  remindedUsers: RemindedEntry[]
  remindedUserNames: string
  /** 1 forever, 2 `executeNumber` times. */
  executeMethod: 1 | 2
  executeNumber: number | string
  linkUrl: string
  linkType: number
  /** Set if the reminder is meant for people's calendars. The app has no calendars yet. */
  scheduleId?: string
  /** Files, as JSON text. */
  annex: string
  /** 0 on, 1 off, 2 draft. */
  status: 0 | 1 | 2
  userName: string
  createTime: string
}

export interface RemindedUser {
  periodicTaskRemindedUserId: string
  periodicTaskId: string
  userId: string
  userName: string
}
