import { useMemo, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { dayOf } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import { readObject, readText } from '#lib/read.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import type { TimeEntry } from '../time/timeEntries.ts'
import { changeDocuments } from '../trade/documents.ts'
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
  const { money, day } = useFinanceFormats()
  const { open } = useFrame()
  const [by, setBy] = useState<'task' | 'person'>('task')
  const [left, setLeft] = useState<ReadonlySet<string>>(new Set())
  const chosen = useMemo(() => entries.filter(({ id }) => !left.has(id)), [entries, left])
  const toggle = (id: string) => {
    const next = new Set(left)
    if (!next.delete(id)) next.add(id)
    setLeft(next)
  }
  const bill = async () => {
    const invoice = await changeDocuments(
      () =>
        callDatabase('ledgra_bill_time', {
          p_project_id: project.id,
          p_entry_ids: chosen.map(({ id }) => id),
          p_by: by,
          p_date: dayOf(new Date()),
        }),
      'Invoice created',
    ).finally(() => refreshTables(['ledgra_time_entries']))
    open(`invoices/${readText(readObject(invoice).id, '')}`)
  }
  return (
    <FormDialog
      title="Bill hours"
      description={`A draft invoice for ${project.contact_name}. You can still change it before it is sent.`}
      submitLabel={`Create invoice for ${money(exactSum(chosen.map(({ hours, rate }) => hours * rate)))}`}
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
      <ul className="col-span-2 max-h-72 divide-y overflow-y-auto rounded-lg border">
        {entries.map((entry) => (
          <li key={entry.id} className="flex h-9 items-center gap-3 px-3">
            <Checkbox
              aria-label={`${day(entry.date)}, ${person(entry.user_id).name}`}
              checked={!left.has(entry.id)}
              onCheckedChange={() => toggle(entry.id)}
            />
            <span className="w-24 shrink-0 tabular-nums">{day(entry.date)}</span>
            <span className="w-28 shrink-0 truncate">{person(entry.user_id).name}</span>
            <span className="min-w-0 flex-1 truncate text-muted-foreground">
              {entry.description}
            </span>
            <span className="shrink-0 tabular-nums">
              {entry.hours} h × {money(entry.rate)}
            </span>
          </li>
        ))}
      </ul>
    </FormDialog>
  )
}
