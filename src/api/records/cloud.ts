/** The areas of the drive: own files, shared ones, the department's, folders of conversations. */
export type CloudListType = 1 | 2 | 3 | 4

/** A file or folder of the drive. */
export interface CloudFile {
  pkid: string
  fileNickName?: string
  fileShowName: string
  filePath: string
  fileUrl: string
  /** The extension; "list" marks a folder. */
  fileType: string
  /** Bytes. */
  fileSize: number
  listType: CloudListType
  /** "0" at the root of an area. */
  parentPkid: string
  /** Area and folder, in lists that go through several. */
  where?: string
  /** 1 live, 0 in the recycle bin. */
  status: number
  /** Folders stand first with 0, files have 1. */
  sort: number
  createTime: string
}

/** An upload as the server notes it. */
export interface CloudTransferRecord {
  id: string
  fileName: string
  fileType: string
  fileUrl: string
  fileSize: number
  /** 0 and 1 in progress, 2 finished. */
  status: number
  /** 0 to 100. */
  uploadPercent: number
}
