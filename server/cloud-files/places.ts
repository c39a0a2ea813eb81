import type { CloudListType } from '../../src/api/records/cloud'

/**
 * The `place` of an entry is a text, by which lists can filter: the id of its folder, or the root of an area or of
 * its bin. Each person, company, department and chat has an area of its own.
 */

export interface AreaRoot {
  listType: CloudListType
  /** The id of a user, company or department, or the thread of a chat. */
  areaOwnerId: string
  isBin?: boolean
}

const binPrefix = 'bin '

/** `place` of removed files that are still used elsewhere, for example in a message. */
export const nowhere = ''

export const toPlace = ({ listType, areaOwnerId, isBin }: AreaRoot) =>
  `${isBin ? binPrefix : ''}${listType}:${areaOwnerId}`

/** Returns undefined for the id of a folder. */
export function parseAreaRoot(place: string): AreaRoot | undefined {
  const [, bin, listType, areaOwnerId] = /^(bin )?([1-4]):(.*)$/s.exec(place) ?? []
  return listType ? { listType: Number(listType) as CloudListType, areaOwnerId, isBin: !!bin } : undefined
}

/** Returns undefined at the root of an area. */
export const parentFolderId = (place: string) => (place && !parseAreaRoot(place) ? place : undefined)
