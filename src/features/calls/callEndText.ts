import type { Call } from '@/api/records/calls'

const refusals: Partial<Record<Call['people'][number]['state'], string>> = {
  refused: '对方已拒绝',
  busy: '对方正在通话中',
  away: '对方无应答',
}

/** Text for the end of a call that the user has not ended themselves. */
export function callEndText({ since, groupID, people }: Call, me: string) {
  const isCaller = people[0].userID === me
  if (since || !isCaller) return '通话已结束'
  return groupID ? '无人接听' : (refusals[people[1].state] ?? '通话已结束')
}
