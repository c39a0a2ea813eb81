/** Type of a visit's address and approval: 1 outing in the same city, 2 business trip. */
export type TripType = 1 | 2

/** The request contains `form` under the name `key`. */
export const toTripApproval = (
  type: TripType,
  workflowTemplateId: string,
  upLimitTime: number[] | undefined,
  { key, form }: { key: string; form: object },
) => ({
  status: 0,
  workflowFieldContentBos: [],
  workflowTemplateId,
  workflowId: '',
  sponsor: '',
  startTime: '',
  extendTitle: type === 1 ? '外出申请' : '出差申请',
  extendAmountLabel: '',
  extendAmount: '',
  workflowType: 4,
  workflowSubtype: type,
  upLimitTime,
  [key]: form,
})
