/** A newer version of the app. */
export interface AppVersion {
  version: string
  /** Where the package lies. */
  fileUrl: string
  /** What is new. */
  content: string
}

export interface MiniProgram {
  appId: string
}

export interface ServiceProvider {
  userId: string
  userCode: string
  name: string
  /** JSON text of stored paths; the first is the picture. */
  avatar: string
}

/** A parcel that someone follows. */
export interface ParcelQuery {
  logisticCode: string
  phonenumber: string
  code: string
  expriessName: string
  remark?: string
  createBy: string
}

export interface ParcelTracking {
  /** 500: the query failed, and `message` says why. */
  returnCode?: number
  message?: string
  state: number | string
  data: { context: string; time: string }[]
}
