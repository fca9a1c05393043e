/*
 * Asks for the day and the reason of a won or lost deal and hands both to closeDeal. The deal is
 * looked up by its id in the shared records; day, reason and own words live here until the form is
 * sent. The outcome decides the wording and which list of reasons from the settings is offered.
 */
import { useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Day } from '#lib/day.ts'
import { pastNoonIn } from '#lib/deals/noon.ts'
import { dayIn } from '#lib/zone.ts'
import { useCrm } from '../records/crm.ts'
import { useMoney } from './money.ts'

interface OutcomeDialogProps {
  dealId: string
  outcome: 'won' | 'lost'
  onClose: () => void
}

/**
 * A value of the select, not a reason to be kept: on submit, the typed words take its place.
 */
const other = 'other'

/** Closes a deal, with the reason. */
export function OutcomeDialog({ dealId, outcome, onClose }: OutcomeDialogProps) {
  const { deals, settings, zone, closeDeal } = useCrm()
  const money = useMoney()
  const deal = deals.find(({ id }) => id === dealId)
  const reasons = outcome === 'won' ? settings.winReasons : settings.lossReasons
  // Where the settings name no reasons, the field for own words shows from the start. Otherwise
  // null means that nothing was chosen, and it is passed on as an empty string.
  const [reason, setReason] = useState<string | null>(reasons.length ? null : other)
  const [words, setWords] = useState('')
  const today = dayIn(zone)
  // Mostly, a deal is reopened to correct it.
  const former = deal?.formerClosedAt && dayIn(zone, deal.formerClosedAt)
  // The start value counts at the first render alone; a day that was picked is not replaced when
  // the records change later.
  const [day, setDay] = useState<Day | null>(former || today)
  // This has to stay below the hooks: React needs the same ones at each render, also when the deal
  // leaves the list while the dialog is open.
  if (!deal) return null
  return (
    <FormDialog
      size="sm"
      title={outcome === 'won' ? 'Deal won' : 'Deal lost'}
      submitLabel={outcome === 'won' ? 'Mark as won' : 'Mark as lost'}
      description={`${deal.title} · ${money(deal.value, deal.currency)}`}
      onClose={onClose}
      onSubmit={() => {
        // Days are texts with the year first, so they compare in the order of the calendar:
        // '2027-04-01' is after '2027-03-31'. The key of the answer is the name of the date field.
        if (!day || day > today) return { day: 'Enter the day on which it was decided.' }
        closeDeal(
          dealId,
          outcome,
          reason === other ? words.trim() : (reason ?? ''),
          // What was signed on the last day of a month counts there, whenever it is entered.
          day === today ? undefined : pastNoonIn(zone, day),
        )
        return {}
      }}
    >
      <Field
        label={outcome === 'won' ? 'Won on' : 'Lost on'}
        name="day"
        help={former ? 'The day on which it was closed before.' : undefined}
      >
        <DatePicker value={day} max={today} onValueChange={setDay} />
      </Field>
      {/* One that is chosen already would be taken by everyone in a hurry, and say nothing. */}
      <Field label="Reason" optional>
        <Select
          value={reason}
          placeholder="Choose a reason"
          onValueChange={setReason}
          options={[
            ...reasons.map((each) => ({ value: each, label: each })),
            { value: other, label: 'Something else' },
          ]}
        />
      </Field>
      {reason === other && (
        <Field label="In your words" optional>
          <Input value={words} onChange={({ target }) => setWords(target.value)} />
        </Field>
      )}
    </FormDialog>
  )
}
