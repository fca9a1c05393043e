import { cn } from '#core/ui/cn.ts'
import {
  type BandKey,
  changeInPercent,
  type ProfitAndLoss,
  type StatementPeriod,
  type StatementRow,
} from '#lib/reports/profitAndLoss.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DrillButton } from '../kit/DrillButton.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'

interface ProfitAndLossTableProps {
  data: Pick<ProfitAndLoss, 'bands' | 'rollups'>
  primary: StatementPeriod
  comparatives: readonly StatementPeriod[]
  onDrill?: (row: StatementRow, period: StatementPeriod, band: BandKey) => void
  compact?: boolean
}

interface Amounts {
  amount: number
  comparatives: Record<string, number>
}

/** One statement: its bands with their accounts, and what they come to. */
export function ProfitAndLossTable({
  data: { bands, rollups },
  primary,
  comparatives,
  onDrill,
  compact,
}: ProfitAndLossTableProps) {
  const { money, locale } = useFinanceFormats()
  const cellClass = compact ? 'h-7' : undefined
  const columns = 1 + 2 * comparatives.length
  const width = { width: `${Math.min(18, 64 / columns)}%` }

  const figures = (
    { amount, comparatives: others }: Amounts,
    { ink, open }: { ink?: string; open?: (period: StatementPeriod) => void } = {},
  ) => {
    const figure = (value: number, period: StatementPeriod) => (
      <DrillButton onClick={open && (() => open(period))}>{money(value)}</DrillButton>
    )
    return (
      <>
        <ReportTableCell mono right style={width} className={cn(cellClass, ink)}>
          {figure(amount, primary)}
        </ReportTableCell>
        {comparatives.map((period) => (
          <ReportTableCell
            key={period.label}
            mono
            right
            style={width}
            className={cn(cellClass, 'text-muted-foreground')}
          >
            {figure(others[period.label] ?? 0, period)}
          </ReportTableCell>
        ))}
        {comparatives.map(({ label }) => {
          const change = changeInPercent(others[label] ?? 0, amount)
          return (
            <ReportTableCell
              key={label}
              mono
              right
              style={width}
              className={cn(
                cellClass,
                'font-normal',
                change === undefined
                  ? 'text-muted-foreground'
                  : change >= 0
                    ? 'text-success'
                    : 'text-destructive',
              )}
            >
              {change === undefined
                ? '—'
                : `${change > 0 ? '+' : ''}${change.toLocaleString(locale, {
                    minimumFractionDigits: 1,
                    maximumFractionDigits: 1,
                  })}%`}
            </ReportTableCell>
          )
        })}
      </>
    )
  }

  return (
    <ReportTable
      label="Profit and loss"
      headers={[
        'Account',
        ...[primary, ...comparatives].map(({ label }) => ({ label, right: true })),
        ...comparatives.map(({ label }) => ({ label: `Δ vs ${label.split(' ')[0]}`, right: true })),
      ]}
    >
      {bands
        .filter(({ rows }) => rows.length > 0)
        .flatMap(({ key, label, rows, total, comparatives: others }) => [
          <tr key={key} className="bg-muted/60 font-semibold">
            <ReportTableCell colSpan={columns + 1} className={cellClass}>
              {label}
            </ReportTableCell>
          </tr>,
          ...rows.map((row) => (
            <tr key={`${key} ${row.account_id}`} className="hover:bg-muted">
              <ReportTableCell className={cellClass}>
                <AccountName row={row} onOpen={onDrill && (() => onDrill(row, primary, key))} />
              </ReportTableCell>
              {figures(row, { open: onDrill && ((period) => onDrill(row, period, key)) })}
            </tr>
          )),
          <tr key={`${key} total`} className="font-semibold">
            <ReportTableCell className={cellClass}>{`Total ${label}`}</ReportTableCell>
            {figures({ amount: total, comparatives: others })}
          </tr>,
        ])}
      {rollups.map((rollup) => (
        <tr
          key={rollup.key}
          className={cn('font-semibold', rollup.emphasis === 'total' && 'bg-muted text-base')}
        >
          <ReportTableCell>{rollup.label}</ReportTableCell>
          {figures(rollup, { ink: rollup.amount >= 0 ? 'text-success' : 'text-destructive' })}
        </tr>
      ))}
    </ReportTable>
  )
}

const AccountName = ({
  row: { code, name },
  onOpen,
}: {
  row: StatementRow
  onOpen: (() => void) | undefined
}) => (
  <DrillButton onClick={onOpen} className="text-left">
    <span className="mr-3 inline-block min-w-9 text-muted-foreground tabular-nums">
      {code ?? '—'}
    </span>
    {name}
  </DrillButton>
)
