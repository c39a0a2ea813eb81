import { storeFile, tellUploadFailure, UploadFailure } from '@/app/upload'
import { hideLoading, showLoading, sysToast } from '@/app/notices'
import { serverConfig } from '@/app/settings'
import type { Recording } from '@/platform/recorder'

export const shortestRecording = 1000

/** What the finger's rise in px means for the recording under way. */
export function riseMeaning(rise: number) {
  if (rise > 100) return { title: '松开手指，取消发送', keep: false }
  return { title: rise > 20 ? '上划可取消' : '正在录音', keep: true }
}

/** The words of a recording; nothing when it was too short or could not be understood. */
export async function recognise({ file, duration }: Recording) {
  if (duration < shortestRecording) return void sysToast('录音时间太短')
  void showLoading('语音识别中')
  try {
    const text = await storeFile(file, {
      api: `${serverConfig.apiBaseUrl}/office/meeting/recordingToText`,
      fields: {},
    })
    void hideLoading()
    void sysToast('语音识别完成')
    return text
  } catch (error) {
    void hideLoading()
    if (error instanceof UploadFailure && error.reason === 'transfer') void sysToast('语音识别失败')
    else tellUploadFailure(error)
  }
}
