import { fileJson } from '@/app/values'

/** A parcel as its card in the chat knows it. */
export interface ParcelQuery {
  logisticCode: string
  phonenumber: string
  /** The courier company. */
  code: string
  expriessName: string
  remark: string
  /** Who shared it. */
  createBy: string
}

export interface ParcelTracking {
  /** 500: the courier company gave no answer. */
  returnCode?: number | string
  message?: string
  state?: number | string
  /** The latest first. */
  data?: { context: string; time: string }[]
}

export const parcelStates: Record<string, string | undefined> = {
  0: '途中',
  1: '揽收',
  2: '疑难',
  3: '签收',
  4: '退签',
  5: '派件',
  6: '退回',
  7: '转投',
  8: '清关',
  14: '拒签',
}

/** The card sends the record as encoded text; an address that was typed arrives decoded. */
export function parcelFrom(params: string) {
  let text = params
  try {
    text = decodeURIComponent(params)
  } catch {
    // A "%" of the remark: the text is decoded already.
  }
  const parcel = fileJson<ParcelQuery>(text, 'parse') ?? fileJson<ParcelQuery>(params, 'parse')
  return parcel && typeof parcel === 'object' ? parcel : undefined
}
