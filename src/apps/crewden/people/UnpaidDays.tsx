/*
 * Shows the days that are taken off somebody's pay, and lets those with the right to do so add and
 * delete them. `UnpaidDays` reads the list and decides who may edit; `AddUnpaidDays` checks what
 * was typed and sends it. The dialog is mounted only while it is open, so each opening begins with
 * empty fields.
 */
import { useQuery } from '@tanstack/react-query'
import { CalendarMinus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { DaysAwayFields } from '#apps/fiscora/public.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import type { Day } from '#lib/day.ts'
import { readTypedDays, type TypedDays } from '#lib/payroll/leave.ts'
import { plural } from '#lib/text.ts'
import { useCrew } from '../records/useCrew.ts'

interface Unpaid {
  id: string
  start_date: Day
  end_date: Day
  days: number
  notes: string | null
}

/**
 * The key holds the person's id, which keeps the lists of two people apart in the cache. `tables`
 * names the same table as `changes` in both writes below; that shared name ties the list to them,
 * so change it in all three places.
 */
const unpaidDaysOf = (personId: string) =>
  tableQuery({
    key: ['crewden-unpaid-days', personId],
    tables: ['ledgra_leave_records'],
    // The cast by way of `unknown` switches off the compiler's check of the reply. When the
    // database function returns other columns, `Unpaid` has to be changed by hand.
    read: async () =>
      (await callDatabase('crewden_unpaid_days', {
        p_employee_id: personId,
      })) as unknown as Unpaid[],
  })

/** Days that payroll takes off somebody's pay. Whoever looks after pay enters them. */
export function UnpaidDays({ personId }: { personId: string }) {
  const { me } = useCrew()
  const { day: writeDay } = useNotation()
  const list = useQuery(unpaidDaysOf(personId)).data ?? []
  const [isAdding, setAdding] = useState(false)
  // All three must hold: they edit pay, finance keeps books here, and this isn't a record of their
  // own on which others decide. It governs the button to add, the buttons to delete and whether an
  // empty section shows.
  const mayEdit = me.edits_pay && me.has_finance && !me.judged.includes(personId)
  // Missing data counts as an empty list, so a mere reader sees no section until there are
  // entries, while an editor gets it at once, with the button to add the first days.
  if (list.length === 0 && !mayEdit) return null
  const drop = (id: string) =>
    write({
      run: () => callDatabase('crewden_drop_unpaid_days', { p_employee_id: personId, p_id: id }),
      changes: ['ledgra_leave_records'],
      success: 'Deleted',
    })
  return (
    <Section
      title="Days without pay"
      actions={
        mayEdit && (
          <Button size="sm" variant="outline" onClick={() => setAdding(true)}>
            <CalendarMinus aria-hidden /> Add days
          </Button>
        )
      }
    >
      {list.length === 0 ? (
        <p className="text-muted-foreground">None. Pay runs take off what is entered here.</p>
      ) : (
        <ul className="flex flex-col divide-y rounded-lg border bg-card">
          {list.map(({ id, start_date, end_date, days, notes }) => (
            <li key={id} className="flex min-h-9 items-center gap-3 px-3">
              <span>
                {start_date === end_date
                  ? writeDay(start_date)
                  : `${writeDay(start_date)} – ${writeDay(end_date)}`}
              </span>
              <span className="text-muted-foreground">{plural(Number(days), 'day')}</span>
              <span className="min-w-0 flex-1 truncate text-muted-foreground">{notes}</span>
              {mayEdit && (
                <IconButton icon={Trash2} label="Delete" size="icon-sm" onClick={() => drop(id)} />
              )}
            </li>
          ))}
        </ul>
      )}
      {isAdding && <AddUnpaidDays personId={personId} onClose={() => setAdding(false)} />}
    </Section>
  )
}

function AddUnpaidDays({ personId, onClose }: { personId: string; onClose: () => void }) {
  const [typed, setTyped] = useState<TypedDays>({ start: null, end: null, days: '' })
  const [notes, setNotes] = useState('')
  const save = async () => {
    const read = readTypedDays(typed)
    // Mistakes go back to `FormDialog` as the result of `onSubmit`, and nothing is written. The
    // test also narrows the type, so that `start`, `end` and `days` can be read below.
    if ('mistakes' in read) return read.mistakes
    await write({
      // An empty note is falsy, so the spread adds nothing and `p_notes` is left out of the call,
      // not sent as an empty text.
      run: () =>
        callDatabase('crewden_add_unpaid_days', {
          p_employee_id: personId,
          p_from: read.start,
          p_until: read.end,
          p_days: read.days,
          ...(notes && { p_notes: notes }),
        }),
      changes: ['ledgra_leave_records'],
      success: 'Days recorded',
    })
  }
  return (
    <FormDialog
      title="Days without pay"
      submitLabel="Add days"
      size="sm"
      onSubmit={save}
      onClose={onClose}
    >
      <DaysAwayFields value={typed} onChange={setTyped} />
      <Field label="Why" optional>
        <Input value={notes} onValueChange={setNotes} />
      </Field>
    </FormDialog>
  )
}
