/*
 * Turns whatever is stored for a chart into labels and sets of numbers that can be drawn without
 * further checks.
 */
import { readList, readObject, readText } from '#lib/read.ts'

export interface ChartSet {
  label: string
  values: number[]
  color?: string
}
export interface ChartData {
  labels: string[]
  datasets: ChartSet[]
}

export const chartPalette = [
  '#3B82F6',
  '#F59E0B',
  '#10B981',
  '#8B5CF6',
  '#EF4444',
  '#06B6D4',
  '#EC4899',
  '#64748B',
]

const sample: ChartData = {
  labels: ['A', 'B', 'C'],
  datasets: [{ label: 'Series 1', values: [30, 50, 20], color: '#3B82F6' }],
}

/** What a chart shows; a sample where nothing is stored. */
export function readChartData(stored: unknown): ChartData {
  const { labels, datasets } = readObject(stored)
  // Labels and datasets are judged apart, so one may come from the sample while the other is
  // stored. An empty list counts as stored and stays empty.
  return {
    labels: Array.isArray(labels) ? labels.map(String) : sample.labels,
    datasets: Array.isArray(datasets)
      ? datasets.map((set) => {
          // Values that are no number become 0 and keep their place, so the others stay under
          // their labels: '12', 'x', 7 gives 12, 0, 7.
          const { label, values, color } = readObject(set)
          return {
            label: readText(label, ''),
            values: readList(values).map((value) => Number(value) || 0),
            ...(typeof color === 'string' && color && { color }),
          }
        })
      : sample.datasets,
  }
}
