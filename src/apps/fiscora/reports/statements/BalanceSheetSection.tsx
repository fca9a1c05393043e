import type { BalanceSheetRow } from '#lib/reports/balances.ts'
import { DrillButton } from '../kit/DrillButton.tsx'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'

interface BalanceSheetSectionProps {
  title: string
  rows: readonly BalanceSheetRow[]
  total: number
  totalLabel: string
  format: (amount: number) => string
  onOpen?: (row: BalanceSheetRow) => void
  /** The same on another day, by row. */
  compared?: { label: string; total: number; balances: ReadonlyMap<string, number> }
}

/** One side of the balance sheet, or a part of it. */
export function BalanceSheetSection({
  title,
  rows,
  total,
  totalLabel,
  format,
  onOpen,
  compared,
}: BalanceSheetSectionProps) {
  if (rows.length === 0) {
    return (
      <ReportCard title={title}>
        <p className="px-4 py-3 text-muted-foreground">{`No ${title.toLowerCase()} recorded`}</p>
      </ReportCard>
    )
  }
  return (
    <ReportCard>
      <ReportTable
        label={title}
        className="max-h-none"
        headers={[
          'Code',
          title,
          { label: 'Balance', right: true },
          ...(compared ? [{ label: compared.label, right: true }] : []),
        ]}
      >
        {rows.map((row) => (
          <tr key={row.id} className="hover:bg-muted">
            <ReportTableCell mono className="w-24 text-muted-foreground">
              {row.code ?? '—'}
            </ReportTableCell>
            <ReportTableCell>{row.name}</ReportTableCell>
            <ReportTableCell mono right className="w-44">
              <DrillButton onClick={onOpen && (() => onOpen(row))}>
                {format(row.balance)}
              </DrillButton>
            </ReportTableCell>
            {compared && (
              <ReportTableCell mono right className="w-44 text-muted-foreground">
                {format(compared.balances.get(row.id) ?? 0)}
              </ReportTableCell>
            )}
          </tr>
        ))}
        <tr className="bg-muted font-semibold">
          <ReportTableCell colSpan={2}>{totalLabel}</ReportTableCell>
          <ReportTableCell mono right>
            {format(total)}
          </ReportTableCell>
          {compared && (
            <ReportTableCell mono right className="text-muted-foreground">
              {format(compared.total)}
            </ReportTableCell>
          )}
        </tr>
      </ReportTable>
    </ReportCard>
  )
}
