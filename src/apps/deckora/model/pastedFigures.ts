import { readTypedNumber } from '#lib/numericText.ts'
import type { ChartData } from '../elements/chartData.ts'

/**
 * The figures of a chart from copied cells: names of the series above them and labels before them, where these are there.
 * Colours stay those of the chart. Answers with the cell that is no number, if there is one.
 */
export function pastedFigures(
  cells: readonly (readonly string[])[],
  now: ChartData,
  locale: string,
): { data: ChartData } | { unread: string } {
  const figureOf = (text: string) => {
    const plain = text.replace(/[%\p{Sc}]/gu, '').trim()
    const { number, problem } = readTypedNumber(plain, locale, { decimals: true, negative: true })
    return problem ? undefined : Number(number)
  }
  const width = Math.max(...cells.map((row) => row.length))
  const hasLabels = width > 1
  const from = hasLabels ? 1 : 0
  const [first = [], ...rest] = cells
  const isNamed = rest.length > 0 && first.slice(from).every((text) => figureOf(text) === undefined)
  const rows = isNamed ? rest : cells
  const unread = rows.flatMap((row) => row.slice(from)).find((text) => figureOf(text) === undefined)
  if (unread !== undefined) return { unread }
  return {
    data: {
      labels: rows.map((row, i) => (hasLabels ? row[0]!.trim() : (now.labels[i] ?? `${i + 1}`))),
      datasets: Array.from({ length: width - from }, (_, i) => {
        const { label = `Series ${i + 1}`, color } = now.datasets[i] ?? {}
        return {
          label: (isNamed && first[i + from]?.trim()) || label,
          values: rows.map((row) => figureOf(row[i + from] ?? '') ?? 0),
          ...(color && { color }),
        }
      }),
    },
  }
}
