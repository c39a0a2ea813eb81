import { inject, provide, type InjectionKey } from 'vue'
import { isPictureName } from '@/app/files/fileNames'
import { jsonField } from '@/app/formatting/values'
import { TYPES, type MessageElement } from '@/chat/client/types'
import { fileAddress } from '@/components/files/attachments'
import { showPictures } from '@/components/files/mediaViewer'

/** A file in a chat: the record in the `data` of a "yunPan" message. */
export interface YunPanFile {
  fileName: string
  /** A complete address. */
  filePath: string
  /** Bytes. */
  fileSize?: number
  fileType: string
  /** Its place in the cloud drive; empty for pictures, and until it has one. */
  fileId: string
}

/** The file that a message carries, if it does. */
export const yunPanFile = (message: MessageElement) =>
  (message.type === TYPES.CUSTOM &&
    message.payload.description === 'yunPan' &&
    jsonField<YunPanFile>(message.payload.data, 'parse')) ||
  undefined

/** The addresses of the pictures among some messages, in their order. */
const messageToImgUrls = (messages: MessageElement[]) =>
  messages.flatMap(message => {
    if (message.type === TYPES.IMAGE) return message.payload.imageInfoArray.slice(0, 1).map(({ url }) => url)
    return [yunPanFile(message)?.filePath ?? ''].filter(isPictureName)
  })

const picturesKey: InjectionKey<() => string[]> = Symbol('pictures')

/** Lets the reader swipe through the pictures of all messages that the page shows. They are listed when one opens. */
export const providePictures = (messages: () => MessageElement[]) =>
  provide(picturesKey, () => messageToImgUrls(messages()))

/** Yields the function that opens a picture, among the others of the page. */
export function usePictures() {
  const listed = inject(picturesKey, () => [])
  return (picture: string) => {
    const pictures = listed()
    const place = pictures.indexOf(picture)
    const shown = place < 0 ? [picture] : pictures
    return showPictures(
      shown.map(url => fileAddress({ url })),
      Math.max(0, place),
    )
  }
}
