import type { PeriodCounts } from '@/api/records/crm'

/** Numbers of new records, starting with the shortest period. */
export const toTiles = (kind: '客户' | '订单', counts: PeriodCounts) => {
  const { dayCountVo: day, monthCountVo: month, quarterCountVo: quarter, yearCountVo: year } = counts
  return [
    {
      label: `今日新增${kind}`,
      num: day.dayCount,
      compared: day.dayYoy,
      chain: day.dayRatio,
      money: day.daySum,
    },
    {
      label: `本月新增${kind}`,
      num: month.monthCount,
      compared: month.monthYoy,
      chain: month.monthRatio,
      money: month.monthSum,
    },
    {
      label: `本季度新增${kind}`,
      num: quarter.quarterCount,
      compared: quarter.quarterYoy,
      chain: quarter.quarterRatio,
      money: quarter.quarterSum,
    },
    { label: `今年新增${kind}`, num: year.yearCount, compared: year.yearYoy, money: year.yearSum },
  ]
}
