/** The areas of the drive: own files, shared ones, the department's, folders of conversations. */
export type CloudListType = 1 | 2 | 3 | 4

/** A file or folder of the drive. */
export interface CloudFile {
  pkid: string
  fileShowName: string
  filePath: string
  fileUrl: string
  fileType: string
  fileSize: number
  listType: CloudListType
  parentPkid: string
}

export interface Transfer {
  id: string
}
