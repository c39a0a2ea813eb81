import type { DictionaryEntry } from './records/dictionaries'
import type { ParcelQuery } from './records/service'
import { get, post } from './request'

export const dataList = (dictType = 'job_tag') =>
  get<unknown, DictionaryEntry>(`/system/dict/data/list?dictType=${encodeURIComponent(dictType)}`)
export const listTagData = (query: { dictType: string }) =>
  get<unknown, DictionaryEntry>('/system/dict/data/list', query)
export const getFlowType = (query: { dictType: string }) =>
  get<DictionaryEntry[]>('/system/dict/data/infoList', query)
export const getPlanType = getFlowType

/** Returns `ParcelTracking` as JSON text. */
export const getExpressData = (parcel: ParcelQuery) =>
  post<string>('/system/dict/data/expressInquiry', parcel)
