/** The approval that goes with a visit, by the type of its address: 1 an outing, 2 a business trip. */
export type Way = 1 | 2

/** An approval as it is sent, with the record of its form under `key`. */
export const wayRecord = (
  way: Way,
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
  extendTitle: way === 1 ? '外出申请' : '出差申请',
  extendAmountLabel: '',
  extendAmount: '',
  workflowType: 4,
  workflowSubtype: way,
  upLimitTime,
  [key]: form,
})
