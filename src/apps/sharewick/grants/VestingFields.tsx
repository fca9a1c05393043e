import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { advisorVesting, standardVesting, type VestingPreset } from '#lib/grants/grantingRoles.ts'
import { optionsOf } from '../parts/optionsOf.ts'
import { TermField } from '../parts/TermField.tsx'
import { vestingSchedules } from './grantWords.ts'
import { type VestingText, vestingText } from './vestingText.ts'

const presets: { value: string; label: string; vesting: VestingPreset }[] = [
  { value: 'standard', label: '4 years, 1-year cliff', vesting: standardVesting },
  { value: 'advisor', label: '2 years, no cliff', vesting: advisorVesting },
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
    ({ vesting }) =>
      String(vesting.months) === value.vestingPeriodMonths &&
      String(vesting.cliffMonths) === value.cliffMonths &&
      vesting.schedule === value.vestingSchedule,
  )
  return (
    <div className="grid grid-cols-4 gap-4">
      <TermField term="vesting" label="Vesting">
        <Select
          options={[...presets, { value: 'own', label: 'Own terms', disabled: true }]}
          value={preset?.value ?? 'own'}
          onValueChange={(chosen) => {
            const found = presets.find((each) => each.value === chosen)
            if (found) onChange(vestingText(found.vesting))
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
