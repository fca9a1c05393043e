import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { Day } from '#lib/day.ts'
import { wholeNumber } from '#lib/grants/grant.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFields } from '../parts/useFields.ts'
import { useVestingEvents } from '../records/vestingEvents.ts'
import type { TermedGrant } from './useGrantBook.ts'

interface EarlyVestsProps {
  grant: TermedGrant
  today: Day
  canChange: boolean
}

/** What the company has let vest on days of its own, beside the schedule. */
export function EarlyVests({ grant, today, canChange }: EarlyVestsProps) {
  const { companyId, format } = useEquity()
  const { events, deleteEvent } = useVestingEvents(companyId, grant.id)
  const [isAdding, setAdding] = useState(false)
  return (
    <>
      {events.length > 0 && (
        <ul aria-label="Vested early" className="flex flex-col gap-1">
          {events.map(({ id, vest_date, shares, notes }) => (
            <li key={id} className="flex min-h-7 items-center gap-2">
              <span className="min-w-0 flex-1 truncate">
                <b className="font-medium">{format.formatNumber(shares)} shares</b> on{' '}
                {format.formatDate(vest_date)}, beside the schedule{notes && `: ${notes}`}
              </span>
              {canChange && (
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label="Take back"
                  onClick={() => deleteEvent(id)}
                />
              )}
            </li>
          ))}
        </ul>
      )}
      {canChange && (
        <Button variant="outline" size="sm" className="self-start" onClick={() => setAdding(true)}>
          Let shares vest early
        </Button>
      )}
      {isAdding && <EarlyVestDialog grant={grant} today={today} onClose={() => setAdding(false)} />}
    </>
  )
}

interface EarlyVestDialogProps {
  grant: TermedGrant
  today: Day
  onClose: () => void
}

function EarlyVestDialog({ grant, today, onClose }: EarlyVestDialogProps) {
  const { companyId, format } = useEquity()
  const { addEvent } = useVestingEvents(companyId, grant.id)
  const [form, set] = useFields({ vestDate: today, shares: '', notes: '' })
  const save = async () => {
    const shares = wholeNumber(form.shares)
    const { unvestedShares } = grantVesting(grant, form.vestDate)
    if (shares === 0 || shares > unvestedShares) {
      return { shares: `Enter up to ${format.formatNumber(unvestedShares)} shares.` }
    }
    await addEvent({
      company_id: companyId,
      grant_id: grant.id,
      vest_date: form.vestDate,
      shares,
      notes: form.notes.trim() || null,
    })
  }
  return (
    <FormDialog
      size="sm"
      title="Let shares vest early"
      description="They come off the end of the schedule."
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Shares" name="shares">
        <NumericInput value={form.shares} onChange={(shares) => set({ shares })} />
      </Field>
      <Field label="Vests on" name="vestDate">
        <DatePicker
          required
          min={grant.grant_date}
          max={grant.termination_date ?? undefined}
          value={form.vestDate}
          onValueChange={(day) => day && set({ vestDate: day })}
        />
      </Field>
      <Field label="Reason" name="notes" optional>
        <Input value={form.notes} onValueChange={(notes) => set({ notes })} />
      </Field>
    </FormDialog>
  )
}
