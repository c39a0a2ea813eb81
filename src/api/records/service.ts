export interface AppVersion {
  version: string
  fileUrl: string
  /** Release notes. */
  content: string
}

export interface MiniProgram {
  appId: string
}

export interface ServiceProvider {
  userId: string
  userCode: string
  name: string
  /** JSON text of a list of stored paths. The first one is shown. */
  avatar: string
}

/** A parcel, as stored in its chat card. */
export interface ParcelQuery {
  logisticCode: string
  phonenumber: string
  /** Code of the courier company. */
  code: string
  expriessName: string
  remark?: string
  /** Name of the user who shared the parcel. */
  createBy: string
}

export interface ParcelTracking {
  /** 500: no result. `message` has the reason. */
  returnCode?: number | string
  message?: string
  state?: number | string
  /** Latest first. */
  data?: { context: string; time: string }[]
}
