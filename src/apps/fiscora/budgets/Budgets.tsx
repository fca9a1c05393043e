import { Pencil, PiggyBank, Plus, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useMay } from '../access/CapabilityGate.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { FinanceHeading } from '../kit/states.tsx'
import { useConfirm } from '../kit/useConfirm.ts'
import { BudgetDialog } from './BudgetDialog.tsx'
import { BudgetEditor } from './BudgetEditor.tsx'
import { type Budget, budgets } from './budgets.ts'

/** The company's budgets; the address names the one that is open. */
export default function Budgets() {
  const { companyId } = useCompanyContext()
  const { detail, open } = useFrame()
  const { query } = budgets.useList(companyId)
  const opened = query.data?.find(({ id }) => id === detail)
  if (opened) return <BudgetEditor key={opened.id} budget={opened} />
  return <BudgetList companyId={companyId} query={query} onOpen={(id) => open(`budgets/${id}`)} />
}

interface BudgetListProps {
  companyId: string | null
  query: ReturnType<typeof budgets.useList>['query']
  onOpen: (id: string) => void
}

function BudgetList({ companyId, query, onOpen }: BudgetListProps) {
  const canEdit = useMay('reports.edit')
  const confirm = useConfirm()
  const { day } = useFinanceFormats()
  const [edited, setEdited] = useState<Budget | 'new'>()
  const add: Command = {
    id: 'budget.add',
    label: 'New budget',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const columns = useMemo<Column<Budget>[]>(
    () => [
      { id: 'name', header: 'Name', sort: ({ name }) => name, cell: ({ name }) => name },
      {
        id: 'year',
        header: 'Year',
        width: 100,
        sort: ({ fiscal_year }) => fiscal_year,
        cell: ({ fiscal_year }) => fiscal_year,
      },
      {
        id: 'status',
        header: 'Status',
        width: 130,
        cell: ({ is_active }) =>
          is_active ? (
            <StatusBadge tone="success">In use</StatusBadge>
          ) : (
            <StatusBadge>Put away</StatusBadge>
          ),
      },
      {
        id: 'changed',
        header: 'Changed',
        width: 140,
        sort: ({ updated_at }) => updated_at,
        cell: ({ updated_at }) => day(updated_at.slice(0, 10)),
      },
    ],
    [day],
  )
  const commandsOf = (budget: Budget): Command[] => [
    {
      id: `budget.edit.${budget.id}`,
      label: 'Rename',
      icon: Pencil,
      run: () => setEdited(budget),
    },
    {
      id: `budget.remove.${budget.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${budget.name}”?`,
          description: 'Everything planned in it is lost. What was posted stays.',
          confirmLabel: 'Delete',
        })
        if (agreed) await budgets.remove(budget.id)
      },
    },
  ]

  return (
    <>
      <FinanceHeading
        title="Budgets"
        description="Plan a year month by month; “Budget Variance” shows how it went."
        actions={canEdit && <CommandButton command={add} size="sm" variant="default" />}
      />
      <DataTable
        label="Budgets"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => onOpen(id)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={PiggyBank}
            title="No budgets yet"
            description="Type, paste or spread what each account should bring in and cost."
            command={add}
          />
        }
      />
      {edited && companyId && (
        <BudgetDialog
          companyId={companyId}
          budget={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onAdded={onOpen}
        />
      )}
    </>
  )
}
