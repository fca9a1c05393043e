import { ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { total } from '#lib/reports/balances.ts'
import { periodSubtitle, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage, type ReportSpec } from '../kit/ReportPage.tsx'
import type { ReportRow } from '../kit/ReportSheet.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import {
  accountTitle,
  type LedgerAccountTotals,
  natural,
  readLedgerLines,
  useGeneralLedgerReport,
} from './generalLedger.ts'
import { broughtForward, LedgerLines } from './LedgerLines.tsx'

/** Every account that moved in a period, with all its lines. */
export default function GeneralLedgerReport() {
  const { companyId } = useCompanyContext()
  const { range, setRange } = useReportPeriod()
  const query = useGeneralLedgerReport(range)
  const period = tidyPeriod(range)
  const seesLines = useMay('accounting.view')

  const linesOf = async (ledger: LedgerAccountTotals[]) => {
    const lines = await readLedgerLines(companyId!, ledger, period)
    return ledger.map((account) => {
      let [debits, credits] = [0, 0]
      const rows = (lines.get(account.accountId) ?? []).map((line) => {
        debits = total([debits, line.debit])
        credits = total([credits, line.credit])
        return {
          ...line,
          balance: natural(account.type, total([account.opening, debits, -credits])),
        }
      })
      return { ...account, rows }
    })
  }

  const workbook = async (ledger: LedgerAccountTotals[]): Promise<ReportSpec> => ({
    filename: `general-ledger-${period.to ?? 'all'}`,
    title: 'General Ledger',
    subtitle: periodSubtitle(period.from, period.to),
    sheets: [
      {
        name: 'General Ledger',
        columns: [
          { header: 'Date', kind: 'date', align: 'left' },
          { header: 'Entry', width: 14 },
          { header: 'Description', width: 42 },
          { header: 'Debit', kind: 'money' },
          { header: 'Credit', kind: 'money' },
          { header: 'Balance', kind: 'number' },
        ],
        rows: (await linesOf(ledger)).flatMap(
          ({ code, name, type, opening, total: sum, rows }): ReportRow[] => [
            { kind: 'section', cells: [accountTitle({ code, name })] },
            ...(opening === 0
              ? []
              : [
                  {
                    kind: 'data' as const,
                    indent: 1,
                    cells: [null, null, broughtForward, null, null, natural(type, opening)],
                  },
                ]),
            ...rows.map(
              (line): ReportRow => ({
                kind: 'data',
                indent: 1,
                cells: [
                  line.date,
                  line.entry_number,
                  line.description,
                  line.debit || null,
                  line.credit || null,
                  line.balance,
                ],
              }),
            ),
            {
              kind: 'subtotal',
              cells: [
                ['Total', code, name].filter(Boolean).join(' '),
                null,
                null,
                sum.debit,
                sum.credit,
                sum.balance,
              ],
            },
            { kind: 'blank' },
          ],
        ),
        note: "Balance is the running balance in the account's natural sign.",
      },
    ],
  })

  /** For those who may see what accounts hold but not what was posted. */
  const totalsOnly = (ledger: LedgerAccountTotals[]): ReportSpec => ({
    filename: `general-ledger-${period.to ?? 'all'}`,
    title: 'General Ledger',
    subtitle: periodSubtitle(period.from, period.to),
    sheets: [
      sheetFromRows(
        'General Ledger',
        [
          { header: 'Code', width: 10 },
          { header: 'Account', width: 42 },
          { header: 'Debit', kind: 'money' },
          { header: 'Credit', kind: 'money' },
        ],
        ledger.map(({ code, name, total: sum }) => [code, name, sum.debit, sum.credit]),
        { totalRow: true },
      ),
    ],
  })

  return (
    <ReportPage
      query={query}
      controls={<ReportPeriodPicker value={range} onChange={setRange} />}
      emptyText="No transactions found"
      isEmpty={(ledger) => ledger.length === 0}
      report={totalsOnly}
      workbook={seesLines ? workbook : undefined}
      csv={
        seesLines
          ? async (ledger) => ({
              filename: 'general-ledger.csv',
              rows: (await linesOf(ledger)).flatMap(({ code, name, rows }) =>
                rows.map((line) => ({
                  account_code: code,
                  account_name: name,
                  date: line.date,
                  entry: line.entry_number,
                  description: line.description,
                  debit: line.debit,
                  credit: line.credit,
                  balance: line.balance,
                })),
              ),
            })
          : undefined
      }
    >
      {(ledger) => (
        <div className="flex flex-col gap-2">
          {ledger.map((account) => (
            <AccountCard
              key={account.accountId}
              account={account}
              period={period}
              canOpen={seesLines}
            />
          ))}
        </div>
      )}
    </ReportPage>
  )
}

interface AccountCardProps {
  account: LedgerAccountTotals
  period: ReportPeriod
  canOpen: boolean
}

function AccountCard({ account, period, canOpen }: AccountCardProps) {
  const { money } = useFinanceFormats()
  const [isOpen, setIsOpen] = useState(false)
  const { count, total: sum } = account
  return (
    <ReportCard
      title={accountTitle(account)}
      action={
        <button
          type="button"
          aria-expanded={isOpen}
          disabled={!canOpen}
          onClick={() => setIsOpen(!isOpen)}
          className="flex h-7 items-center gap-2 rounded-md px-2 text-muted-foreground tabular-nums enabled:hover:bg-accent enabled:hover:text-foreground"
        >
          <ChevronRight
            aria-hidden
            className={cn('size-4 transition-transform', isOpen && 'rotate-90')}
          />
          <span className="sr-only">Lines of {accountTitle(account)}</span>
          {`${writeFigure(count)} txns · Bal ${money(sum.balance)}`}
        </button>
      }
    >
      {isOpen && <LedgerLines account={account} period={period} />}
    </ReportCard>
  )
}
