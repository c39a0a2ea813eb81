import { defineStore } from 'pinia'
import type { CloudFile } from '@/api/records/cloud'
import { checkDrivePermission } from '@/app/files/storedFiles'
import { toast } from '@/app/toasts'
import { deleteSavedFile, saveFile } from '@/platform/files'
import { savedFilesKey } from '@/platform/storage'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { pinia } from '@/stores/pinia'

/** A file of the drive on this phone, or on its way there. */
export interface CloudDownloadRecord {
  pkid: string
  fileName: string
  fileType: string
  /** 0 to 100. */
  uploadPercent: number
  /** Where the copy lies on this phone; empty until it is saved. */
  fileUrl: string
  /** Bytes. */
  fileSize: number
  storage: true
  /** 2 once the copy is saved. */
  status: '' | 2
  /** The address that it came from, for its small picture. */
  source: string
}

const stored = () => getForUser<CloudDownloadRecord[]>(savedFilesKey) ?? []

const downloadStore = defineStore('downloads', {
  state: () => ({
    /** Saved copies, the newest first. They alone outlast the end of the app, and stay until their user signs out. */
    saved: stored(),
    running: [] as CloudDownloadRecord[],
  }),
  getters: {
    /** One record for each file: while it comes again, how far it is. */
    list: ({ saved, running }) => [
      ...running,
      ...saved.filter(({ pkid }) => running.every(record => record.pkid !== pkid)),
    ],
  },
  actions: {
    /** They are those of another user after a change of the company. */
    renew() {
      this.saved = stored()
    },

    /** Another window of the app may have saved some as well. */
    keep(record: CloudDownloadRecord) {
      const others = stored().filter(({ pkid }) => pkid !== record.pkid)
      this.saved = [record, ...others]
      saveForUser(savedFilesKey, this.saved)
    },

    /** Whether the copy is saved. */
    async download({ pkid, fileShowName: fileName, fileType, fileUrl: source, fileSize }: CloudFile) {
      const record: CloudDownloadRecord = {
        pkid,
        fileName,
        fileType,
        source,
        fileSize,
        uploadPercent: 0,
        fileUrl: '',
        storage: true,
        status: '',
      }
      this.running.unshift(record)
      const own = this.running[0]
      try {
        const { path, size } = await saveFile(source, fileName, {
          // 100 is for the copy that is saved.
          onProgress: part => (own.uploadPercent = Math.min(Math.floor(part * 100), 99)),
        })
        // The session has ended: nothing of it stays.
        if (!this.running.includes(own)) return void deleteSavedFile(path)
        const former = stored().find(saved => saved.pkid === pkid)
        this.keep({ ...record, uploadPercent: 100, status: 2, fileUrl: path, fileSize: size })
        if (former) void deleteSavedFile(former.fileUrl)
        return true
      } catch (error) {
        console.error(fileName, error)
        if (this.running.includes(own)) toast('下载失败')
      } finally {
        this.running = this.running.filter(each => each !== own)
      }
    },
  },
})

export const useDownloadStore = () => downloadStore(pinia)

/** Keeps copies of files on this phone, all at once. Settles when all have ended: whether each was saved. */
export async function downloadCloudFiles(files: CloudFile[]) {
  const saved = await Promise.all(
    // A file without an address is one that the user may not view.
    files.map(
      async file =>
        (file.fileUrl || (await checkDrivePermission(file.pkid))) && useDownloadStore().download(file),
    ),
  )
  return saved.every(Boolean)
}
