import type { CloudFile, CloudListType } from '@/api/records/cloud'
import { imgConf } from '@/app/pictures'

export interface Area {
  type: CloudListType
  title: string
  icon: string
  /** What can be done there, beside opening and downloading. */
  actions: ('add' | 'delete' | 'change')[]
}

const { cloud } = imgConf

/** In the order of tabs and tiles. */
export const areas: Area[] = [
  { type: 1, title: '我的文件', icon: cloud.tab_icon_01, actions: ['add', 'delete', 'change'] },
  { type: 2, title: '共享文件', icon: cloud.tab_icon_02, actions: [] },
  { type: 3, title: '部门文件', icon: cloud.tab_icon_03, actions: ['add', 'delete'] },
  { type: 4, title: '协作文件', icon: cloud.tab_icon_04, actions: ['delete'] },
]

/** Addresses carry the area as a text. */
export const areaOf = (type: unknown) => areas.find(area => area.type === Number(type)) ?? areas[0]

export const isFolder = ({ fileType }: Pick<CloudFile, 'fileType'>) => fileType === 'list'
