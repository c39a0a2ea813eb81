import type { CloudListType } from '@/api/records/cloud'

/** What phone and server share: the areas of the drive, and what people may do there. */

export type AreaAction = 'add' | 'delete' | 'change'

/** In the order of tabs and tiles. Everything can be opened and downloaded. */
export const areaRules: { type: CloudListType; title: string; actions: AreaAction[] }[] = [
  { type: 1, title: '我的文件', actions: ['add', 'delete', 'change'] },
  { type: 2, title: '共享文件', actions: [] },
  { type: 3, title: '部门文件', actions: ['add', 'delete'] },
  // Files come there with the messages of the chat.
  { type: 4, title: '协作文件', actions: ['delete'] },
]

export const areaRulesOf = (type: CloudListType) => areaRules.find(area => area.type === type)!

export const isAllowedInArea = (type: CloudListType, action: AreaAction) =>
  areaRulesOf(type).actions.includes(action)
