/** 1 own files, 2 shared files, 3 files of the department, 4 folders of conversations. */
export type CloudListType = 1 | 2 | 3 | 4

/** A file or folder of the drive. */
export interface CloudFile {
  pkid: string
  fileNickName?: string
  fileShowName: string
  filePath: string
  fileUrl: string
  /** The extension, or "list" for folders. */
  fileType: string
  /** In bytes. */
  fileSize: number
  listType: CloudListType
  /** Id of the parent folder, or "0" at the top. */
  parentPkid: string
  /** For example "我的文件 / 合同". Only in the recycle bin and in searches of the whole drive. */
  where?: string
  /** 1 available, 0 in the recycle bin. */
  status: number
  /** 0 for folders, which come first, and 1 for files. */
  sort: number
  createTime: string
}

export interface CloudTransferRecord {
  id: string
  fileName: string
  fileType: string
  fileUrl: string
  fileSize: number
  /** 0 and 1 running, 2 finished. */
  status: number
  /** From 0 to 100. */
  uploadPercent: number
}
