import type { WireMessage } from './protocol'
import type { MergedHistoryPayload, MessageElement, Payloads } from './types'

/**
 * The fields that the app relies on, for each type of message. The single item of an array is the template for all
 * its items.
 */
const emptyPayloads: { [Type in keyof Payloads]: Payloads[Type] } = {
  TIMTextElem: { text: '' },
  TIMCustomElem: { data: '', description: '', extension: '' },
  TIMSoundElem: { url: '', remoteAudioUrl: '', uuid: '', size: 0, second: 0 },
  TIMImageElem: { imageInfoArray: [{ url: '' }] },
  TIMVideoFileElem: { videoUrl: '' },
  TIMFileElem: { fileName: '', fileUrl: '' },
  TIMFaceElem: { index: 0, data: '' },
  TIMRelayElem: {
    title: '',
    messageList: [{ ID: '', nick: '', avatar: '', time: 0, messageBody: [{ type: 'TIMTextElem' } as never] }],
    abstractList: [''],
    compatibleText: '',
  },
  TIMGroupTipElem: {
    operationType: 7,
    operatorID: '',
    operatorNick: '',
    memberList: [{ userID: '', nick: '' }],
  },
  SystemNotice: { operationType: 0, operatorID: '', groupProfile: { groupID: '', name: '' } },
}

type Fields = Record<string, unknown>
const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** Returns the value if it has the template's type, else the template. Adds missing fields to objects. */
function repairValue(template: unknown, value: unknown): unknown {
  if (Array.isArray(template)) {
    const [entry] = template as unknown[]
    const isLike = (value: unknown) => (isRecord(entry) ? isRecord(value) : typeof value === typeof entry)
    return Array.isArray(value) ? value.filter(isLike).map(value => repairValue(entry, value)) : []
  }
  if (!isRecord(template)) return typeof value === typeof template ? value : template
  const fields = isRecord(value) ? value : {}
  const complete = Object.entries(template).map(([name, example]) => [
    name,
    repairValue(example, fields[name]),
  ])
  return { ...fields, ...Object.fromEntries(complete) }
}

/** Adds missing fields to a message's content, with empty values. */
export function repairElement<Element extends MessageElement>(element: Element): Element {
  const payload = repairValue(emptyPayloads[element.type] ?? {}, element.payload)
  if (element.type === 'TIMRelayElem')
    for (const message of (payload as MergedHistoryPayload).messageList)
      message.messageBody = message.messageBody.map(repairElement)
  return { ...element, payload }
}

const isComplete = (message: unknown) =>
  isRecord(message) &&
  ['ID', 'from', 'to', 'conversationType'].every(field => typeof message[field] === 'string')

/** Drops messages that lack the fields needed to find their conversation. */
export const withoutIncomplete = (messages: WireMessage[]) => messages.filter(isComplete)
