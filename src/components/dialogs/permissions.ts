import type { SystemPermission } from '@/platform/permission'
import { localGet, localSave } from '@/platform/storage'

export interface PermissionTips {
  /** Name under which the user's answer to the permission request is stored. */
  key: string
  title: string
  /** Says what the permission is for. Shown while the phone asks for it. */
  tips: string
  permission: SystemPermission[]
}

const camera: SystemPermission[] = ['camera']

export const permissionTips = {
  CAMERA: {
    key: 'CAMERA',
    title: '相机权限',
    tips: '用于视频通话和拍摄照片，例如打卡拍照、在正文中插入图片',
    permission: camera,
  },
  CAMERA_STORAGE: {
    key: 'CAMERA_STORAGE',
    title: '相机和相册权限',
    tips: '用于拍摄或选择图片，并发送或上传',
    permission: camera,
  },
  CAMERA_VIDEO_STORAGE: {
    key: 'CAMERA_VIDEO_STORAGE',
    title: '相机和视频权限',
    tips: '用于拍摄或选择视频，并发送或上传',
    permission: camera,
  },
  STORAGE: {
    key: 'STORAGE',
    title: '存储权限',
    tips: '用于选择要发送或上传的文件',
    permission: [],
  },
  RECORD_AUDIO: {
    key: 'RECORD_AUDIO',
    title: '麦克风权限',
    tips: '用于通话、录制语音消息、会议录音和语音输入',
    permission: ['microphone'],
  },
  LOCATION: {
    key: 'LOCATION',
    title: '位置权限',
    tips: '用于考勤打卡、发送位置和查找附近的客户',
    permission: ['location'],
  },
  CALL_PHONE: {
    key: 'CALL_PHONE',
    title: '电话权限',
    tips: '用于直接拨打联系人的电话',
    permission: [],
  },
} satisfies Record<string, PermissionTips>

export type PermissionKey = keyof typeof permissionTips

export const permissionAnswers = () => localGet<Record<string, number>>('permission') ?? {}

export const storePermissionAnswer = (key: PermissionKey, answer: number) =>
  localSave('permission', { ...permissionAnswers(), [permissionTips[key].key]: answer })

/** Browsers set the error's name, geolocation errors have code 1, and native errors only have a message. */
export const isPermissionDenied = (failure: unknown) => {
  const {
    name = '',
    code,
    message = '',
  } = (failure ?? {}) as { name?: string; code?: unknown; message?: string }
  return name === 'NotAllowedError' || code === 1 || /denied|permission/i.test(message)
}
