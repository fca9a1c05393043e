import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { localToday } from '#lib/day.ts'
import { usualExpiry } from '#lib/grants/newGrants.ts'
import type { GrantTermsInput } from '#lib/notes/grantTerms.ts'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { TermField } from '../parts/TermField.tsx'
import { ConditionsEditor } from './ConditionsEditor.tsx'
import { GrantBasics } from './GrantBasics.tsx'
import type { GrantDraft } from './grantDraft.ts'
import { SubBudgetField } from './SubBudgetField.tsx'
import { VestingFields } from './VestingFields.tsx'

interface GrantFieldsProps {
  draft: GrantDraft
  isNew?: boolean
  onChange: (change: Partial<GrantDraft>) => void
}

/** All that is agreed about a grant: what it takes to issue one first, the rest on demand. */
export function GrantFields({ draft, isNew = false, onChange }: GrantFieldsProps) {
  const { notes } = draft
  const grantDate = draft.grantDate || localToday()
  const isEarnedByCredits = Boolean(notes.ledger && notes.terms?.conditional)
  const changeTerms = (change: Partial<GrantTermsInput>) =>
    onChange({ notes: { ...notes, terms: { ...notes.terms, ...change } } })

  return (
    <>
      <GrantBasics value={draft} isNew={isNew} onChange={onChange}>
        {!isNew && (
          <Field label="Value per share today" name="currentFmv">
            <MoneyInput
              perShare
              value={draft.currentFmv}
              onChange={(currentFmv) => onChange({ currentFmv })}
            />
          </Field>
        )}
        {!isEarnedByCredits && (
          <Field label="Vesting starts" name="vestingStartDate">
            <DatePicker
              value={draft.vestingStartDate || grantDate}
              onValueChange={(day) =>
                onChange({ vestingStartDate: day && day !== grantDate ? day : '' })
              }
            />
          </Field>
        )}
        <Field label="Expires" name="expirationDate" optional>
          <DatePicker
            min={grantDate}
            value={
              draft.expirationDate === undefined
                ? usualExpiry(draft.grantType, grantDate)
                : draft.expirationDate
            }
            onValueChange={(expirationDate) => onChange({ expirationDate })}
          />
        </Field>
        {(draft.status === 'terminated' || draft.terminationDate) && (
          <Field label="Last day at the company" name="terminationDate">
            <DatePicker
              value={draft.terminationDate}
              onValueChange={(terminationDate) => onChange({ terminationDate })}
            />
          </Field>
        )}
      </GrantBasics>
      {isEarnedByCredits ? (
        <p className="text-muted-foreground">
          The shares vest as contributions are confirmed, and never by time.
        </p>
      ) : (
        <VestingFields value={draft} onChange={onChange} />
      )}
      <SubBudgetField
        value={notes.terms?.subBudgetId}
        onChange={(subBudgetId) => changeTerms({ subBudgetId })}
      />
      {!isEarnedByCredits && (
        <Collapsible title="Conditions" defaultOpen={Boolean(notes.terms?.conditions)}>
          <ConditionsEditor
            conditions={notes.terms?.conditions}
            onChange={(conditions) =>
              changeTerms({ conditions, conditional: conditions.length > 0 || undefined })
            }
          />
        </Collapsible>
      )}
      <Collapsible title="Leaving, acceleration and notes" defaultOpen={Boolean(notes.text)}>
        <div className="grid grid-cols-2 gap-4">
          <TermField term="exercise_window" label="To exercise after leaving" name="exerciseWindow">
            <NumericInput
              suffix="days"
              placeholder="90"
              value={draft.exerciseWindowDays}
              onChange={(exerciseWindowDays) => onChange({ exerciseWindowDays })}
            />
          </TermField>
          <Field label="Agreed instead for this person" name="windowOverride" optional>
            <NumericInput
              suffix="days"
              value={draft.pttWindowDaysOverride}
              onChange={(pttWindowDaysOverride) => onChange({ pttWindowDaysOverride })}
            />
          </Field>
          <TermField term="single_trigger" label="Vests on a sale" name="singleTriggerPct">
            <NumericInput
              noFormat
              suffix="%"
              placeholder="0"
              value={draft.singleTriggerPct}
              onChange={(singleTriggerPct) => onChange({ singleTriggerPct })}
            />
          </TermField>
          <TermField
            term="double_trigger"
            label="Vests on a sale and dismissal"
            name="doubleTriggerPct"
          >
            <NumericInput
              noFormat
              suffix="%"
              placeholder="0"
              value={draft.doubleTriggerPct}
              onChange={(doubleTriggerPct) => onChange({ doubleTriggerPct })}
            />
          </TermField>
          <Checkbox
            label="May be exercised before it vests"
            checked={draft.earlyExerciseAllowed}
            onCheckedChange={(earlyExerciseAllowed) => onChange({ earlyExerciseAllowed })}
          />
          <Field
            label="Notes"
            name="notes"
            optional
            help="The recipient reads them, too."
            className="col-span-2"
          >
            <Textarea
              value={notes.text}
              onChange={(event) => onChange({ notes: { ...notes, text: event.target.value } })}
            />
          </Field>
        </div>
      </Collapsible>
    </>
  )
}
