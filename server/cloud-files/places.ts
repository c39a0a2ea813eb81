import type { CloudListType } from '../../src/api/records/cloud'

/**
 * The place of an entry is a text, by which lists find it: the id of the folder that it lies in, or the top of an
 * area or of that area's bin. Each person, department and chat has an area of its own.
 */

export interface AreaRoot {
  listType: CloudListType
  /** Whose area it is: the id of a user, company or department, or a chat's thread. */
  areaOwnerId: string
  isBin?: boolean
}

const binMark = 'bin '

/** Off the bin, but a form or a message still shows it. */
export const nowhere = ''

export const toPlace = ({ listType, areaOwnerId, isBin }: AreaRoot) =>
  `${isBin ? binMark : ''}${listType}:${areaOwnerId}`

/** Nothing for a folder's id. */
export function parseAreaRoot(place: string): AreaRoot | undefined {
  const [, bin, listType, areaOwnerId] = /^(bin )?([1-4]):(.*)$/s.exec(place) ?? []
  return listType ? { listType: Number(listType) as CloudListType, areaOwnerId, isBin: !!bin } : undefined
}

/** The id of the folder that it lies in. */
export const parentFolderId = (place: string) => (place && !parseAreaRoot(place) ? place : undefined)
