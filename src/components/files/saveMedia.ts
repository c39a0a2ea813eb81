import { toast, sysToast } from '@/app/toasts'
import { useAsyncAction } from '@/app/requests/asyncAction'
import { withTransferProgress } from '@/app/files/transferProgress'
import { download, saveAs } from '@/platform/files'
import { saveImage, saveVideo } from '@/platform/media'
import { onPhone } from '@/platform/system'

/** Saves a picture in the phone's album, or downloads it in a browser. Returns whether it worked. */
export async function savePicture(address: string, name?: string) {
  try {
    await saveImage(address, name)
  } catch {
    toast('保存失败')
    return false
  }
  void sysToast('成功保存在相册', 'success')
  return true
}

/** Saves a video in the phone's album, or downloads it in a browser. */
export const { run: saveVideoFile } = useAsyncAction(async (address: string, name?: string) => {
  const storedName = address.split(/[?#]/)[0].split('/').at(-1)!
  if (!onPhone) return saveAs(address, name || storedName)
  try {
    // The album only accepts videos with an extension, which `name` may lack.
    await withTransferProgress(run => download(address, storedName, run), '下载中...')
  } catch (error) {
    return (error as Error).name === 'AbortError' ? undefined : toast('下载失败')
  }
  try {
    await saveVideo()
  } catch {
    return toast('视频保存失败')
  }
  void sysToast('视频保存成功', 'success')
})
