import { Receipt, Unlink } from 'lucide-react'
import { useMemo } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { DocumentStatus } from '../trade/DocumentStatus.tsx'
import { useProjectExpenses } from './projectExpenses.ts'

/** What was spent for a project. An expense without one can be linked right here. */
export function ProjectExpenses({ projectId }: { projectId: string }) {
  const { money, day } = useFinanceFormats()
  const canLink = useMay('purchases.edit')
  const { query, linkedExpenses, unlinkedExpenses, linkExpense, unlinkExpense } =
    useProjectExpenses(projectId)
  const columns = useMemo<Column<(typeof linkedExpenses)[number]>[]>(
    () => [
      {
        id: 'description',
        header: 'Expense',
        sort: ({ description }) => description,
        cell: ({ description }) => description,
      },
      {
        id: 'date',
        header: 'Date',
        width: 120,
        sort: ({ date }) => date,
        cell: ({ date }) => day(date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 140,
        sort: ({ status }) => status,
        cell: ({ status }) => <DocumentStatus status={status} />,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 140,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: ({ amount, currency }) => money(amount, currency),
      },
    ],
    [day, money],
  )
  return (
    <div className="flex flex-col gap-3">
      {canLink && unlinkedExpenses.length > 0 && (
        <Combobox
          aria-label="Link an expense"
          className="w-72 self-end"
          placeholder="Link an expense"
          value={null}
          options={unlinkedExpenses.map(({ id, description, date, amount, currency }) => ({
            value: id,
            text: description,
            keywords: `${date} ${amount}`,
            detail: money(amount, currency),
          }))}
          onValueChange={(expenseId) => void linkExpense({ expenseId, projectId })}
        />
      )}
      <DataTable
        label="Expenses of the project"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        rowCommands={
          canLink
            ? ({ id }) => [
                {
                  id: `expense.unlink.${id}`,
                  label: 'Unlink',
                  icon: Unlink,
                  run: () => unlinkExpense(id),
                },
              ]
            : undefined
        }
        empty={
          <EmptyState
            icon={Receipt}
            title="No expenses on this project"
            description="Expenses that name this project, or are linked here, count as its cost."
          />
        }
      />
    </div>
  )
}
