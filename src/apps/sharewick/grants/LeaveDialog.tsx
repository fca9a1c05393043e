import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import type { Day } from '#lib/day.ts'
import { isStockAward } from '#lib/grants/grant.ts'
import { postTerminationDeadline } from '#lib/grants/leaving.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { grantRecords } from '../records/grants.ts'
import type { TermedGrant } from './useGrantBook.ts'

interface LeaveDialogProps {
  grant: TermedGrant
  today: Day
  onClose: () => void
}

/** Ends a grant's vesting on someone's last day, and says beforehand what that means. */
export function LeaveDialog({ grant, today, onClose }: LeaveDialogProps) {
  const { format } = useEquity()
  const [lastDay, setLastDay] = useState<Day | null>(grant.termination_date ?? today)
  const leaving = lastDay && { ...grant, termination_date: lastDay }
  const state = leaving && grantVesting(leaving, lastDay)
  const deadline = leaving && postTerminationDeadline(leaving)
  const count = format.formatNumber

  const save = async () => {
    if (!lastDay) return { lastDay: 'Enter the last day.' }
    await grantRecords.update({ id: grant.id, termination_date: lastDay })
  }

  return (
    <FormDialog
      size="sm"
      title={`${grant.recipient_name} leaves`}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Last day at the company" name="lastDay">
        <DatePicker required min={grant.grant_date} value={lastDay} onValueChange={setLastDay} />
      </Field>
      {state && deadline && (
        <p className="text-muted-foreground">
          {count(state.vestedShares)} of {count(grant.shares_granted)} shares are vested by then
          {!isStockAward(grant) && ` and can be exercised until ${format.formatDate(deadline)}`}.
          The other {count(state.unvestedShares)} never vest, and return to the pool once the grant
          lapses.
        </p>
      )}
    </FormDialog>
  )
}
