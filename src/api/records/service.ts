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

/** A parcel as its card in the chat knows it. */
export interface ParcelQuery {
  logisticCode: string
  phonenumber: string
  /** The courier company. */
  code: string
  expriessName: string
  remark?: string
  /** Who shared it. */
  createBy: string
}

export interface ParcelTracking {
  /** 500: the courier company gave no answer, and `message` says why. */
  returnCode?: number | string
  message?: string
  state?: number | string
  /** The latest first. */
  data?: { context: string; time: string }[]
}
