import type { ChatExtension } from '../extensions'

/** Reminders of the day: attendance, shifts, meetings and periodic tasks. */
export const chat: ChatExtension = {
  cards: {
    attendanceReminder: {},
    scheduleReminder: {},
    meeting_remind: {},
    periodic_task_reminded: { isReduced: true },
  },
}
