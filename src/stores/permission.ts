import 'vant/es/dialog/style/index'
import { defineStore } from 'pinia'
import { closeDialog, showDialog } from 'vant'
import {
  gotoAppPermissionSetting,
  requestAndroidPermission,
  type SystemPermission,
} from '@/platform/permission'
import { isIOS } from '@/platform/system'
import { pinia } from './pinia'

interface Explanation {
  title: string
  content: string
  /** Action that stores whether the permission is granted. */
  methods: `SET_${PermissionKind}`
}

const contactsTexts = ['通讯录权限申请说明', '****需要访问联系人，以便添加联系人到通讯录。'] as const
const texts = {
  WRITE_EXTERNAL_STORAGE: [
    '存储空间/照片权限申请说明',
    '****需要获取相册权限，以便识别图片、上传图片或视频。',
  ],
  ACCESS_FINE_LOCATION: ['地理位置权限申请说明', '****需要获取当前位置，以便进行定位签到或设置活动地址。'],
  CALL_PHONE: ['拨打/管理电话权限申请说明', '****需要获取电话权限，以便拨打电话。'],
  CAMERA: ['相机权限使用说明', '****需要获取相机权限，以便扫描二维码、拍摄以及录制视频。'],
  RECORD_AUDIO: ['录音权限申请说明', '****需要获取麦克风权限，以便进行录音。'],
  READ_CONTACTS: contactsTexts,
  WRITE_CONTACTS: contactsTexts,
} as const

export type PermissionKind = keyof typeof texts

/** Android permissions to request. Kinds without an entry need none, since the system has its own screens for them. */
const systemPermissions: Partial<Record<PermissionKind, SystemPermission[]>> = {
  ACCESS_FINE_LOCATION: ['location'],
  CAMERA: ['camera'],
  RECORD_AUDIO: ['microphone'],
}

const mapping = Object.fromEntries(
  Object.entries(texts).map(([kind, [title, content]]) => [kind, { title, content, methods: `SET_${kind}` }]),
) as Record<PermissionKind, Explanation>

/** Results of the last permission requests. `PermissionPrompt` stores its answers for longer. */
const permissionStore = defineStore('permission', {
  state: () => ({
    WRITE_EXTERNAL_STORAGE: false,
    ACCESS_FINE_LOCATION: false,
    CALL_PHONE: false,
    CAMERA: false,
    RECORD_AUDIO: false,
    READ_CONTACTS: false,
    WRITE_CONTACTS: false,
    isIos: isIOS,
    mapping,
  }),
  actions: {
    SET_WRITE_EXTERNAL_STORAGE(granted: boolean) {
      this.WRITE_EXTERNAL_STORAGE = granted
    },
    SET_ACCESS_FINE_LOCATION(granted: boolean) {
      this.ACCESS_FINE_LOCATION = granted
    },
    SET_CALL_PHONE(granted: boolean) {
      this.CALL_PHONE = granted
    },
    SET_CAMERA(granted: boolean) {
      this.CAMERA = granted
    },
    SET_RECORD_AUDIO(granted: boolean) {
      this.RECORD_AUDIO = granted
    },
    SET_READ_CONTACTS(granted: boolean) {
      this.READ_CONTACTS = granted
    },
    SET_WRITE_CONTACTS(granted: boolean) {
      this.WRITE_CONTACTS = granted
    },
    /** Returns 1 if the permission is granted (on iOS always), else 0. Explains the reason while the system asks. */
    async requestPermissions(kind: PermissionKind) {
      if (this.isIos) return 1
      const explanation = this[kind] ? undefined : this.nativeObjView(kind)
      explanation?.show()
      const result = await requestAndroidPermission(systemPermissions[kind] ?? [], explanation?.close)
      this[this.mapping[kind].methods](result === 1)
      return result
    },
    /** Dialog that explains why the app needs a permission. */
    nativeObjView(kind: PermissionKind) {
      const message = this.mapping[kind].content
      return {
        show: () => void showDialog({ title: '权限使用说明', message, showConfirmButton: false }),
        close: closeDialog,
      }
    },
    gotoAppPermissionSetting,
  },
})

export const usePermissionStore = () => permissionStore(pinia)
