import { isAuth } from '@/api/cloud'
import type { Id } from '@/api/records/common'
import { download, openDocument } from '@/platform/files'
import { $t, hideLoading, showLoading } from './notices'
import { storeFile, tellUploadFailure, whileUploading } from './upload'

const textOf = (error: unknown) =>
  (error instanceof Error && !(error instanceof SyntaxError) && error.message) || '网络异常'

/** The file's name at the end of its address. */
function nameOf(address: string) {
  const [path] = address.split(/[?#]/)
  const name = path.slice(path.lastIndexOf('/') + 1)
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}

/** Downloads a file and opens it in the phone's document viewer. */
export async function showFileUtl(address: string, name = nameOf(address)) {
  void showLoading()
  try {
    await openDocument((await download(address, name)).path)
  } catch (error) {
    console.error(address, error)
    $t(textOf(error))
  } finally {
    void hideLoading()
  }
}

/** Uploads a file for the business area `flag` and yields its stored path. */
export async function uploadFile(file: File, fields: Record<string, unknown> = { flag: 1019 }) {
  try {
    return await whileUploading(onProgress => storeFile(file, { fields, onProgress }), '资源上送中')
  } catch (error) {
    tellUploadFailure(error)
    throw error
  }
}

/** Whether the user may open a file of the cloud drive; says why not. */
export async function getOptAuth(pkid: Id) {
  const right = (await isAuth({ pkid }))?.data
  if (right === undefined || right === null) $t('权限校验失败')
  else if (right === -1) $t('无操作权限')
  else if (right === 5) $t('无查看权限')
  else return true
  return false
}
