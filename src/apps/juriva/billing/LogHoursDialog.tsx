/*
 * Logs new hours on a matter or edits an entry that exists. Fields start from the entry, then from
 * the caller's matter or plain defaults, and are held as text until saving. The save step checks
 * them in order and returns the first problem under its field's name; if none is found, it hands
 * the numbers to saveTime.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { localToday } from '#lib/day.ts'
import { clockOf, hoursAfter, type LegalTimeEntry } from '#lib/legal/hours.ts'
import { numberText, toNumber } from '#lib/number.ts'
import { readHours } from '#lib/projects/hours.ts'
import { MatterInput, useMatterNames } from '../parts/MatterInput.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { type Books, rateIn, saveTime } from '../records/hours.ts'

interface LogHoursDialogProps {
  /**
   * May be null or undefined, since the dialog can open in a practice without books; company is
   * then left out on saving and the rate field shows USD.
   */
  books: Books | null | undefined
  /** On which they were worked, where that is clear. */
  matterId?: string
  /**
   * Its presence turns the dialog into an edit: the matter field is hidden, and the entry's id
   * goes along to saveTime.
   */
  entry?: LegalTimeEntry
  onClose: () => void
}

export function LogHoursDialog({ books, matterId, entry, onClose }: LogHoursDialogProps) {
  const { userId } = useJuriva()
  const names = useMatterNames()
  // The entry's own matter wins over matterId. With neither, it starts unchosen and the matter
  // field is shown.
  const [matter, setMatter] = useState(entry?.matter_id ?? matterId ?? '')
  const [date, setDate] = useState<string | null>(entry?.date ?? localToday())
  const [hours, setHours] = useState(entry ? clockOf(entry) : '')
  // Until someone types here, the rate follows the matter.
  const [typedRate, setRate] = useState(entry && numberText(entry.rate))
  // Uses ?? so that a rate cleared to an empty string still counts as typed and does not jump back
  // to the matter's rate. An edited entry starts with its own rate as the typed one, so it keeps
  // what it was logged at.
  const rate = typedRate ?? numberText(rateIn(books, matter))
  const [isBillable, setBillable] = useState(entry?.billable ?? true)
  const [description, setDescription] = useState(entry?.description ?? '')

  const save = async () => {
    // An edit reads the text together with the old entry, whereas new hours are read from the text
    // alone.
    const worked = entry ? hoursAfter(entry, hours) : readHours(hours)
    if (!matter) return { matter: 'Choose the matter.' }
    if (!date) return { date: 'Choose a day.' }
    // Refuses zero and unreadable input as well as more than 24; exactly 24 passes.
    if (!worked || worked > 24) return { hours: 'Enter up to 24 hours, such as 1:30.' }
    // A rate of 0 is refused for billable time, but time that is not billable may be saved without
    // one.
    if (isBillable && !toNumber(rate)) {
      return { rate: 'Enter what an hour costs, or take “Billable” off.' }
    }
    // Falls back to an empty title where the matter is not among the loaded names, so saving goes
    // ahead by id.
    const title = names.find(([id]) => id === matter)?.[1] ?? ''
    await saveTime(
      { id: matter, title },
      { date, hours: worked, rate: toNumber(rate), is_billable: isBillable, description },
      { id: entry?.id, userId, company: books?.company },
    )
  }
  return (
    <FormDialog
      title={entry ? 'Edit hours' : 'Log hours'}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      {!matterId && !entry && (
        <Field label="Matter" name="matter" className="col-span-2">
          <MatterInput value={matter} none="Choose a matter" onValueChange={setMatter} />
        </Field>
      )}
      <Field label="Day" name="date">
        <DatePicker value={date} onValueChange={setDate} />
      </Field>
      <Field label="Hours" name="hours" help="1.5 or 1:30">
        <Input value={hours} autoComplete="off" inputMode="decimal" onValueChange={setHours} />
      </Field>
      <Field label="Hourly rate" name="rate">
        <NumericInput
          value={rate}
          step="0.01"
          prefix={books?.currency ?? 'USD'}
          onChange={setRate}
        />
      </Field>
      <Checkbox
        className="mt-7"
        label="Billable"
        checked={isBillable}
        onCheckedChange={setBillable}
      />
      <Field label="What was done" name="description" optional className="col-span-2">
        <Textarea
          value={description}
          maxLength={1000}
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
