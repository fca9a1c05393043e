import { Pause, Play, Plus, Repeat, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { toNumber } from '#lib/number.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { usePhoneColumns } from '../../kit/usePhoneColumns.ts'
import { contacts } from '../../trade/choices.ts'
import { NewRecurringBillDialog } from './NewRecurringBillDialog.tsx'
import { createRecurringBill, type RecurringBill, recurringBills } from './recurringBills.ts'

const amountOf = ({ template_data }: RecurringBill) =>
  toNumber(readObject(readList(readObject(template_data).lines)[0]).amount)

export default function RecurringBillsPage() {
  const { companyId } = useCompanyContext()
  const { money, day, currency } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('purchases.edit')
  const { rows, query } = recurringBills.useList(companyId)
  const people = contacts.useList(companyId).rows
  const names = useMemo(() => new Map(people.map(({ id, name }) => [id, name])), [people])
  const [isAdding, setIsAdding] = useState(false)
  const add: Command = {
    id: 'recurring-bill.add',
    label: 'New recurring bill',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setIsAdding(true),
  }
  useCommands([add])
  const allColumns = useMemo<Column<RecurringBill>[]>(
    () => [
      { id: 'name', header: 'Name', sort: ({ name }) => name, cell: ({ name }) => name },
      {
        id: 'vendor',
        header: 'Vendor',
        sort: ({ contact_id }) => names.get(contact_id ?? ''),
        cell: ({ contact_id }) => names.get(contact_id ?? ''),
      },
      {
        id: 'frequency',
        spare: 1,
        header: 'How often',
        width: 100,
        sort: ({ frequency }) => frequency,
        cell: ({ frequency }) => capitalize(frequency),
      },
      {
        id: 'next',
        header: 'Next bill',
        width: 110,
        sort: ({ next_date }) => next_date,
        cell: ({ status, next_date }) => status === 'active' && day(next_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 90,
        sort: ({ status }) => status,
        cell: ({ status }) => (
          <StatusBadge tone={status === 'active' ? 'success' : 'neutral'}>
            {capitalize(status)}
          </StatusBadge>
        ),
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 110,
        align: 'right',
        sort: amountOf,
        cell: (bill) =>
          money(amountOf(bill), readText(readObject(bill.template_data).currency, '') || undefined),
      },
    ],
    [names, money, day],
  )
  const columns = usePhoneColumns(allColumns, 'name')
  const commandsOf = ({ id, name, status }: RecurringBill): Command[] => {
    const isActive = status === 'active'
    return [
      {
        id: `recurring-bill.pause.${id}`,
        label: isActive ? 'Pause' : 'Resume',
        icon: isActive ? Pause : Play,
        available: status !== 'ended',
        run: () => recurringBills.update({ id, status: isActive ? 'paused' : 'active' }),
      },
      {
        id: `recurring-bill.delete.${id}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        run: async () => {
          const agreed = await confirm({
            title: `Delete “${name}”?`,
            description: 'The bills it has made stay.',
            confirmLabel: 'Delete',
          })
          if (agreed) await recurringBills.remove(id)
        },
      },
    ]
  }
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Rent and the like come in as drafts on their day, ready to be posted.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      {rows
        .filter(({ last_error }) => last_error)
        .map(({ id, name, last_error }) => (
          <Notice key={id} tone="warning" className="shrink-0" title={`“${name}” needs a look`}>
            {last_error}
          </Notice>
        ))}
      <DataTable
        label="Recurring bills"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={Repeat}
            title="No recurring bills yet"
            description="Set up a bill once, and it comes again every week, month, quarter or year."
            command={add}
          />
        }
      />
      {isAdding && companyId && (
        <NewRecurringBillDialog
          onCreate={(bill) => createRecurringBill(companyId, currency, bill)}
          onClose={() => setIsAdding(false)}
        />
      )}
    </>
  )
}
