import dayjs from 'dayjs'

/** When a message was sent (milliseconds): of today the time alone. */
export function time(sent: number, now = Date.now()) {
  const endOfToday = dayjs(now).endOf('day').valueOf()
  return dayjs(sent).format(endOfToday - sent <= 86_400_000 ? 'HH:mm' : 'YYYY年MM月DD日 HH:mm')
}
