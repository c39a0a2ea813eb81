import type { BarSeriesOption, LineSeriesOption, PieSeriesOption } from 'echarts/charts'
import { BarChart, LineChart, PieChart } from 'echarts/charts'
import { DataZoomComponent, GridComponent, LegendComponent, TooltipComponent } from 'echarts/components'
import type {
  DataZoomComponentOption,
  GridComponentOption,
  LegendComponentOption,
  TooltipComponentOption,
} from 'echarts/components'
import { use, type ComposeOption } from 'echarts/core'
import { SVGRenderer } from 'echarts/renderers'

use([
  BarChart,
  LineChart,
  PieChart,
  DataZoomComponent,
  GridComponent,
  LegendComponent,
  TooltipComponent,
  SVGRenderer,
])

export type ChartOption = ComposeOption<
  | BarSeriesOption
  | LineSeriesOption
  | PieSeriesOption
  | DataZoomComponentOption
  | GridComponentOption
  | LegendComponentOption
  | TooltipComponentOption
>

const commonOptions: ChartOption = {
  color: ['#1890FF', '#91CB74', '#FAC858', '#EE6666', '#73C0DE', '#3CA272', '#FC8452', '#9A60B4', '#ea7ccc'],
  animationDuration: 400,
}

const grid = { left: 8, right: 16, top: 16, bottom: 28 }

export const barChart = (entries: { name: string; value: number }[]): ChartOption => ({
  ...commonOptions,
  grid,
  tooltip: {
    trigger: 'axis',
    axisPointer: { type: 'shadow', shadowStyle: { color: 'black', opacity: 0.08 } },
  },
  xAxis: { type: 'category', data: entries.map(({ name }) => name) },
  yAxis: { type: 'value', minInterval: 1, axisLabel: { fontSize: 12 } },
  series: {
    type: 'bar',
    name: '目标值',
    stack: 'all',
    barWidth: 20,
    data: entries.map(({ value }) => value),
  },
})

/** Starts with the last five categories. */
const initialZoom = ({ length }: string[]) =>
  ({ startValue: Math.max(0, length - 5), endValue: length - 1, zoomLock: true, filterMode: 'none' }) as const

/** Chart with one line per series. It shows five categories; a swipe or the slider moves to others. */
export const lineChart = (categories: string[], series: Record<string, number[]>): ChartOption => ({
  ...commonOptions,
  grid: { ...grid, top: 40, bottom: 52, outerBounds: { bottom: 28 } },
  dataZoom: [
    // Vertical swipes scroll the page.
    { ...initialZoom(categories), type: 'inside', zoomOnMouseWheel: false, preventDefaultMouseMove: false },
    {
      ...initialZoom(categories),
      type: 'slider',
      height: 16,
      bottom: 8,
      showDetail: false,
      brushSelect: false,
    },
  ],
  legend: { top: 0, left: 8 },
  tooltip: { trigger: 'axis' },
  xAxis: {
    type: 'category',
    data: categories,
    splitLine: { show: false },
    // Splits "2025年12月" into two lines.
    axisLabel: { formatter: name => name.replace(/^(\d+年)(.+)/, '$2\n$1'), interval: 0, hideOverlap: true },
  },
  yAxis: { type: 'value', splitLine: { lineStyle: { type: 'dashed' } } },
  series: Object.entries(series).map(([name, data]) => ({
    type: 'line',
    name,
    data,
    lineStyle: { width: 2 },
    symbol: 'emptyCircle',
  })),
})

/** With `isRing`, a ring with the legend at the top. */
export const pieChart = (slices: { name: string; value: number }[], isRing = false): ChartOption => ({
  ...commonOptions,
  legend: isRing ? { top: 0 } : undefined,
  tooltip: { trigger: 'item' },
  series: {
    type: 'pie',
    data: slices,
    radius: isRing ? [50, 90] : 76,
    center: ['50%', isRing ? '56%' : '50%'],
    label: { formatter: isRing ? '{c}' : '{b}' },
    labelLine: { length: 8, length2: 6 },
    emphasis: { scaleSize: 10, itemStyle: { opacity: 0.5 } },
  },
})
