import type { WireMessage } from './protocol'
import type { MergedHistoryPayload, MessageElement, Payloads } from './types'

/** What every reader of a message relies on, by its kind. A list shows what one entry of it has. */
const least: { [Type in keyof Payloads]: Payloads[Type] } = {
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

/** The given value if it is of the same kind as the standard, with all the fields that the standard has. */
function mended(standard: unknown, given: unknown): unknown {
  if (Array.isArray(standard)) {
    const [entry] = standard as unknown[]
    const isLike = (value: unknown) => (isRecord(entry) ? isRecord(value) : typeof value === typeof entry)
    return Array.isArray(given) ? given.filter(isLike).map(value => mended(entry, value)) : []
  }
  if (!isRecord(standard)) return typeof given === typeof standard ? given : standard
  const fields = isRecord(given) ? given : {}
  const complete = Object.entries(standard).map(([name, value]) => [name, mended(value, fields[name])])
  return { ...fields, ...Object.fromEntries(complete) }
}

/** The same content, with whatever is missing in it left empty. */
export function repairElement<Element extends MessageElement>(element: Element): Element {
  const payload = mended(least[element.type] ?? {}, element.payload)
  if (element.type === 'TIMRelayElem')
    for (const message of (payload as MergedHistoryPayload).messageList)
      message.messageBody = message.messageBody.map(repairElement)
  return { ...element, payload }
}

const isWhole = (message: unknown) =>
  isRecord(message) &&
  ['ID', 'from', 'to', 'conversationType'].every(field => typeof message[field] === 'string')

/** Leaves out what can't be told as a message of any conversation. */
export const withoutIncomplete = (messages: WireMessage[]) => messages.filter(isWhole)
