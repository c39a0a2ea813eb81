import type { WorkReport } from '@/api/records/reports'
import { sendNotice } from './notices'

/** The person who wrote a report tells its receivers. */
export const sendReportMsg = (
  receivers: string[],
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
  sendNotice(receivers, {
    data: JSON.stringify({ id, title, typeName, type, reporterName, content, ctype, workAttitude }),
    description: 'workReport',
    extension: '',
  })
