import type { CloudListType } from '../../src/api/records/cloud'

/**
 * The place of an entry is a text, by which lists find it: the id of the folder that it lies in, or the top of an
 * area or of that area's bin. Each person, department and chat has an area of its own.
 */

export interface Top {
  listType: CloudListType
  /** Whose area it is: the id of a user, company or department, or a chat's thread. */
  whose: string
  isBin?: boolean
}

const binMark = 'bin '

/** Off the bin, but a form or a message still shows it. */
export const nowhere = ''

export const placeOf = ({ listType, whose, isBin }: Top) => `${isBin ? binMark : ''}${listType}:${whose}`

/** Nothing for a folder's id. */
export function readTop(place: string): Top | undefined {
  const [, bin, listType, whose] = /^(bin )?([1-4]):(.*)$/s.exec(place) ?? []
  return listType ? { listType: Number(listType) as CloudListType, whose, isBin: !!bin } : undefined
}

/** The id of the folder that it lies in. */
export const folderOf = (place: string) => (place && !readTop(place) ? place : undefined)
