import { useMemo, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { entryColumns } from './entryColumns.tsx'
import { useTaskNames } from './taskNames.ts'
import { useTimeTracking } from './timeEntries.ts'
import { type TimesheetApproval, useTimesheetApprovals } from './timesheets.ts'

interface TimesheetDialogProps {
  sheet: TimesheetApproval
  mayDecide: boolean
  onClose: () => void
}

/** What was handed in, and the decision about it. */
export function TimesheetDialog({ sheet, mayDecide, onClose }: TimesheetDialogProps) {
  const { day, money, figure } = useFinanceFormats()
  const { decide, person } = useTimesheetApprovals()
  const { query, entries } = useTimeTracking({ approvalId: sheet.id })
  const taskName = useTaskNames()
  const [notes, setNotes] = useState('')
  const [busy, run] = useBusy()
  const columns = useMemo(
    () =>
      entryColumns({ person, taskName, day, money, figure }).filter(
        ({ id }) => id !== 'person' && id !== 'status',
      ),
    [person, taskName, day, money, figure],
  )
  const answer = (status: 'approved' | 'rejected') =>
    run(async () => {
      await decide({ id: sheet.id, status, notes: notes.trim() })
      onClose()
    })
  const decided = sheet.approved_by && `${person(sheet.approved_by).name}: `
  return (
    <Dialog
      open
      size="xl"
      onOpenChange={onClose}
      title={`${sheet.submitter_name}, ${day(sheet.period_start)} – ${day(sheet.period_end)}`}
      description={sheet.notes ?? undefined}
    >
      <DialogBody className="flex flex-col gap-4">
        {sheet.status === 'rejected' ? (
          <p>These hours went back to {sheet.submitter_name} to be corrected.</p>
        ) : (
          <DataTable
            label="Submitted hours"
            columns={columns}
            rows={query.data && entries}
            query={query}
            rowId={({ id }) => id}
            empty={<p className="p-4 text-muted-foreground">No hours</p>}
          />
        )}
        {sheet.decision_notes && (
          <p className="whitespace-pre-line">
            <span className="text-muted-foreground">{decided}</span>
            {sheet.decision_notes}
          </p>
        )}
        {mayDecide && (
          <Field label="Notes for the submitter" optional>
            <Textarea
              value={notes}
              maxLength={2000}
              onChange={({ target }) => setNotes(target.value)}
            />
          </Field>
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        {mayDecide && (
          <>
            <Button variant="outline" disabled={busy} onClick={() => answer('rejected')}>
              Reject
            </Button>
            <Button busy={busy} onClick={() => answer('approved')}>
              Approve
            </Button>
          </>
        )}
      </DialogFooter>
    </Dialog>
  )
}
