/*
 * Lets a lawyer pick hours of one matter and makes a draft invoice of them. The selection and the
 * way of splitting into lines feed both the sum on the button and the call to `billTime`, so the
 * two follow the same choices. Submitting first gets the project behind the matter, then bills the
 * chosen entries on it, and then goes to the new invoice.
 */
import { useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import { billTime } from '#apps/fiscora/public.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { type LegalTimeEntry, worthOf, writeDuration } from '#lib/legal/hours.ts'
import { worthByLine } from '#lib/projects/worthByLine.ts'
import { openProject } from '../records/hours.ts'
import type { Matter } from '../records/matters.ts'

interface BillHoursDialogProps {
  matter: Matter
  /** The hours that can be billed. */
  entries: readonly LegalTimeEntry[]
  /**
   * Also called with null, for hours that name nobody. Pass a stable function, as a new one on
   * each render rebuilds the columns each time.
   */
  person: (id: string | null) => string
  currency: string
  onClose: () => void
}

/** Makes a draft invoice of a matter's hours and opens it. What a colleague billed meanwhile is refused. */
export function BillHoursDialog(props: BillHoursDialogProps) {
  const { matter, entries, person, currency, onClose } = props
  const { money, day } = useNotation()
  const navigate = useNavigate()
  // The same three words key `lineOf` and are handed to `billTime`, so a new way of splitting
  // needs an entry there and in the control, and must be known to `billTime`.
  const [by, setBy] = useState<'work' | 'task' | 'person'>('work')
  const selection = useRowSelection(() => entries.map(({ id }) => id))
  // Filtering the entries, rather than reading the selected ids, keeps their order and leaves out
  // an id that is no longer among them.
  const chosen = entries.filter(({ id }) => selection.selected.has(id))
  // Entries with the same key share a line. Two called "Call" on one day fall together under
  // 'work', but not if they are on different days; under 'task' every key is null, so there is one
  // line for all.
  const lineOf = {
    work: ({ date, description }: LegalTimeEntry) => `${date} ${description}`,
    person: ({ user_id }: LegalTimeEntry) => user_id,
    task: () => null,
  }
  // Worked out by line and not just over all entries, which is why the way of splitting is passed
  // in along with the currency.
  const worth = worthByLine(chosen, currency, worthOf, lineOf[by])
  const columns = useMemo<Column<LegalTimeEntry>[]>(
    () => [
      {
        id: 'what',
        header: 'What was done',
        // `||` rather than `??`, so that an empty description gets the words too.
        cell: ({ description }) => description || 'No description',
      },
      { id: 'date', header: 'Day', width: 110, spare: 3, cell: ({ date }) => day(date) },
      {
        id: 'person',
        header: 'Person',
        width: 130,
        spare: 1,
        cell: ({ user_id }) => person(user_id),
      },
      {
        id: 'time',
        header: 'Time',
        width: 85,
        align: 'right',
        cell: ({ duration_minutes }) => writeDuration(duration_minutes),
      },
      {
        id: 'value',
        header: 'Value',
        width: 110,
        align: 'right',
        cell: (entry) => money(worthOf(entry), currency),
      },
    ],
    [day, money, person, currency],
  )
  // Errors aren't caught here: a refused entry or a failed call rejects the promise given to the
  // form, and the reader stays in the dialog.
  const bill = async () => {
    // The client may have been entered after the first hours.
    const project = await openProject(matter.id)
    // Only ids are sent, not the sum shown on the button, which is a preview worked out here.
    const invoice = await billTime(
      project,
      chosen.map(({ id }) => id),
      by,
    )
    // Reached only once the invoice exists, since its id is part of the address. `void` marks that
    // nobody waits for the navigation.
    void navigate(`/fiscora/invoices/${invoice}`)
  }
  return (
    <FormDialog
      title="Bill hours"
      size="lg"
      description={`A draft invoice for ${matter.client || 'the client'}. Amounts are before tax. You can still change it before it is sent.`}
      submitLabel={`Create invoice for ${money(worth, currency)}`}
      canSubmit={chosen.length > 0}
      onSubmit={bill}
      onClose={onClose}
    >
      <Field label="Lines" className="col-span-2">
        <SegmentedControl
          label="Lines"
          value={by}
          options={[
            { value: 'work', label: 'What was done' },
            { value: 'task', label: 'One for all' },
            { value: 'person', label: 'One for each person' },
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
