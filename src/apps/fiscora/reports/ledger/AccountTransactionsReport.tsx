import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { byCode } from '#lib/reports/balances.ts'
import { periodSubtitle, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { type CellValue, sheetFromRows } from '#lib/reports/workbook.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { sourceLabel } from '../../ledger/journal/sourceLabel.ts'
import {
  type AccountLine,
  accountLines,
  type LineFilter,
  readAllLines,
} from '../kit/accountLines.ts'
import { ReportDimensionFilter } from '../kit/dimensionFilter.tsx'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage, type ReportSpec } from '../kit/ReportPage.tsx'
import { ReportSheet } from '../kit/ReportSheet.tsx'
import { ReportEmptyMessage } from '../kit/reportStates.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'

/** The lines of one account, oldest first; the screen reads so many, files have all. */
export function useAccountTransactions(
  accountId: string | null,
  period: ReportPeriod,
  where: LineFilter = {},
) {
  const { companyId } = useCompanyContext()
  const request = accountId
    ? { accountIds: [accountId], period: tidyPeriod(period), where }
    : undefined
  return { request, query: useQuery(accountLines(companyId, request, 5000)) }
}

/** Chosen last, for the way back from an entry. */
let chosen: string | null = null

export default function AccountTransactionsReport() {
  const { companyId } = useCompanyContext()
  const { range, setRange } = useReportPeriod()
  const [accountId, setAccountId] = useState(chosen)
  const [where, setWhere] = useState<LineFilter>({})
  const { rows: chart } = accounts.useList(companyId)
  const { request, query } = useAccountTransactions(accountId, range, where)
  const account = chart.find(({ id }) => id === accountId)
  const name = account?.name ?? ''
  const period = tidyPeriod(range)

  const report = (lines: readonly AccountLine[], count = lines.length): ReportSpec => {
    const sheet = sheetFromRows(
      'Account Transactions',
      [
        { header: 'Date', kind: 'date', align: 'left' },
        { header: 'Entry', width: 14 },
        { header: 'Source', width: 14 },
        { header: 'Description', width: 42 },
        { header: 'Debit', kind: 'money' },
        { header: 'Credit', kind: 'money' },
      ],
      lines.map((line): CellValue[] => [
        line.date,
        line.entry_number ?? '—',
        sourceLabel(line.source_type),
        line.description,
        line.debit || null,
        line.credit || null,
      ]),
      { totalRow: count === lines.length },
    )
    return {
      filename: `account-transactions-${period.to ?? 'all'}`,
      title: `Account Transactions — ${name}`,
      subtitle: periodSubtitle(period.from, period.to),
      sheets: [
        {
          ...sheet,
          rows: sheet.rows.map((row, i) => ({
            ...row,
            ...(lines[i] && { behind: `journal-entries/${lines[i].entry_id}` }),
          })),
        },
      ],
    }
  }
  const allLines = () => readAllLines(companyId!, request!)
  const controls = (
    <>
      <Combobox
        aria-label="Account"
        className="w-64"
        placeholder="Select an account…"
        options={chart
          .filter(({ is_active, id }) => is_active || id === accountId)
          .toSorted(byCode)
          .map((each) => ({ value: each.id, text: `${each.code ?? '—'} · ${each.name}` }))}
        value={accountId}
        onValueChange={(id) => {
          chosen = id
          setAccountId(id)
        }}
      />
      <ReportPeriodPicker value={range} onChange={setRange} />
      <ReportDimensionFilter value={where} onChange={setWhere} />
    </>
  )
  if (!account) {
    return (
      <>
        <div className="flex flex-wrap gap-2">{controls}</div>
        <ReportEmptyMessage message="Pick an account to see its transactions" />
      </>
    )
  }
  return (
    <ReportPage
      query={query}
      controls={controls}
      emptyText="No transactions for this account in the selected period"
      report={({ lines, count }) => report(lines, count)}
      workbook={async () => report(await allLines())}
      csv={async () => ({
        filename: 'account-transactions.csv',
        rows: await allLines(),
        first: ['date', 'entry_number', 'source_type', 'description', 'debit', 'credit'],
      })}
    >
      {({ lines, count }, onDrill) => (
        <ReportCard title={`${name} — ${writeFigure(count)} transactions`}>
          {report(lines, count).sheets.map((sheet) => (
            <ReportSheet key={sheet.name} sheet={sheet} onDrill={onDrill} />
          ))}
          {lines.length < count && (
            <p className="border-t px-4 py-2 text-muted-foreground text-xs">
              {`The first ${writeFigure(lines.length)} are shown. Files have all of them.`}
            </p>
          )}
        </ReportCard>
      )}
    </ReportPage>
  )
}
