import { BookOpen } from 'lucide-react'
import { useMemo } from 'react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import {
  buildSbcJournalLines,
  type ExpenseMonth,
  type SbcJournalLine,
} from '#lib/grants/expense.ts'
import { useEquity } from '../frame/EquityProvider.tsx'

interface JournalLinesProps {
  months: ExpenseMonth[] | undefined
  query: QueryState<unknown>
}

/** The month-end entries, as they stand in a journal. */
export function JournalLines({ months, query }: JournalLinesProps) {
  const { format } = useEquity()
  const lines = useMemo(() => months && buildSbcJournalLines(months), [months])
  const amount = (id: 'debit' | 'credit', header: string): Column<SbcJournalLine> => ({
    id,
    header,
    align: 'right',
    width: 140,
    cell: (line) => (line[id] > 0 ? format.formatCurrency(line[id]) : ''),
  })
  const columns: Column<SbcJournalLine>[] = [
    { id: 'date', header: 'Date', width: 120, cell: ({ date }) => format.formatDate(date) },
    { id: 'account', header: 'Account', cell: ({ account }) => account },
    { id: 'memo', header: 'Memo', cell: ({ memo }) => memo },
    amount('debit', 'Debit'),
    amount('credit', 'Credit'),
  ]
  return (
    <DataTable
      label="Journal lines"
      columns={columns}
      rows={lines}
      query={query}
      fill
      rowId={({ date, account }) => `${date} ${account}`}
      empty={
        <EmptyState
          icon={BookOpen}
          title="No entries yet"
          description="Each month with an expense gets its two lines here."
        />
      }
    />
  )
}
