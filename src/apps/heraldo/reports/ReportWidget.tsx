/*
 * Draws one widget of a report from the snapshot it is given, without loading anything itself. The
 * widget's type decides the form: a single number, a chart, a funnel or a table. Charts and the
 * table work on the campaigns that sent something, while the number and the funnel draw on the
 * snapshot and its totals directly. The builder uses spanOf to give each widget its width in a
 * grid of four columns.
 */
import { Card } from '#core/ui/Card.tsx'
import { Chart } from '#core/ui/ChartCard.tsx'
import { Funnel } from '#core/ui/Funnel.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { sum } from '#lib/number.ts'
import { funnelStages } from '../figures/campaigns/campaignRules.ts'
import {
  metrics,
  metricText,
  type ReportRow,
  type Snapshot,
  type Widget,
  widgetTypes,
} from './reports.ts'

interface ReportWidgetProps {
  widget: Widget
  snapshot: Snapshot
}

const spans: Record<string, string> = {
  sm: 'col-span-1',
  md: 'col-span-2',
  lg: 'col-span-3',
  full: 'col-span-4',
}
/**
 * A size that isn't in the table takes two of the four columns.
 */
export const spanOf = (size: string): string => spans[size] ?? 'col-span-2'

/** As many parts as a ring can show; all others together are one of them, so that it stays whole. */
function largest(rows: readonly ReportRow[], most = 8): { name: string; sent: number }[] {
  // Works on a sorted copy, so the rows of the snapshot keep their order.
  const sorted = rows.toSorted((a, b) => b.sent - a.sent)
  if (sorted.length <= most) return sorted
  // The last place goes to the rest. With ten campaigns and most = 8, the seven largest stay and
  // the eighth to tenth are added up as “Others”, which makes eight parts; exactly eight campaigns
  // are returned as they are.
  const others = sum(sorted.slice(most - 1).map(({ sent }) => sent))
  return [...sorted.slice(0, most - 1), { name: 'Others', sent: others }]
}

/** A piece of a report, drawn from its own figures. */
export function ReportWidget({ widget, snapshot }: ReportWidgetProps) {
  const { type, title, metric } = widget
  const { rows, totals } = snapshot
  const sent = rows.filter((row) => row.sent > 0)
  // The dates are compared as text, which gives the order in time as long as all are written in
  // the same sortable form.
  const inTime = sent.toSorted((a, b) => a.sentAt.localeCompare(b.sentAt))
  // An empty title counts as none, so the label of the type stands in for it.
  const heading = title || widgetTypes.find(({ value }) => value === type)?.label
  if (type === 'kpi') {
    return (
      <Card className="h-full">
        <p className="font-semibold text-2xl tabular-nums">{metricText(metric, snapshot)}</p>
        <p className="text-muted-foreground text-xs">
          {title || metrics.find(({ value }) => value === metric)?.label}
        </p>
      </Card>
    )
  }
  // Looks the type up among the charts. Others, such as funnel and table, give undefined here, and
  // their own branches below draw them under the same heading.
  const chart = {
    bar_chart: { kind: 'bar', data: inTime, series: [{ key: 'opened', label: 'Opened' }] },
    line_chart: {
      kind: 'line',
      data: inTime,
      series: [
        { key: 'openRate', label: 'Open rate' },
        { key: 'clickRate', label: 'Click rate' },
      ],
    },
    pie_chart: { kind: 'pie', data: largest(sent), series: [{ key: 'sent', label: 'Sent' }] },
  }[type]
  return (
    <Card className="flex h-full min-w-0 flex-col gap-2">
      <h3 className="font-medium">{heading ?? 'Unknown widget'}</h3>
      {chart && (
        <div className="flex h-56 flex-col">
          <Chart
            title={heading ?? ''}
            xKey="name"
            {...chart}
            data={chart.data.map((row) => ({ ...row }))}
          />
        </div>
      )}
      {type === 'funnel' && <Funnel stages={funnelStages(totals)} />}
      {type === 'table' && (
        <table className="w-full">
          <thead>
            <tr className="border-b text-left text-muted-foreground text-xs [&>*+*]:text-right">
              <th className="py-1 font-normal">Campaign</th>
              <th className="font-normal">Sent</th>
              <th className="font-normal">Opens</th>
              <th className="font-normal">Clicks</th>
            </tr>
          </thead>
          <tbody>
            {sent.map((row) => (
              <tr key={row.id} className="tabular-nums [&>*+*]:text-right">
                <td className="max-w-48 truncate py-1">{row.name}</td>
                <td>{writeFigure(row.sent)}</td>
                <td>{row.openRate}%</td>
                <td>{row.clickRate}%</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </Card>
  )
}
