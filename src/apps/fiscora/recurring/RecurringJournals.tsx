import { Pause, Pencil, Play, Plus, RefreshCw, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { journalTotals } from '#lib/ledger/journal.ts'
import { intervalText } from '#lib/ledger/schedules.ts'
import { capitalize } from '#lib/text.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { friendlyErrorMessage } from '../kit/friendlyErrorMessage.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { type RecurringJournal, useRecurringJournals } from './recurringJournals.ts'
import { ScheduleDialog } from './ScheduleDialog.tsx'
import { toFormLines } from './storedLines.ts'

function ScheduleStatus({ schedule }: { schedule: RecurringJournal }) {
  if (schedule.last_error) return <StatusBadge tone="destructive">Not booked</StatusBadge>
  if (!schedule.is_active) return <StatusBadge>Stopped</StatusBadge>
  return <StatusBadge tone="success">Active</StatusBadge>
}

export default function RecurringJournals() {
  const { schedules, query, setActive, remove, runNow } = useRecurringJournals()
  const { money, day } = useFinanceFormats()
  const confirm = useConfirm()
  const canEdit = useMay('accounting.edit')
  const canPost = useMay('accounting.post')
  const [edited, setEdited] = useState<RecurringJournal | 'new'>()
  const add: Command = {
    id: 'schedule.add',
    label: 'New schedule',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setEdited('new'),
  }
  useCommands([add])

  const columns = useMemo<Column<RecurringJournal>[]>(
    () => [
      { id: 'name', header: 'Name', sort: ({ name }) => name, cell: ({ name }) => name },
      {
        id: 'status',
        header: 'Status',
        width: 130,
        cell: (schedule) => <ScheduleStatus schedule={schedule} />,
      },
      {
        id: 'interval',
        header: 'How often',
        width: 150,
        cell: ({ frequency, interval_count }) =>
          capitalize(intervalText(frequency, interval_count)),
      },
      {
        id: 'next',
        header: 'Next entry',
        width: 130,
        sort: ({ next_run_date }) => next_run_date,
        cell: ({ is_active, next_run_date }) => is_active && day(next_run_date),
      },
      {
        id: 'count',
        header: 'Booked',
        width: 90,
        align: 'right',
        sort: ({ generated_count }) => generated_count,
        cell: ({ generated_count, end_after_count }) =>
          end_after_count ? `${generated_count} of ${end_after_count}` : generated_count,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 130,
        align: 'right',
        sort: ({ lines }) => journalTotals(toFormLines(lines)).totalDebits,
        cell: ({ lines }) => money(journalTotals(toFormLines(lines)).totalDebits),
      },
    ],
    [money, day],
  )
  const mayChange = (schedule: RecurringJournal) => canEdit && (canPost || !schedule.auto_post)
  const commandsOf = (schedule: RecurringJournal): Command[] => {
    const { id, name, is_active } = schedule
    const available = mayChange(schedule)
    return [
      {
        id: `schedule.run.${id}`,
        label: 'Run now',
        icon: Play,
        available,
        run: async () => {
          const agreed = await confirm({
            title: `Book “${name}” now?`,
            description: `The entry is dated ${day(schedule.next_run_date)}.`,
            confirmLabel: 'Run now',
          })
          if (agreed) await runNow(id)
        },
      },
      {
        id: `schedule.pause.${id}`,
        label: is_active ? 'Stop' : 'Start again',
        icon: is_active ? Pause : RefreshCw,
        available,
        run: () => setActive(id, !is_active),
      },
      {
        id: `schedule.edit.${id}`,
        label: 'Edit',
        icon: Pencil,
        available,
        run: () => setEdited(schedule),
      },
      {
        id: `schedule.remove.${id}`,
        label: 'Delete',
        icon: Trash2,
        destructive: true,
        run: async () => {
          const agreed = await confirm({
            title: `Delete “${name}”?`,
            description: 'What it has booked stays in the books.',
            confirmLabel: 'Delete',
          })
          if (agreed) await remove(id)
        },
      },
    ]
  }
  const waiting = schedules.filter(({ last_error }) => last_error)

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Rent, depreciation and whatever else comes again books itself on its day.
        </p>
        {canEdit && <CommandButton command={add} size="sm" variant="default" className="ml-auto" />}
      </Toolbar>
      {waiting.map((schedule) => (
        <Notice
          key={schedule.id}
          tone="warning"
          className="shrink-0"
          title={`“${schedule.name}” of ${day(schedule.next_run_date)} isn't in the books`}
        >
          <p>{friendlyErrorMessage(schedule.last_error)}</p>
          <p>It is tried again every day.</p>
        </Notice>
      ))}
      <DataTable
        label="Recurring journals"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={(schedule) => mayChange(schedule) && setEdited(schedule)}
        rowCommands={canEdit ? commandsOf : undefined}
        empty={
          <EmptyState
            icon={RefreshCw}
            title="No schedules yet"
            description="Set up an entry once, and it is booked every month, quarter or year."
            command={add}
          />
        }
      />
      {edited && (
        <ScheduleDialog
          schedule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
