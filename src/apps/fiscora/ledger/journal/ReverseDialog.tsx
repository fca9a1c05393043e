import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { localToday } from '#lib/day.ts'
import { friendlyErrorMessage } from '../../kit/friendlyErrorMessage.ts'
import { useConfirm } from '../../kit/useConfirm.ts'
import { type JournalEntry, reverseJournalEntry } from './entries.ts'
import { postAsking } from './postEntry.ts'

/** Asks when and why an entry is taken back. */
export function ReverseDialog({ entry, onClose }: { entry: JournalEntry; onClose: () => void }) {
  const confirm = useConfirm()
  const [date, setDate] = useState<string | null>(localToday())
  const [reason, setReason] = useState('')
  const submit = async () => {
    if (!date) return { date: 'Choose a date.' }
    try {
      const done = await postAsking(entry.company_id, confirm, (overridesLock) =>
        reverseJournalEntry({ entryId: entry.id, reversalDate: date, reason, overridesLock }),
      )
      if (!done) return { date: 'Choose a date in an open period.' }
    } catch (error) {
      throw new Error(friendlyErrorMessage(error))
    }
  }
  return (
    <FormDialog
      title={`Reverse ${entry.entry_number}`}
      description="A new entry with the sides swapped takes this one back. Both stay in the books."
      submitLabel="Reverse"
      size="sm"
      onSubmit={submit}
      onClose={onClose}
    >
      <Field label="Date" name="date">
        <DatePicker value={date} onValueChange={setDate} />
      </Field>
      <Field label="Reason" optional>
        <Input value={reason} onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
