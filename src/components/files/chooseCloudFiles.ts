import type { CloudFile, CloudListType } from '@/api/records/cloud'
import type { Id } from '@/api/records/common'
import { openForAnswer } from '@/app/navigation/pageStack'

/**
 * Lets the user pick files of the drive, beginning in a folder or at the top of an area. Nothing when they go back.
 *
 *     const files = await chooseCloudFiles({ type: 4, pkid: parentPkid || 0 })
 */
export const chooseCloudFiles = (place: { type: CloudListType; pkid?: Id }) =>
  openForAnswer<CloudFile[]>('/cloud_packages/cloud/folder-details', { ...place, isChat: true })
