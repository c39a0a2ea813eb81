import type { CloudFile, CloudListType } from '@/api/records/cloud'
import type { Id } from '@/api/records/common'
import { openForAnswer } from '@/app/navigation/pageStack'

/**
 * Lets the user choose files from the drive, starting in a folder or at the top of one of its areas. `undefined` if
 * they go back.
 *
 *     const files = await chooseCloudFiles({ type: 4, pkid: parentPkid || 0 })
 */
export const chooseCloudFiles = (place: { type: CloudListType; pkid?: Id }) =>
  openForAnswer<CloudFile[]>('/cloud_packages/cloud/folder-details', { ...place, isChat: true })
