import { z } from 'zod'
import { TYPES } from '../../src/chat/client/types'

export const id = z.string().min(1).max(128)
export const ids = z.array(id).max(5000)
export const shortText = z.string().max(200)
export const longText = z.string().max(20_000)
export const address = z.string().max(2000)

/** Types of messages that phones may send. Only the server sends others. */
export const messageElements = z.discriminatedUnion('type', [
  z.object({
    type: z.literal(TYPES.TEXT),
    payload: z.object({ text: z.string().max(100_000), atUserList: ids.optional() }),
  }),
  z.object({
    type: z.literal(TYPES.CUSTOM),
    payload: z.looseObject({ data: z.string(), description: z.string(), extension: z.string() }),
  }),
  z.object({
    type: z.literal(TYPES.SOUND),
    payload: z.object({
      url: address,
      remoteAudioUrl: address,
      uuid: shortText,
      size: z.number(),
      second: z.number(),
    }),
  }),
  z.object({
    type: z.literal(TYPES.MERGED),
    payload: z.object({
      title: longText,
      abstractList: z.array(z.string()),
      compatibleText: z.string(),
      messageList: z.array(
        z.object({
          ID: shortText,
          nick: shortText,
          avatar: address,
          time: z.number(),
          messageBody: z.array(z.object({ type: shortText, payload: z.looseObject({}) })),
        }),
      ),
    }),
  }),
  z.object({
    type: z.literal(TYPES.IMAGE),
    payload: z.looseObject({ imageInfoArray: z.array(z.looseObject({ url: address })) }),
  }),
  z.object({ type: z.literal(TYPES.VIDEO), payload: z.looseObject({ videoUrl: address }) }),
  z.object({
    type: z.literal(TYPES.FILE),
    payload: z.looseObject({ fileName: shortText, fileUrl: address }),
  }),
  z.object({ type: z.literal(TYPES.FACE), payload: z.object({ index: z.number(), data: shortText }) }),
])
