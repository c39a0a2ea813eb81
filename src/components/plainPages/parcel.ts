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
