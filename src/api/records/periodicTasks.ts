/** A company, department or person that is reminded. */
export interface RemindedEntry {
  companyId?: string
  companyName?: string
  deptId?: string
  deptName?: string
  userId?: string
  userName?: string
  userCode?: string
}

/** A reminder that comes back. */
export interface PeriodicTask {
  periodicTaskId: string
  title: string
  content: string
  /** 1 yearly, 2 quarterly, 3 monthly, 4 weekly, 5 once at a day and time. */
  timeType: 1 | 2 | 3 | 4 | 5
  /** When it reminds next; the one moment of a task without a rhythm ("YYYY-MM-DD HH:mm:ss"). */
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
  /** 1 without end, 2 `executeNumber` times. */
  executeMethod: 1 | 2
  executeNumber: number | string
  linkUrl: string
  linkType: number
  /** Set while the task adds entries to the members' schedules. */
  scheduleId?: string
  /** JSON text of the attached files. */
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
