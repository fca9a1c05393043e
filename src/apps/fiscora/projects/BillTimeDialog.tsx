import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { worthByLine } from '#lib/projects/worthByLine.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import type { TimeEntry } from '../time/timeEntries.ts'
import { billTime } from './billTime.ts'
import type { FinanceProject } from './projects.ts'

interface BillTimeDialogProps {
  project: FinanceProject
  /** The hours that can be billed. */
  entries: readonly TimeEntry[]
  person: (id: string) => { name: string }
  onClose: () => void
}

/** Makes a draft invoice of a project's approved hours, and opens it. */
export function BillTimeDialog({ project, entries, person, onClose }: BillTimeDialogProps) {
  const { money, day, figure, currency } = useFinanceFormats()
  const { open } = useFrame()
  const [by, setBy] = useState<'task' | 'person'>('task')
  const selection = useRowSelection(() => entries.map(({ id }) => id))
  const chosen = entries.filter(({ id }) => selection.selected.has(id))
  const worth = worthByLine(
    chosen,
    currency,
    ({ hours, rate }) => hours * rate,
    ({ user_id, task_id }) => (by === 'person' ? user_id : task_id),
  )
  const columns = useMemo<Column<TimeEntry>[]>(
    () => [
      {
        id: 'date',
        header: 'Date',
        width: 105,
        sort: ({ date }) => date,
        cell: ({ date }) => day(date),
      },
      {
        id: 'person',
        header: 'Person',
        width: 130,
        sort: ({ user_id }) => person(user_id).name,
        cell: ({ user_id }) => person(user_id).name,
      },
      { id: 'description', header: 'What was done', cell: ({ description }) => description },
      {
        id: 'hours',
        header: 'Hours',
        width: 90,
        align: 'right',
        sort: ({ hours }) => hours,
        cell: ({ hours }) => figure(hours, 2),
      },
      {
        id: 'rate',
        header: 'Rate',
        width: 100,
        align: 'right',
        sort: ({ rate }) => rate,
        cell: ({ rate }) => money(rate),
      },
    ],
    [day, money, figure, person],
  )
  const bill = async () => {
    const ids = chosen.map(({ id }) => id)
    open(`invoices/${await billTime(project.id, ids, by)}`)
  }
  return (
    <FormDialog
      title="Bill hours"
      size="lg"
      description={`A draft invoice for ${project.contact_name}. Amounts are before tax. You can still change it before it is sent.`}
      submitLabel={`Create invoice for ${money(worth)}`}
      canSubmit={chosen.length > 0}
      onSubmit={bill}
      onClose={onClose}
    >
      <Field label="A line for each" className="col-span-2">
        <SegmentedControl
          label="A line for each"
          value={by}
          options={[
            { value: 'task', label: 'Task' },
            { value: 'person', label: 'Person' },
          ]}
          onValueChange={setBy}
        />
      </Field>
      <DataTable
        label="Hours to bill"
        className="col-span-2 max-h-80"
        columns={columns}
        rows={entries}
        rowId={({ id }) => id}
        selection={selection}
        empty={null}
      />
    </FormDialog>
  )
}
