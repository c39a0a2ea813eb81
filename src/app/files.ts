import { isAuth } from '@/api/cloud'
import type { Id } from '@/api/records/common'
import type { ServerResponse } from '@/api/request'
import { download, openDocument, upload } from '@/platform/files'
import { useRootStore } from '@/stores/root'
import { $t, hideLoading, showLoading } from './notices'
import { serverConfig } from './settings'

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
export async function showFileUtl(address: string) {
  void showLoading()
  try {
    await openDocument((await download(address, nameOf(address))).path)
  } catch (error) {
    console.error(address, error)
    $t(textOf(error))
  } finally {
    void hideLoading()
  }
}

/** Uploads a file for the business area `flag` and yields its stored path. */
export async function uploadFile(file: File, fields: Record<string, unknown> = { flag: 1019 }) {
  void showLoading('资源上送中')
  try {
    const text = await upload(`${serverConfig.apiBaseUrl}/storage/v1/uploadAvatar`, file, {
      fields,
      headers: { Authorization: useRootStore().token },
    })
    const { code, msg, data } = JSON.parse(text) as ServerResponse<string>
    if (code !== 1000) throw new Error(msg)
    return data
  } catch (error) {
    $t(textOf(error))
    throw error
  } finally {
    void hideLoading()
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
