import type { TransferControls } from '@/app/files/transferProgress'
import { uploadFile, uploadAll } from '@/app/files/upload'
import { chooseOption } from '@/components/dialogs/chooseOption'
import { fileAddress } from '@/components/files/attachments'
import { chooseVideoFile, choosePictures } from '@/components/files/chooseMedia'
import { askAddress } from './webAddress'

export type MediaKind = 'image' | 'video' | 'audio'

async function typedSource(title: string, current: string) {
  const address = await askAddress(title, current)
  return address ? [address] : []
}

/** Where new media come from: the addresses of uploaded files, or one that the user types. */
export async function chooseMediaAddresses(kind: MediaKind, current = '') {
  if (kind === 'audio') return typedSource('音频链接', current)
  const place = await chooseOption(['本地选取', '远程链接'])
  if (!place) return []
  if (place === '远程链接') return typedSource(kind === 'image' ? '图片链接' : '视频链接', current)
  const film = kind === 'video' && (await chooseVideoFile())
  const files = kind === 'image' ? await choosePictures({ count: current ? 1 : 9 }) : film ? [film] : []
  const store = async (file: File, run: TransferControls) =>
    fileAddress({ url: await uploadFile(file, { flag: 1002, ...run }) })
  return files.length ? uploadAll(files, store, '上传中') : []
}
