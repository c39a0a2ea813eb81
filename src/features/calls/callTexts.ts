import type { Call } from '@/api/records/calls'

const refusals: Partial<Record<Call['people'][number]['state'], string>> = {
  refused: '对方已拒绝',
  busy: '对方正在通话中',
  away: '对方无应答',
}

/** What someone reads when a call ends that they have not ended themselves. */
export function endText({ since, groupID, people }: Call, me: string) {
  const isCaller = people[0].userID === me
  if (since || !isCaller) return '通话已结束'
  return groupID ? '无人接听' : (refusals[people[1].state] ?? '通话已结束')
}

const pad = (value: number) => String(value).padStart(2, '0')

/** "05:09", from an hour on "1:05:09". */
export function clock(milliseconds: number) {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  const hours = Math.floor(seconds / 3600)
  return `${hours ? `${hours}:` : ''}${pad(Math.floor(seconds / 60) % 60)}:${pad(seconds % 60)}`
}
