import type { AttachmentItem } from '@/api/records/common'
import type { TargetPlanV2 } from '@/api/records/targets'
import { getDate } from '@/app/formatting/dates'
import { attachmentsOf } from '@/components/files/attachments'
import { randomId } from '@/platform/randomId'
import { amountsByOne, amountsOfShare, type AmountKey } from '../amounts'

/** A target as its form holds it: amounts as they are typed, days, files as a list. */
export const blankFields = () => ({
  targetPlanId: '',
  parentId: '',
  /** Nothing for one that was just added. */
  status: undefined as number | undefined,
  title: '',
  targetAmount: '',
  targetAmountNote: '',
  sprintAmount: '',
  sprintAmountNote: '',
  dareAmount: '',
  dareAmountNote: '',
  amountUnit: 1,
  amountProportion: '100',
  headUserId: '',
  startTime: '',
  endTime: '',
  content: '',
  annex: [] as AttachmentItem[],
  createSubtarget: 1 as 0 | 1,
  isNeedCheck: 2 as 1 | 2,
})
export type TargetFields = ReturnType<typeof blankFields>

/** One of those that a target is broken down into. */
export interface PartForm extends TargetFields {
  key: string
  /** Its share and its amounts follow each other. */
  isComputed: boolean
  /** What was typed last of these: the others follow it. */
  typed?: AmountKey | 'amountProportion'
}

export const blankPart = ({ startTime, endTime, amountUnit }: TargetFields): PartForm => ({
  ...blankFields(),
  amountProportion: '',
  startTime,
  endTime,
  amountUnit,
  key: randomId(),
  isComputed: true,
})

/** Has the share and the amounts of a part follow what was typed in it last, in parts of the target above. */
export function convertAmounts(part: PartForm, above: TargetFields) {
  const { typed, isComputed, amountUnit, amountProportion } = part
  if (!typed || !isComputed || amountUnit !== above.amountUnit) return
  const isShare = typed === 'amountProportion'
  Object.assign(
    part,
    isShare ? amountsOfShare(amountProportion, above) : amountsByOne(part[typed], typed, above),
  )
}

export const blankTarget = () => ({
  ...blankFields(),
  /** Together with what was loaded of them: when both change meanwhile, neither is taken for a change of the user. */
  parts: { list: [] as PartForm[], loaded: [] as PartForm[] },
  loaded: blankFields(),
})
export type TargetForm = ReturnType<typeof blankTarget>

type IsHere = (userId: string) => boolean

/** Someone who has left has to be replaced, where that can be done. */
function fieldsOf(target: TargetPlanV2, isHere: IsHere, isHeadGiven = false): TargetFields {
  const names = Object.keys(blankFields())
  const own = Object.fromEntries(Object.entries(target).filter(([name]) => names.includes(name)))
  return {
    ...(own as unknown as TargetFields),
    targetAmount: String(target.targetAmount),
    sprintAmount: String(target.sprintAmount),
    dareAmount: String(target.dareAmount),
    amountProportion: String(target.amountProportion),
    headUserId: isHeadGiven || isHere(target.headUserId) ? target.headUserId : '',
    startTime: getDate(target.startTime),
    endTime: getDate(target.endTime),
    annex: attachmentsOf(target.annex),
  }
}

export function targetToForm(target: TargetPlanV2, isHere: IsHere): TargetForm {
  const fields = () => fieldsOf(target, isHere, !!target.parentId)
  const parts = (): PartForm[] =>
    (target.subTargetPlans ?? []).map(part => ({
      ...fieldsOf({ ...part, content: part.content || target.content }, isHere),
      key: part.targetPlanId,
      isComputed: true,
    }))
  return { ...fields(), parts: { list: parts(), loaded: parts() }, loaded: fields() }
}

const requestOf = (fields: TargetFields, above = fields) => ({
  ...fields,
  startTime: `${fields.startTime || above.startTime} 00:00:00`,
  endTime: `${fields.endTime || above.endTime} 23:59:59`,
  annex: JSON.stringify(fields.annex),
})

/** What is sent: the target as it is now and, for the server to see what was changed here, as it was loaded. */
export function formToRequest({ parts, loaded, ...fields }: TargetForm) {
  const whole = (target: TargetFields, list: PartForm[]) => ({
    ...requestOf(target),
    subTargetPlans: list.map(part => requestOf(part, target)),
  })
  return {
    ...whole(fields, fields.createSubtarget ? parts.list : []),
    ...(fields.targetPlanId && { loaded: whole(loaded, parts.loaded) }),
  }
}
