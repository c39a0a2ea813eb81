import type { AttachmentItem } from '@/api/records/common'
import type { TargetPlanV2 } from '@/api/records/targets'
import { getDate } from '@/app/formatting/dates'
import { attachmentsOf } from '@/components/files/attachments'
import { randomId } from '@/platform/randomId'
import { amountsFromAmount, amountsFromShare, type AmountKey } from '../amounts'

/** Form fields: amounts as typed texts, dates as days, files as a list. */
export const blankFields = () => ({
  targetPlanId: '',
  parentId: '',
  /** Undefined for new targets. */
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

/** Form fields of a subtarget. */
export interface PartForm extends TargetFields {
  key: string
  /** Whether share and amounts are calculated from each other. */
  isComputed: boolean
  /** The field that was typed last. The others are calculated from it. */
  typed?: AmountKey | 'amountProportion'
}

export const blankSubtarget = ({ startTime, endTime, amountUnit }: TargetFields): PartForm => ({
  ...blankFields(),
  amountProportion: '',
  startTime,
  endTime,
  amountUnit,
  key: randomId(),
  isComputed: true,
})

/** Calculates share and amounts of a subtarget from the field that was typed last. */
export function convertAmounts(part: PartForm, parent: TargetFields) {
  const { typed, isComputed, amountUnit, amountProportion } = part
  if (!typed || !isComputed || amountUnit !== parent.amountUnit) return
  const isShare = typed === 'amountProportion'
  Object.assign(
    part,
    isShare ? amountsFromShare(amountProportion, parent) : amountsFromAmount(part[typed], typed, parent),
  )
}

export const blankTarget = () => ({
  ...blankFields(),
  /**
   * The edited and the loaded subtargets, in one field so that both are updated together. Otherwise, changes by
   * others would look like the user's.
   */
  parts: { list: [] as PartForm[], loaded: [] as PartForm[] },
  loaded: blankFields(),
})
export type TargetForm = ReturnType<typeof blankTarget>

type IsMember = (userId: string) => boolean

/** Removes a responsible person who has left the company, unless the parent target defines that person. */
function toFields(target: TargetPlanV2, isMember: IsMember, isHeadGiven = false): TargetFields {
  const names = Object.keys(blankFields())
  const ownFields = Object.fromEntries(Object.entries(target).filter(([name]) => names.includes(name)))
  return {
    ...(ownFields as unknown as TargetFields),
    targetAmount: String(target.targetAmount),
    sprintAmount: String(target.sprintAmount),
    dareAmount: String(target.dareAmount),
    amountProportion: String(target.amountProportion),
    headUserId: isHeadGiven || isMember(target.headUserId) ? target.headUserId : '',
    startTime: getDate(target.startTime),
    endTime: getDate(target.endTime),
    annex: attachmentsOf(target.annex),
  }
}

export function targetToForm(target: TargetPlanV2, isMember: IsMember): TargetForm {
  const fields = () => toFields(target, isMember, !!target.parentId)
  const parts = (): PartForm[] =>
    (target.subTargetPlans ?? []).map(part => ({
      ...toFields({ ...part, content: part.content || target.content }, isMember),
      key: part.targetPlanId,
      isComputed: true,
    }))
  return { ...fields(), parts: { list: parts(), loaded: parts() }, loaded: fields() }
}

const toRequestFields = (fields: TargetFields, parent = fields) => ({
  ...fields,
  startTime: `${fields.startTime || parent.startTime} 00:00:00`,
  endTime: `${fields.endTime || parent.endTime} 23:59:59`,
  annex: JSON.stringify(fields.annex),
})

/** Sends the current and the loaded target, so that the server can find the user's changes. */
export function formToRequest({ parts, loaded, ...fields }: TargetForm) {
  const toRequest = (target: TargetFields, list: PartForm[]) => ({
    ...toRequestFields(target),
    subTargetPlans: list.map(part => toRequestFields(part, target)),
  })
  return {
    ...toRequest(fields, fields.createSubtarget ? parts.list : []),
    ...(fields.targetPlanId && { loaded: toRequest(loaded, parts.loaded) }),
  }
}
