import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { total } from '#lib/reports/balances.ts'
import type { ReportPeriod } from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { FinanceLoadingState } from '../../kit/states.tsx'
import { entryAddress } from '../../ledger/journal/useEntryPlace.ts'
import { accountLines } from '../kit/accountLines.ts'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { type LedgerAccountTotals, natural } from './generalLedger.ts'

interface LedgerLinesProps {
  account: LedgerAccountTotals
  period: ReportPeriod
}

export const broughtForward = 'Balance brought forward'

/** An account's lines with the balance after each, as many as someone looks through. */
export function LedgerLines({ account: { accountId, type, opening }, period }: LedgerLinesProps) {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const [limit, setLimit] = useState(500)
  const { data, error, refetch, isFetching } = useQuery({
    ...accountLines(companyId, { accountIds: [accountId], period }, limit),
    placeholderData: keepPreviousData,
  })
  if (!data) {
    return error ? (
      <LoadFailure title="The lines could not be loaded." error={error} onRetry={refetch} />
    ) : (
      <FinanceLoadingState variant="compact" label="Loading journal lines" />
    )
  }
  const right = (label: string) => ({ label, right: true })
  return (
    <>
      <ReportTable
        label="Journal lines"
        headers={[
          'Date',
          'Entry',
          'Description',
          right('Debit'),
          right('Credit'),
          right('Balance'),
        ]}
      >
        {opening !== 0 && (
          <tr>
            <ReportTableCell />
            <ReportTableCell />
            <ReportTableCell>{broughtForward}</ReportTableCell>
            <ReportTableCell />
            <ReportTableCell />
            <ReportTableCell mono right>
              {money(natural(type, opening))}
            </ReportTableCell>
          </tr>
        )}
        {data.lines.map((line) => {
          const balance = natural(type, total([opening, line.balance]))
          return (
            <tr key={line.id} className="hover:bg-muted">
              <ReportTableCell mono>{day(line.date)}</ReportTableCell>
              <ReportTableCell mono>
                <Link to={entryAddress(line.entry_id)} className="text-primary hover:underline">
                  {line.entry_number ?? '—'}
                </Link>
              </ReportTableCell>
              <ReportTableCell>{line.description}</ReportTableCell>
              <ReportTableCell mono right>
                {line.debit ? money(line.debit) : '—'}
              </ReportTableCell>
              <ReportTableCell mono right>
                {line.credit ? money(line.credit) : '—'}
              </ReportTableCell>
              <ReportTableCell mono right className={cn(balance < 0 && 'text-destructive')}>
                {money(balance)}
              </ReportTableCell>
            </tr>
          )
        })}
      </ReportTable>
      {data.lines.length < data.count && (
        <div className="border-t py-2 text-center">
          <Button variant="ghost" size="sm" busy={isFetching} onClick={() => setLimit(limit * 10)}>
            {`Show more of ${writeFigure(data.count)} lines`}
          </Button>
        </div>
      )}
    </>
  )
}
