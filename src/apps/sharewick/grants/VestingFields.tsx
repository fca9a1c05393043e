import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { advisorVesting, standardVesting } from '#lib/grants/grantingRoles.ts'
import { optionsOf } from '../parts/optionsOf.ts'
import { TermField } from '../parts/TermField.tsx'
import { vestingSchedules } from './grantWords.ts'
import { type VestingText, vestingText } from './vestingText.ts'

const presets = [
  { value: 'standard', label: '4 years, 1-year cliff', terms: vestingText(standardVesting) },
  { value: 'advisor', label: '2 years, no cliff', terms: vestingText(advisorVesting) },
]

/** How a grant vests by time: a usual way, or terms of its own. */
export function VestingFields({
  value,
  onChange,
}: {
  value: VestingText
  onChange: (change: Partial<VestingText>) => void
}) {
  const preset = presets.find(
    ({ terms }) =>
      terms.vestingPeriodMonths === value.vestingPeriodMonths &&
      terms.cliffMonths === value.cliffMonths &&
      terms.vestingSchedule === value.vestingSchedule,
  )
  return (
    <div className="grid grid-cols-4 max-sm:grid-cols-2 gap-4">
      <TermField term="vesting" label="Vesting">
        <Select
          options={[...presets, { value: 'own', label: 'Own terms', disabled: true }]}
          value={preset?.value ?? 'own'}
          onValueChange={(chosen) => {
            const found = presets.find((each) => each.value === chosen)
            if (found) onChange(found.terms)
          }}
        />
      </TermField>
      <Field label="Period" name="vestingPeriodMonths">
        <NumericInput
          suffix="months"
          placeholder="48"
          value={value.vestingPeriodMonths}
          onChange={(vestingPeriodMonths) => onChange({ vestingPeriodMonths })}
        />
      </Field>
      <TermField term="cliff" label="Cliff" name="cliffMonths">
        <NumericInput
          suffix="months"
          placeholder="12"
          value={value.cliffMonths}
          onChange={(cliffMonths) => onChange({ cliffMonths })}
        />
      </TermField>
      <Field label="Vests" name="vestingSchedule">
        <Select
          options={optionsOf(vestingSchedules)}
          value={value.vestingSchedule}
          onValueChange={(vestingSchedule) => onChange({ vestingSchedule })}
        />
      </Field>
    </div>
  )
}
