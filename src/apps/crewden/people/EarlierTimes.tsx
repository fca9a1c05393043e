/*
 * Lists the earlier stays of a person, and lets those who may change them correct the days. The
 * pencil in a row puts that row's time into state, which mounts the dialog, and closing the dialog
 * clears it again. Saving goes through `correctTime` with the id of the stay.
 */
import { Pencil } from 'lucide-react'
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import type { Day } from '#lib/day.ts'
import { correctTime, type EarlierTime, type WholePerson } from '../records/people.ts'

interface EarlierTimesProps {
  person: WholePerson
  /**
   * Without it, the list can only be read.
   */
  mayChange?: boolean
}

/** The times that somebody worked here before they left and came back. Pay and options of those days go by them. */
export function EarlierTimes({ person, mayChange }: EarlierTimesProps) {
  const { day: writeDay } = useNotation()
  const [asked, setAsked] = useState<EarlierTime>()
  // Stays below the hooks, which must run in the same order on every render.
  if (person.earlier.length === 0) return null
  return (
    <Section title="Worked here before">
      <ul className="flex flex-col divide-y rounded-lg border bg-card">
        {person.earlier.map((time) => (
          <li key={time.id} className="flex min-h-9 items-center gap-3 px-3">
            <span className="flex-1">
              {time.first_day ? `${writeDay(time.first_day)} – ` : 'Until '}
              {writeDay(time.last_day)}
            </span>
            {mayChange && (
              <IconButton
                icon={Pencil}
                label="Put the days right"
                size="icon-sm"
                onClick={() => setAsked(time)}
              />
            )}
          </li>
        ))}
      </ul>
      {asked && <TimeDialog time={asked} onClose={() => setAsked(undefined)} />}
    </Section>
  )
}

/**
 * Copies both days into state once, when it is mounted, so cancelling leaves the list as it was.
 */
function TimeDialog({ time, onClose }: { time: EarlierTime; onClose: () => void }) {
  const [first, setFirst] = useState(time.first_day)
  // May be null while the picker is empty, though a stay has a last day. The picker is marked as
  // required, and saving relies on that.
  const [last, setLast] = useState<Day | null>(time.last_day)
  return (
    <FormDialog
      title="An earlier time here"
      description="Pay runs and options of those days follow."
      submitLabel="Save"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The first day may be null, and the list then writes “Until” and the last day.
        await correctTime(time.id, first, last!)
      }}
    >
      <Field label="First day" optional>
        <DatePicker value={first} onValueChange={setFirst} />
      </Field>
      <Field label="Last day">
        <DatePicker required value={last} min={first ?? undefined} onValueChange={setLast} />
      </Field>
    </FormDialog>
  )
}
