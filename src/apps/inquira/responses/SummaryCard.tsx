/*
 * Draws the card around one question's answers, along with a view switch and a count table that
 * can go into it. The card puts number, title, type and response count into a header, then the
 * toggle it was handed, then its children. No state is kept here: the chosen view comes in as a
 * value and goes back through a callback, so the caller holds it and decides what to draw for it.
 */
import { ChartBar, ChartColumn, Table } from 'lucide-react'
import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { typeWords } from '#lib/forms/questionTypes.ts'
import type { OptionCount } from '#lib/forms/summary.ts'
import { typeIcon } from '../parts/typeIcons.ts'

export type ChartView = 'vertical' | 'horizontal' | 'table'

/**
 * The toggle looks up each view here by its key, so a view without an entry would fail as soon as
 * its name is read.
 */
const looks = {
  vertical: { name: 'Columns', icon: ChartColumn },
  horizontal: { name: 'Bars', icon: ChartBar },
  table: { name: 'Table', icon: Table },
}

interface ChartViewToggleProps {
  value: ChartView
  onChange: (view: ChartView) => void
  /**
   * The choices appear in this order, and a caller can leave out views that do not suit it.
   */
  views: readonly ChartView[]
}

/** How a card shows its figures. */
export const ChartViewToggle = ({ value, onChange, views }: ChartViewToggleProps) => (
  <SegmentedControl
    label="How the figures are shown"
    value={value}
    onValueChange={onChange}
    options={views.map((view) => {
      // Renamed with a capital because JSX takes a lowercase tag for an HTML element. The icon is
      // hidden from screen readers, so the name is passed along as well.
      const { name, icon: Icon } = looks[view]
      return { value: view, name, label: <Icon aria-hidden /> }
    })}
  />
)

interface SummaryCardProps {
  title: string
  type: string
  /** From 0. */
  position: number
  responseCount: number
  toggle?: ReactNode
  children: ReactNode
}

/** What was answered to one question. */
export function SummaryCard(props: SummaryCardProps) {
  const { title, type, position, responseCount, toggle, children } = props
  const Icon = typeIcon(type)
  // Cards rise 0.05 s apart: position 3 waits 0.15 s. From position 20 on the wait stays at 1 s,
  // so the end of a long summary does not lag further and further behind.
  return (
    <Card className="animate-rise" style={{ animationDelay: `${Math.min(position, 20) * 0.05}s` }}>
      <header className="mb-4 flex items-start gap-3">
        <span className="grid size-6 shrink-0 place-items-center rounded-full bg-primary-tint text-primary text-xs tabular-nums">
          {position + 1}
        </span>
        <div className="min-w-0 flex-1">
          <h4 className="wrap-anywhere font-medium">{title || 'Untitled'}</h4>
          <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
            <Icon aria-hidden className="size-3" />
            {typeWords(type)} · {counted(responseCount, 'response')}
          </p>
        </div>
        {toggle}
      </header>
      {children}
    </Card>
  )
}

/** Options with how often each was chosen. */
export function OptionCountTable({ counts }: { counts: readonly OptionCount[] }) {
  // Rows are keyed by option name, so the names in counts must differ. Shares are not multiplied
  // here and must already be percentages.
  const { figure } = useNotation()
  return (
    <table className="w-full">
      <thead className="text-left text-muted-foreground text-xs">
        <tr>
          <th className="pb-1 font-normal">Option</th>
          <th className="w-20 pb-1 text-right font-normal">Count</th>
          <th className="w-20 pb-1 text-right font-normal">%</th>
        </tr>
      </thead>
      <tbody>
        {counts.map(({ name, count, share }) => (
          <tr key={name} className="border-t tabular-nums">
            <td className="wrap-anywhere py-1.5 pr-3">{name}</td>
            <td className="text-right">{figure(count)}</td>
            <td className="text-right">{figure(share, 1)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
