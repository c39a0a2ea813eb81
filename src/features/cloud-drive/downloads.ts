import { defineStore } from 'pinia'
import type { CloudFile } from '@/api/records/cloud'
import { checkDrivePermission } from '@/app/files/storedFiles'
import { toast } from '@/app/toasts'
import { deleteSavedFile, saveFile } from '@/platform/files'
import { savedFilesKey } from '@/platform/storage'
import { getForUser, saveForUser } from '@/stores/userStorage'
import { pinia } from '@/stores/pinia'

/** A file of the cloud drive that is saved on this phone, or being downloaded. */
export interface CloudDownloadRecord {
  pkid: string
  fileName: string
  fileType: string
  /** 0 to 100. */
  uploadPercent: number
  /** Path on this phone. Empty until the download ends. */
  fileUrl: string
  /** In bytes. */
  fileSize: number
  storage: true
  /** 2 after the download. */
  status: '' | 2
  /** URL in the cloud drive, for the thumbnail. */
  source: string
}

const loadSaved = () => getForUser<CloudDownloadRecord[]>(savedFilesKey) ?? []

const downloadStore = defineStore('downloads', {
  state: () => ({
    /** Downloaded files, newest first. They stay until the user signs out. Running downloads end with the app. */
    saved: loadSaved(),
    running: [] as CloudDownloadRecord[],
  }),
  getters: {
    /** One entry per file. While a file is downloaded again, the saved one is hidden. */
    list: ({ saved, running }) => [
      ...running,
      ...saved.filter(({ pkid }) => running.every(record => record.pkid !== pkid)),
    ],
  },
  actions: {
    /** Called when the list of downloads opens, since each company's account has its own files. */
    reloadSaved() {
      this.saved = loadSaved()
    },

    /** Reads the stored list first, since other windows of the app may have changed it. */
    addSaved(record: CloudDownloadRecord) {
      const others = loadSaved().filter(({ pkid }) => pkid !== record.pkid)
      this.saved = [record, ...others]
      saveForUser(savedFilesKey, this.saved)
    },

    /** Returns whether the file is saved. */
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
      const ownRecord = this.running[0]
      try {
        const { path, size } = await saveFile(source, fileName, {
          // 100 is reserved for saved files.
          onProgress: part => (ownRecord.uploadPercent = Math.min(Math.floor(part * 100), 99)),
        })
        // The user has signed out in the meantime, so their file is deleted.
        if (!this.running.includes(ownRecord)) return void deleteSavedFile(path)
        const previous = loadSaved().find(saved => saved.pkid === pkid)
        this.addSaved({ ...record, uploadPercent: 100, status: 2, fileUrl: path, fileSize: size })
        if (previous) void deleteSavedFile(previous.fileUrl)
        return true
      } catch (error) {
        console.error(fileName, error)
        if (this.running.includes(ownRecord)) toast('下载失败')
      } finally {
        this.running = this.running.filter(each => each !== ownRecord)
      }
    },
  },
})

export const useDownloadStore = () => downloadStore(pinia)

/** Downloads files in parallel. Returns whether all are saved. */
export async function downloadCloudFiles(files: CloudFile[]) {
  const saved = await Promise.all(
    // Files without a URL require a permission. Users who lack it see why.
    files.map(
      async file =>
        (file.fileUrl || (await checkDrivePermission(file.pkid))) && useDownloadStore().download(file),
    ),
  )
  return saved.every(Boolean)
}
