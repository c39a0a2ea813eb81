export type Id = string | number

/** A page of a list. `total` counts the records of all pages. */
export interface Page<Row> {
  list: Row[]
  total: number
}

/** A file attached to a record. Many forms save a list of them as JSON text. */
export interface AttachmentItem {
  uid: Id
  name: string
  status?: string
  /** A stored path, which needs the session's `urlPrefix`, or a complete address. */
  url: string
  /** Extension or MIME subtype. */
  type: string
  size?: number
  /** Whether `url` is a complete address. */
  defaultUrl?: boolean
  fileUrl?: string
  /** Id in the cloud drive, for opening the file online. */
  pkid?: Id
  createTime?: string
}
