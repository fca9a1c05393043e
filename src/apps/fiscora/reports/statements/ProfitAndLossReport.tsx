import { Rows3, Rows4 } from 'lucide-react'
import { useState } from 'react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { monthStart } from '#lib/reports/period.ts'
import {
  type Comparative,
  isIncomeBand,
  type ProfitAndLoss,
  type StatementGroup,
  type StatementGrouping,
  type StatementSpan,
  unassignedGroup,
} from '#lib/reports/profitAndLoss.ts'
import { profitAndLossSheet } from '#lib/reports/statementSheets.ts'
import type { LineFilter } from '../kit/accountLines.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportMonthPicker } from '../kit/ReportMonthPicker.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ProfitAndLossTable } from './ProfitAndLossTable.tsx'
import { groupingColumns, useProfitAndLoss } from './useProfitAndLoss.ts'

const comparatives: { value: Comparative; label: string }[] = [
  { value: 'none', label: 'No comparison' },
  { value: 'prior_month', label: 'Previous month' },
  { value: 'prior_year', label: 'Previous year' },
  { value: 'both', label: 'Both' },
]
const groupings: { value: StatementGrouping; label: string }[] = [
  { value: 'none', label: 'Whole company' },
  { value: 'department', label: 'By department' },
  { value: 'class', label: 'By class' },
  { value: 'project', label: 'By project' },
]

type Statement = Pick<ProfitAndLoss, 'bands' | 'rollups'>

/** Statements are read for months that are over. */
let chosenMonth = monthStart(localToday(), -1)

export default function ProfitAndLossReport() {
  const [month, setMonth] = useState(chosenMonth)
  const [span, setSpan] = useState<StatementSpan>('month')
  const [comparative, setComparative] = useState<Comparative>('prior_month')
  const [groupBy, setGroupBy] = useState<StatementGrouping>('none')
  const [isCompact, setIsCompact] = useState(false)
  const [year = 0, number = 1] = month.split('-').map(Number)
  const { query, periods } = useProfitAndLoss({ year, month: number, span, comparative, groupBy })
  const { primary } = periods
  const all = [primary, ...periods.comparatives]

  const statementsOf = (data: ProfitAndLoss): (Statement & Partial<StatementGroup>)[] =>
    data.groups ?? [data]
  const whereOf = (key: string | undefined): LineFilter =>
    key === undefined || groupBy === 'none'
      ? {}
      : { [groupingColumns[groupBy].column]: key === unassignedGroup ? null : key }

  const table = (
    statement: Statement & Partial<StatementGroup>,
    onDrill: ((drill: Drill) => void) | undefined,
  ) => (
    <ProfitAndLossTable
      data={statement}
      primary={primary}
      comparatives={periods.comparatives}
      compact={isCompact}
      onDrill={
        onDrill &&
        (({ account_id, code, name }, period, band) =>
          onDrill({
            label: [code, name].filter(Boolean).join(' '),
            accountIds: [account_id],
            period,
            periodLabel: period.label,
            where: whereOf(statement.key),
            creditNormal: isIncomeBand(band),
          }))
      }
    />
  )

  return (
    <ReportPage
      query={query}
      controls={
        <>
          <ReportMonthPicker
            value={month}
            onChange={(next) => {
              chosenMonth = next
              setMonth(next)
            }}
          />
          <SegmentedControl
            label="Span"
            options={[
              { value: 'month', label: 'Month' },
              { value: 'year_to_date', label: 'Year to date' },
            ]}
            value={span}
            onValueChange={setSpan}
          />
          <Select
            aria-label="Comparison"
            className="w-35"
            options={comparatives}
            value={comparative}
            onValueChange={setComparative}
          />
          <Select
            aria-label="Group by"
            className="w-40"
            options={groupings}
            value={groupBy}
            onValueChange={setGroupBy}
          />
          <IconButton
            icon={isCompact ? Rows3 : Rows4}
            label={isCompact ? 'Roomy rows' : 'Compact rows'}
            aria-pressed={isCompact}
            onClick={() => setIsCompact(!isCompact)}
          />
        </>
      }
      emptyText="Nothing was earned or spent in this period"
      isEmpty={({ bands }) => bands.every(({ rows }) => rows.length === 0)}
      report={(data) => ({
        filename: `profit-and-loss-${primary.to}`,
        title: 'Profit and Loss',
        subtitle: primary.label,
        sheets: statementsOf(data).map((statement) =>
          profitAndLossSheet(statement.label ?? 'Profit and Loss', statement, all),
        ),
      })}
      csv={(data) => ({
        filename: 'profit-and-loss.csv',
        rows: statementsOf(data).flatMap((statement) =>
          statement.bands.flatMap(({ label: band, rows }) =>
            rows.map(({ code, name, amount, comparatives }) => ({
              ...(statement.label && { group: statement.label }),
              band,
              code,
              name,
              [primary.label]: amount,
              ...Object.fromEntries(data.comparativeLabels.map((l) => [l, comparatives[l] ?? 0])),
            })),
          ),
        ),
      })}
    >
      {(data, onDrill) =>
        statementsOf(data).map((statement) => (
          <ReportCard key={statement.key ?? ''} title={statement.label}>
            {table(statement, onDrill)}
          </ReportCard>
        ))
      }
    </ReportPage>
  )
}
