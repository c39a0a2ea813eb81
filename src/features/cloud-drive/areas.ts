import type { CloudFile } from '@/api/records/cloud'
import { imgConf } from '@/app/files/pictures'
import { areaRules } from './rules'

const { cloud } = imgConf

const icons = { 1: cloud.tab_icon_01, 2: cloud.tab_icon_02, 3: cloud.tab_icon_03, 4: cloud.tab_icon_04 }

export const areas = areaRules.map(rules => ({ ...rules, icon: icons[rules.type] }))
export type Area = (typeof areas)[number]

/** In page addresses, the type is a text. */
export const areaOf = (type: unknown) => areas.find(area => area.type === Number(type)) ?? areas[0]

export const isFolder = ({ fileType }: Pick<CloudFile, 'fileType'>) => fileType === 'list'
