import { rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Context } from 'hono'
import type { CloudTransferRecord } from '../../src/api/records/cloud'
import type { SessionUser } from '../../src/api/records/session'
import { change } from '../http/responses'
import { afterCommit, retryUntilSaved } from '../storage/database'
import { Records, type PageQuery, type Stored } from '../storage/records'
import type { RouteEnv, Services } from '../services'
import { receiveFile, type Upload } from '../http/uploads'

type Transfer = Omit<CloudTransferRecord, 'id' | 'fileUrl'> & { filePath: string }

/** Running and finished uploads to the drive. */
export class Transfers {
  private readonly transfers

  constructor(private readonly services: Services) {
    this.transfers = new Records<Transfer>(services.db, 'cloud-transfer', {
      fields: ['status'],
      orders: [['createId', { status: 'asc' }]],
    })
    // Removes uploads that broke off when the server stopped.
    this.removeUnfinished(this.transfers.ids({ where: { status: 1 } }))
  }

  private removeUnfinished(ids: string[]) {
    retryUntilSaved(() => ids.forEach(id => this.transfers.remove(id)))
  }

  running = ({ userId }: SessionUser) => this.transfers.list({ ownerId: userId, where: { status: 1 } })

  page = (page: PageQuery, { userId }: SessionUser) =>
    this.transfers.page(page, { ownerId: userId, order: { status: 'asc' } })

  /** Receives a file, which `list` adds to the drive. Uploads that fail or are repeated leave nothing behind. */
  async receive(
    c: Context<RouteEnv>,
    { companyId, userId }: SessionUser,
    list: (upload: Upload) => { fileType: string },
  ) {
    const { filesFolder, now } = this.services
    const fileSize = Number(c.req.header('Content-Length')) || 0
    const started = { fileType: '', filePath: '', fileSize, status: 1, uploadPercent: 0 }
    const start = (fileName: string) =>
      this.transfers.insert({ ...started, fileName }, { companyId, ownerId: userId, createdAt: now() })
    let transfer: Stored<Transfer> | undefined
    let upload: Upload | undefined
    let isListed = false
    try {
      upload = await receiveFile(c, this.services, (size, name) => {
        transfer ??= start(name)
        const uploadPercent = Math.min(Math.floor((size / (fileSize || Infinity)) * 100), 99)
        if (uploadPercent > transfer.uploadPercent)
          transfer = this.transfers.change(transfer.id, { uploadPercent })!
      })
      const { name: fileName, path: filePath, size } = upload
      return change(c, () => {
        const listed = list(upload!)
        const { fileType } = listed
        const finished = { fileName, fileType, filePath, fileSize: size, status: 2, uploadPercent: 100 }
        this.transfers.change((transfer ?? start(fileName)).id, finished)
        afterCommit(this.services.db, () => (isListed = true))
        return listed
      })
    } finally {
      if (!isListed) {
        // The file first, since the disk may be full.
        if (upload) await rm(join(filesFolder, basename(upload.path)), { force: true })
        if (transfer) this.removeUnfinished([transfer.id])
      }
    }
  }
}
