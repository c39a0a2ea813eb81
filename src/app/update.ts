import { getAppVerson } from '@/api/service'
import { openLink } from '@/platform/links'
import { platform } from '@/platform/system'
import { toast } from './toasts'
import { openPage } from './navigation/pageStack'
import { appVersion } from '@/platform/settings'

/** A new version of the app, passed to the update page as JSON. */
export interface EditionInfo {
  describe: string
  edition_url: string
  edition_force: 0 | 1
  package_type: number
  edition_issue: number
  /** The version without dots. */
  edition_number: string
  edition_name: string
  edition_silence: 0 | 1
}

/** Opens the update page if there is a newer version. With `manual`, a toast says if there is none. */
export async function checkForUpdate(manual = '') {
  const answer = await getAppVerson({ os: platform, version: appVersion })
  if (!answer) return
  if (!answer.data) {
    if (manual) toast('已经是最新版本')
    return
  }
  const { version, fileUrl, content } = answer.data
  const edition: EditionInfo = {
    describe: content,
    edition_url: fileUrl,
    edition_force: 0,
    package_type: 1,
    edition_issue: 1,
    edition_number: version.replaceAll('.', ''),
    edition_name: version,
    edition_silence: 0,
  }
  await openPage('/common_packages/app-update/index', { obj: JSON.stringify(edition) })
}

/** Opens the download in the phone's browser, so that the system checks the package before installing it. */
export async function openPackage(address: string) {
  if (/^https:\/\//i.test(address)) await openLink(address)
  else toast('下载地址无效，请联系管理员')
}
