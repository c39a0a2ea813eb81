import { uploadFile, showUploadFailure, UploadFailure } from '@/app/files/upload'
import { hideLoading, showLoading, sysToast } from '@/app/toasts'
import { serverConfig } from '@/platform/settings'
import type { Recording } from '@/platform/recorder'

/** Returns the text of a recording, or `undefined` if the recognition failed. */
export async function speechToText({ file }: Recording) {
  void showLoading('语音识别中')
  try {
    const text = await uploadFile(file, {
      api: `${serverConfig.apiBaseUrl}/office/meeting/recordingToText`,
      fields: {},
    })
    void hideLoading()
    void sysToast('语音识别完成')
    return text
  } catch (error) {
    void hideLoading()
    if (error instanceof UploadFailure && error.reason === 'transfer') void sysToast('语音识别失败')
    else showUploadFailure(error)
  }
}
