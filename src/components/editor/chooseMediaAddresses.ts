import type { TransferControls } from '@/app/files/transferProgress'
import { uploadFile, uploadAll } from '@/app/files/upload'
import { chooseOption } from '@/components/dialogs/chooseOption'
import { fileAddress } from '@/components/files/attachments'
import { chooseVideoFile, choosePictures } from '@/components/files/chooseMedia'
import { askAddress } from './webAddress'

export type MediaKind = 'image' | 'video' | 'audio'

async function askForAddress(title: string, current: string) {
  const address = await askAddress(title, current)
  return address ? [address] : []
}

/** Lets the user upload pictures or a video, or enter a URL. Returns the addresses. */
export async function chooseMediaAddresses(kind: MediaKind, current = '') {
  if (kind === 'audio') return askForAddress('音频链接', current)
  const source = await chooseOption(['本地选取', '远程链接'])
  if (!source) return []
  if (source === '远程链接') return askForAddress(kind === 'image' ? '图片链接' : '视频链接', current)
  const video = kind === 'video' && (await chooseVideoFile())
  const files = kind === 'image' ? await choosePictures({ count: current ? 1 : 9 }) : video ? [video] : []
  const upload = async (file: File, run: TransferControls) =>
    fileAddress({ url: await uploadFile(file, { flag: 1002, ...run }) })
  return files.length ? uploadAll(files, upload, '上传中') : []
}
