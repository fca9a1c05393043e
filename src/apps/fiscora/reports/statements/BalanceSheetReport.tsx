import { useState } from 'react'
import { Select } from '#core/ui/Select.tsx'
import { addMonths } from '#lib/day.ts'
import { type BalanceSheetRow, buildBalanceSheet, isResult, total } from '#lib/reports/balances.ts'
import { monthEnd, periodSubtitle } from '#lib/reports/period.ts'
import { balanceSections, balanceSheet } from '#lib/reports/statementSheets.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportStatTile } from '../kit/ReportCard.tsx'
import { ReportDayPicker, useReportDay } from '../kit/ReportDay.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { BalanceSheetSection } from './BalanceSheetSection.tsx'
import { useBalances } from './useBalances.ts'

const comparisons = {
  none: { label: 'No comparison', months: 0 },
  month: { label: 'A month earlier', months: 1 },
  year: { label: 'A year earlier', months: 12 },
}
type Comparison = keyof typeof comparisons

/** What the company has and owes on a day. Accounts that are empty on both days are left out. */
export function useBalanceSheet(day: string) {
  const { query, periods, retainedCode } = useBalances(day)
  return {
    periods,
    query: combineQueries([query], ({ accounts, earlier, year }) => {
      const sheet = buildBalanceSheet(accounts, earlier, year)
      const equity = sheet.equity.map((row) =>
        row.id === 'earlier' ? { ...row, code: retainedCode || null } : row,
      )
      return { accounts, sheet: { ...sheet, equity } }
    }),
  }
}

export default function BalanceSheetReport() {
  const { day, setDay } = useReportDay()
  const [comparison, setComparison] = useState<Comparison>('none')
  const { money, day: writeDay } = useFinanceFormats()
  const { months } = comparisons[comparison]
  // The end of a month is set beside the end of another one.
  const otherDay = day === monthEnd(day) ? monthEnd(day, -months) : addMonths(day, -months)
  const now = useBalanceSheet(day)
  const before = useBalanceSheet(otherDay)
  const query = combineQueries([now.query, before.query], ({ accounts, sheet }, other) => {
    const balances = new Map(
      balanceSections(other.sheet).flatMap(({ rows }) =>
        rows.map(({ id, balance }) => [id, balance]),
      ),
    )
    /** What there was on the other day alone stays in the list, with nothing now. */
    const joined = balanceSections(sheet).map((section, i) => {
      const gone = balanceSections(other.sheet)[i]!.rows.filter(
        ({ id }) => !section.rows.some((row) => row.id === id),
      )
      return {
        ...section,
        rows: [...section.rows, ...gone.map((row) => ({ ...row, balance: 0 }))],
        before: balanceSections(other.sheet)[i]!.total,
      }
    })
    return { accounts, sheet, sections: joined, balances }
  })
  const isCompared = comparison !== 'none'

  return (
    <ReportPage
      query={query}
      controls={
        <>
          <ReportDayPicker value={day} onChange={setDay} />
          <Select
            aria-label="Comparison"
            className="w-40"
            options={Object.entries(comparisons).map(([value, { label }]) => ({
              value: value as Comparison,
              label,
            }))}
            value={comparison}
            onValueChange={setComparison}
          />
        </>
      }
      emptyText="No balance sheet data yet. Post journal entries to populate the balance sheet."
      csv={({ sections, balances }) => ({
        filename: 'balance-sheet.csv',
        rows: sections.flatMap(({ title, rows }) =>
          rows.map(({ id, code, name, balance }) => ({
            section: title,
            code,
            name,
            balance,
            ...(isCompared && { [otherDay]: balances.get(id) ?? 0 }),
          })),
        ),
      })}
      report={({ sections, balances }) => ({
        filename: `balance-sheet-${day}`,
        title: 'Balance Sheet',
        subtitle: periodSubtitle(undefined, day),
        sheets: [
          balanceSheet(sections, isCompared ? { header: writeDay(otherDay), balances } : undefined),
        ],
      })}
    >
      {({ accounts, sheet, sections, balances }, onDrill) => {
        const drillOf = ({ id, code, name }: BalanceSheetRow, creditNormal: boolean): Drill => {
          const isEarned = id === 'earlier' || id === 'year'
          return {
            label: [code, name].filter(Boolean).join(' '),
            accountIds: isEarned ? accounts.filter(isResult).map((account) => account.id) : [id],
            period:
              id === 'earlier' ? now.periods.earlier : isEarned ? now.periods.year : { to: day },
            creditNormal,
          }
        }
        return (
          <>
            {sections.map(({ title, rows, total: sum, before: earlier }) => (
              <BalanceSheetSection
                key={title}
                title={title}
                rows={rows}
                total={sum}
                totalLabel={`Total ${title}`}
                format={money}
                onOpen={onDrill && ((row) => onDrill(drillOf(row, title !== 'Assets')))}
                {...(isCompared && {
                  compared: { label: writeDay(otherDay), total: earlier, balances },
                })}
              />
            ))}
            <div className="grid shrink-0 grid-cols-2 gap-3">
              <ReportStatTile label="Total Assets" value={money(sheet.totalAssets)} />
              <ReportStatTile
                label="Liabilities + Equity"
                value={money(total([sheet.totalLiabilities, sheet.totalEquity]))}
              />
            </div>
          </>
        )
      }}
    </ReportPage>
  )
}
