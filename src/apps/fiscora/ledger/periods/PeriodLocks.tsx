import { Lock, LockOpen } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { addDays, type Day, utcToday } from '#lib/day.ts'
import { getActiveLock, type PeriodLock, validateLockRequest } from '#lib/ledger/periodLocks.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { usePeriodLocks } from './periodLocks.ts'

export default function PeriodLocks() {
  const { locks, query, unlock } = usePeriodLocks()
  const { day, moment } = useFinanceFormats()
  const confirm = useConfirm()
  const canClose = useMay('accounting.approve')
  const [isClosing, setIsClosing] = useState(false)
  const active = getActiveLock(locks)

  const close: Command = {
    id: 'period.lock',
    label: 'Close a period',
    icon: Lock,
    available: canClose && !active,
    run: () => setIsClosing(true),
  }
  const open: Command = {
    id: 'period.unlock',
    label: 'Unlock',
    icon: LockOpen,
    available: canClose && Boolean(active),
    run: async () => {
      const agreed = await confirm({
        title: 'Open the books again?',
        description: `Entries dated ${active && day(active.lock_through_date)} or earlier can be posted until a new lock is taken.`,
        confirmLabel: 'Unlock',
      })
      if (agreed && active) await unlock(active.id)
    },
  }
  useCommands([close, open])

  const columns = useMemo<Column<PeriodLock>[]>(
    () => [
      {
        id: 'through',
        header: 'Closed through',
        width: 170,
        sort: (lock) => lock.lock_through_date,
        cell: (lock) => day(lock.lock_through_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        cell: (lock) =>
          lock.is_active ? (
            <StatusBadge tone="success">Closed</StatusBadge>
          ) : (
            <StatusBadge>Reopened</StatusBadge>
          ),
      },
      { id: 'reason', header: 'Reason', cell: (lock) => lock.reason },
      { id: 'notes', header: 'Notes', hidden: true, cell: (lock) => lock.notes },
      {
        id: 'locked',
        header: 'Locked',
        width: 170,
        sort: (lock) => lock.locked_at,
        cell: (lock) => moment(lock.locked_at),
      },
      {
        id: 'unlocked',
        header: 'Unlocked',
        width: 170,
        cell: (lock) => lock.unlocked_at && moment(lock.unlocked_at),
      },
    ],
    [day, moment],
  )

  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          {active
            ? `The books are closed through ${day(active.lock_through_date)}.`
            : 'The books are open. Close a period once its figures are final.'}
        </p>
        {canClose && (
          <CommandButton
            command={active ? open : close}
            size="sm"
            variant={active ? 'outline' : 'default'}
            className="ml-auto"
          />
        )}
      </Toolbar>
      <DataTable
        label="Period locks"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={(lock) => lock.id}
        fill
        empty={
          <EmptyState
            icon={Lock}
            title="No period was closed yet"
            description="After closing, nothing can be posted on its days."
            {...(canClose && { actionLabel: 'Close a period', onAction: close.run })}
          />
        }
      />
      {isClosing && <ClosingDialog onClose={() => setIsClosing(false)} />}
    </>
  )
}

/** The last day of the month before. */
function lastMonthsEnd(): Day {
  const today = utcToday()
  return addDays(`${today.slice(0, 7)}-01`, -1)
}

function ClosingDialog({ onClose }: { onClose: () => void }) {
  const { locks, lock } = usePeriodLocks()
  const [through, setThrough] = useState<Day | null>(lastMonthsEnd)
  const [reason, setReason] = useState('')
  const [notes, setNotes] = useState('')
  const submit = async () => {
    const lock_through_date = through ?? ''
    const [issue] = validateLockRequest({ lock_through_date, existing: locks })
    if (issue) return { through: issue.message }
    await lock({ lock_through_date, reason, notes })
  }
  return (
    <FormDialog
      title="Close a period"
      description="This day and all before it are closed to postings."
      submitLabel="Close the books"
      size="sm"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Through" name="through">
        <DatePicker value={through} onValueChange={setThrough} />
      </Field>
      <Field label="Reason" optional>
        <Input
          value={reason}
          placeholder="e.g. March reviewed and filed"
          onValueChange={setReason}
        />
      </Field>
      <Field label="Notes" optional>
        <Textarea value={notes} onChange={({ target }) => setNotes(target.value)} />
      </Field>
    </FormDialog>
  )
}
