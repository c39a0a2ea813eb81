export const intentionLevelList = [
  { value: 1, label: '意向一般' },
  { value: 2, label: '意向较强' },
  { value: 3, label: '已成交' },
]

export const colorList: Record<number, string> = { 1: '#7fbfff', 2: '#55aaff', 3: '#44CA88' }
