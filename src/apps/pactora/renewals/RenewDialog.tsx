/*
 * Asks until when a contract goes on and hands the chosen day to markRenewed. That day is the only
 * state: the last day for notice is worked out from it at each render through nextNotice, so the
 * help text follows the date picker.
 */
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { addDays, addMonths, type Day, localToday } from '#lib/day.ts'
import type { Contract } from '../records/contracts.ts'
import { nextNotice } from './nextNotice.ts'
import { markRenewed } from './renewals.ts'

/** Another year, counted so that the last day of a month stays one. */
const nextYear = (end: Day) => addDays(addMonths(addDays(end, 1), 12), -1)

export function RenewDialog({ contract, onClose }: { contract: Contract; onClose: () => void }) {
  const { day } = useNotation()
  const { id, title, expiration_date } = contract
  // Starts a year after the present end, or after today where there is none: 28 February 2027
  // gives 29 February 2028, by way of 1 March.
  const [end, setEnd] = useState<Day | null>(nextYear(expiration_date ?? localToday()))
  const notice = end && nextNotice(contract, end)
  return (
    <FormDialog
      title="Renew"
      description={
        expiration_date ? `“${title}” ends on ${day(expiration_date)}.` : `“${title}” has no end.`
      }
      submitLabel="Renew"
      size="sm"
      canSubmit={end !== null}
      onSubmit={async () => {
        // An empty date can't be submitted anyway; the check narrows the type for markRenewed.
        if (end) await markRenewed(id, end)
      }}
      onClose={onClose}
    >
      <Field
        label="It goes on until"
        name="end"
        help={notice ? `The last day for notice will be ${day(notice)}.` : undefined}
      >
        <DatePicker value={end} onValueChange={setEnd} min={expiration_date ?? undefined} />
      </Field>
    </FormDialog>
  )
}
