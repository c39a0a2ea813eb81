import { inject, provide, type InjectionKey } from 'vue'
import { isPictureName } from '@/app/files/fileNames'
import { jsonField } from '@/app/formatting/values'
import { TYPES, type MessageElement } from '@/chat/client/types'
import { fileAddress } from '@/components/files/attachments'
import { showPictures } from '@/components/files/mediaViewer'

/** A file in a chat, stored in the `data` of a "yunPan" message. */
export interface ChatFile {
  fileName: string
  /** Complete URL, or a path on the server. */
  filePath: string
  /** In bytes. */
  fileSize?: number
  fileType: string
  /** Id in the cloud drive. Empty for pictures, and for other files until they are added to the drive. */
  fileId: string
}

export const chatFileOf = (message: MessageElement) =>
  (message.type === TYPES.CUSTOM &&
    message.payload.description === 'yunPan' &&
    jsonField<ChatFile>(message.payload.data, 'parse')) ||
  undefined

const pictureUrlsIn = (messages: MessageElement[]) =>
  messages.flatMap(message => {
    if (message.type === TYPES.IMAGE) return message.payload.imageInfoArray.slice(0, 1).map(({ url }) => url)
    return [chatFileOf(message)?.filePath ?? ''].filter(isPictureName)
  })

const picturesKey: InjectionKey<() => string[]> = Symbol('pictures')

/** Lets users swipe through all pictures of the page. `messages` is only called when a picture is opened. */
export const providePictures = (messages: () => MessageElement[]) =>
  provide(picturesKey, () => pictureUrlsIn(messages()))

/** Returns a function that opens a picture in a gallery of all pictures of the page. */
export function useOpenPicture() {
  const getPictures = inject(picturesKey, () => [])
  return (picture: string) => {
    const pictures = getPictures()
    const index = pictures.indexOf(picture)
    const gallery = index < 0 ? [picture] : pictures
    return showPictures(
      gallery.map(url => fileAddress({ url })),
      Math.max(0, index),
    )
  }
}
