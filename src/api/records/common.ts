export type Id = string | number

/** One page of a list, with the number of all its records. */
export interface Page<Row> {
  list: Row[]
  total: number
}

/** One uploaded file of a record. Forms save a list of them as JSON text. */
export interface AttachmentItem {
  /** Upload time in milliseconds, or the id of the chat element it came from. */
  uid: Id
  name: string
  status?: string
  /** The stored path, shown after the session's `urlPrefix`, or a complete address. */
  url: string
  /** The name's extension. */
  type: string
  size?: number
  /** `url` is complete. */
  defaultUrl?: boolean
  fileUrl?: string
  /** Id in the cloud drive, needed for editing online. */
  pkid?: Id
  createTime?: string
}
