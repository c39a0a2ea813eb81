import CameraIcon from '~icons/tabler/camera'
import CloudIcon from '~icons/tabler/cloud'
import FileIcon from '~icons/tabler/file'
import PlaceIcon from '~icons/tabler/map-pin'
import PhotosIcon from '~icons/tabler/photo'
import FilmIcon from '~icons/tabler/movie'
import VideoIcon from '~icons/tabler/video'
import WeChatIcon from '~icons/tabler/brand-wechat'
import { cacheId } from '@/api/service'
import type { PermissionKey } from '@/components/dialogs/permissions'
import { retryIfDenied, withPermission } from '@/components/dialogs/withPermission'
import { choosePictures, limitFiles } from '@/components/files/chooseMedia'
import { chooseFiles } from '@/platform/files'
import { chooseVideo, type MediaSource } from '@/platform/media'
import { hasMiniProgram, hasWeChat, openMiniProgram } from '@/platform/wechat'
import type { ChatExtension } from '../extensions'
import type { InputTool, InputContext } from '../input/inputContext'
import { registerSentFiles } from './chatFolder'
import { sendCloudFiles, sendFiles } from './sendFiles'
import { sendPosition } from './sendPlace'

registerSentFiles()

const permissions: Record<MediaSource, PermissionKey> = { camera: 'CAMERA', album: 'STORAGE' }

/** Lets the user choose files once the permission is granted, and sends them. */
const chooseAndSend = (source: MediaSource, choose: (source: MediaSource) => Promise<File[]>) =>
  function run(input: InputContext) {
    const key = permissions[source]
    withPermission(key, () =>
      choose(source).then(
        files => sendFiles(input, files),
        failure => retryIfDenied(key, failure, () => run(input)),
      ),
    )
  }

const sendImageMessage = (source: MediaSource) =>
  chooseAndSend(source, source => choosePictures({ sources: [source], count: 9 }))
const sendVideoMessage = (source: MediaSource) =>
  chooseAndSend(source, async source => [await chooseVideo({ source })].filter(video => !!video))

/** Opens the mini program, from which users send WeChat documents to this chat. */
function openWeChat({ chat: { to, type } }: InputContext) {
  void cacheId({ getToAccount: to, conversationType: type })
  const query = `computed=${encodeURIComponent(to)}&prop=${encodeURIComponent(type)}`
  void openMiniProgram('subPackages/friend-list/wx-upload-friend', query)
}

const tools: Omit<InputTool, 'order'>[] = [
  { name: '微信文件', icon: WeChatIcon, shows: () => hasWeChat && hasMiniProgram, run: openWeChat },
  { name: '位置', icon: PlaceIcon, run: sendPosition },
  { name: '拍摄照片', icon: CameraIcon, run: sendImageMessage('camera') },
  { name: '发送图片', icon: PhotosIcon, run: sendImageMessage('album') },
  { name: '拍摄视频', icon: VideoIcon, run: sendVideoMessage('camera') },
  { name: '发送视频', icon: FilmIcon, run: sendVideoMessage('album') },
  { name: '云盘', icon: CloudIcon, run: sendCloudFiles },
  {
    name: '文件',
    icon: FileIcon,
    run: chooseAndSend('album', async () => limitFiles(await chooseFiles({ count: Infinity }), 9)),
  },
]

/** Tools for sending files and places. Their `order` has gaps for the tools of other features. */
export const chat: ChatExtension = {
  tools: tools.map((tool, index) => ({ ...tool, order: 10 * (index + 1) })),
}
