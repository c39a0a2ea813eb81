import type { WorkReport } from '@/api/records/reports'
import { TYPES } from './client/types'
import { timSendCustom } from './sending'

/** The person who wrote a report tells one of its receivers. */
export const sendReportMsg = (
  receiver: string,
  {
    id,
    title,
    typeName,
    type,
    reporterName,
    content,
    ctype,
    workAttitude,
  }: Partial<WorkReport> & { workAttitude?: unknown },
) =>
  timSendCustom(receiver, TYPES.C2C, {
    data: JSON.stringify({ id, title, typeName, type, reporterName, content, ctype, workAttitude }),
    description: 'workReport',
    extension: '',
  })
