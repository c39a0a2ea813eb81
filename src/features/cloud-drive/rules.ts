import type { CloudListType } from '@/api/records/cloud'

/** Used by app and server: the areas of the drive, and the permitted actions. */

export type AreaAction = 'add' | 'delete' | 'change'

/** In the order of the tabs. Opening and downloading aren't listed, since all areas allow them. */
export const areaRules: { type: CloudListType; title: string; actions: AreaAction[] }[] = [
  { type: 1, title: '我的文件', actions: ['add', 'delete', 'change'] },
  { type: 2, title: '共享文件', actions: [] },
  { type: 3, title: '部门文件', actions: ['add', 'delete'] },
  // Users add these files in chats, not here.
  { type: 4, title: '协作文件', actions: ['delete'] },
]

export const areaRulesOf = (type: CloudListType) => areaRules.find(area => area.type === type)!

export const isAllowedInArea = (type: CloudListType, action: AreaAction) =>
  areaRulesOf(type).actions.includes(action)
