/*
 * Asks for a number of minutes and gives them to all the invitations passed in, in a single call.
 * The database decides who of them really gets more time and returns how many did. The parent owns
 * the list of ids and whether the dialog is open.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { plural } from '#lib/text.ts'

/** More minutes for people who have not handed in, whose clocks may run already, or have run out. */
export function AddTimeDialog({ ids, onClose }: { ids: readonly string[]; onClose: () => void }) {
  // Kept as text, as the input gives it, so that the field can be empty while somebody types. It
  // becomes a number on submit.
  const [minutes, setMinutes] = useState('10')
  return (
    <FormDialog
      title="More time"
      size="sm"
      description="After an outage, say. Running clocks go on for so much longer. Whoever’s time ran out can go on with the same link, for so long from now; tell them. What was handed in or graded stays as it is."
      submitLabel={`Give to ${plural(ids.length, 'person', 'people')}`}
      onClose={onClose}
      onSubmit={async () => {
        // Awaited, so that the form's submit lasts as long as the write and fails with it.
        await write({
          run: () =>
            callDatabase('examora_add_time', { p_ids: [...ids], p_minutes: Number(minutes) }),
          changes: ['examora_invitations', 'examora_results', 'examora_late_answers'],
          // `count` comes from the write and can be lower than the number on the button: five
          // picked with two handed in can end as "3 people have more time".
          success: (count) => `${plural(count, 'person has', 'people have')} more time`,
        })
      }}
    >
      <Field label="Minutes">
        <Input
          required
          type="number"
          min={1}
          max={1440}
          value={minutes}
          onValueChange={setMinutes}
        />
      </Field>
    </FormDialog>
  )
}
