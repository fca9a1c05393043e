import { Pause, Pencil, Play, Plus, Repeat, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { intervalText } from '#lib/ledger/schedules.ts'
import { sum, toNumber } from '#lib/number.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { usePhoneColumns } from '../../kit/usePhoneColumns.ts'
import { contacts } from '../../trade/choices.ts'
import { RecurringInvoiceDialog } from './RecurringInvoiceDialog.tsx'
import { type RecurringSchedule, recurringInvoices, runRecurringNow } from './recurringInvoices.ts'

const statuses: Record<string, { label: string; tone: Tone }> = {
  active: { label: 'Active', tone: 'success' },
  paused: { label: 'Paused', tone: 'neutral' },
  ended: { label: 'Ended', tone: 'neutral' },
}

/** What one of its invoices comes to, tax included. */
const amountOf = ({ template_data }: RecurringSchedule) =>
  sum(
    readList(readObject(template_data).lines)
      .map(readObject)
      .map(({ amount, tax_amount }) => toNumber(amount) + toNumber(tax_amount)),
  )

export default function RecurringInvoicesPage() {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('sales.edit')
  const canPost = useMay('sales.post')
  const { rows, query } = recurringInvoices.useList(companyId)
  const { rows: people } = contacts.useList(companyId)
  const names = useMemo(() => new Map(people.map(({ id, name }) => [id, name])), [people])
  const [edited, setEdited] = useState<RecurringSchedule | 'new'>()
  const add: Command = {
    id: 'recurring.add',
    label: 'New schedule',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited('new'),
  }
  const run: Command = {
    id: 'recurring.run',
    label: 'Run now',
    icon: Play,
    available: canPost && rows.length > 0,
    run: runRecurringNow,
  }
  useCommands([add, run])
  const allColumns = useMemo<Column<RecurringSchedule>[]>(
    () => [
      { id: 'name', header: 'Name', sort: ({ name }) => name, cell: ({ name }) => name },
      {
        id: 'customer',
        minWidth: 160,
        header: 'Customer',
        sort: ({ contact_id }) => names.get(contact_id ?? ''),
        cell: ({ contact_id }) => names.get(contact_id ?? ''),
      },
      {
        id: 'interval',
        spare: 2,
        header: 'How often',
        width: 140,
        cell: ({ frequency, interval_count }) =>
          capitalize(intervalText(frequency, interval_count)),
      },
      {
        id: 'next',
        header: 'Next invoice',
        width: 140,
        sort: ({ next_date }) => next_date,
        cell: ({ status, next_date }) => status === 'active' && day(next_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: ({ status }) => status,
        cell: ({ status }) => (
          <StatusBadge tone={statuses[status]?.tone}>{statuses[status]?.label}</StatusBadge>
        ),
      },
      {
        id: 'made',
        spare: 1,
        header: 'Made',
        width: 90,
        align: 'right',
        sort: ({ made_count }) => made_count,
        cell: ({ made_count, end_after_count }) =>
          end_after_count ? `${made_count} of ${end_after_count}` : made_count,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 130,
        align: 'right',
        sort: amountOf,
        cell: (schedule) =>
          money(
            amountOf(schedule),
            readText(readObject(schedule.template_data).currency, '') || undefined,
          ),
      },
    ],
    [names, money, day],
  )
  const columns = usePhoneColumns(allColumns, 'name')
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          What you bill again and again makes itself, also while nobody has this open.
        </p>
        <div className="ml-auto flex flex-wrap gap-2">
          {canPost && rows.length > 0 && <CommandButton command={run} size="sm" />}
          {canEdit && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      {rows
        .filter(({ last_error }) => last_error)
        .map(({ id, name, last_error }) => (
          <Notice key={id} tone="warning" className="shrink-0" title={`“${name}” needs a look`}>
            <p>{last_error}</p>
          </Notice>
        ))}
      <DataTable
        label="Recurring invoices"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={(schedule) => canEdit && setEdited(schedule)}
        rowCommands={
          canEdit
            ? (schedule) => {
                const isActive = schedule.status === 'active'
                return [
                  {
                    id: `recurring.edit.${schedule.id}`,
                    label: 'Edit',
                    icon: Pencil,
                    run: () => setEdited(schedule),
                  },
                  {
                    id: `recurring.pause.${schedule.id}`,
                    label: isActive ? 'Pause' : 'Resume',
                    icon: isActive ? Pause : Play,
                    available: schedule.status !== 'ended',
                    run: () =>
                      recurringInvoices.update({
                        id: schedule.id,
                        status: isActive ? 'paused' : 'active',
                      }),
                  },
                  {
                    id: `recurring.delete.${schedule.id}`,
                    label: 'Delete',
                    icon: Trash2,
                    destructive: true,
                    run: async () => {
                      const agreed = await confirm({
                        title: `Delete “${schedule.name}”?`,
                        description: 'The invoices it has made stay.',
                        confirmLabel: 'Delete',
                      })
                      if (agreed) await recurringInvoices.remove(schedule.id)
                    },
                  },
                ]
              }
            : undefined
        }
        empty={
          <EmptyState
            icon={Repeat}
            title="No recurring invoices yet"
            description="Set up a schedule and we'll auto-generate the invoice every cycle. Pause or end any time."
            {...(canEdit && { actionLabel: 'Create your first schedule', onAction: add.run })}
          />
        }
      />
      {edited && (
        <RecurringInvoiceDialog
          schedule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
