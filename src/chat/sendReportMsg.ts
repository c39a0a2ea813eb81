import type { WorkReport } from '@/api/records/reports'
import { TYPES } from './client/types'
import { timSendCustom } from './sending'

/** The person who wrote a report tells one of its receivers. Settles when that is done, or has failed. */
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
) => {
  const payload = {
    data: JSON.stringify({ id, title, typeName, type, reporterName, content, ctype, workAttitude }),
    description: 'workReport',
    extension: '',
  }
  return new Promise(done => timSendCustom(receiver, TYPES.C2C, payload, done, done))
}
