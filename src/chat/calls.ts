import { $t } from '@/app/notices'

/** The company server carries no voice and video calls. */
export const startCall = () => $t('暂不支持语音和视频通话')
