/*
 * Three linked fields for a period away, controlled entirely by the parent. While the number of
 * days is empty, the count worked out from the dates shows only as a placeholder; it isn't written
 * into the value.
 */
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { daysToTake, type TypedDays } from '#lib/payroll/leave.ts'

interface DaysAwayFieldsProps {
  value: TypedDays
  /**
   * Receives the whole value with one part replaced, so changing a date leaves a typed number of
   * days as it was.
   */
  onChange: (value: TypedDays) => void
}

/** From when to when somebody is away, and how many days that takes. */
export const DaysAwayFields = ({ value, onChange }: DaysAwayFieldsProps) => (
  <>
    <Field label="First day" name="start">
      <DatePicker value={value.start} onValueChange={(start) => onChange({ ...value, start })} />
    </Field>
    <Field label="Last day" name="end" optional>
      <DatePicker
        value={value.end}
        min={value.start ?? undefined}
        onValueChange={(end) => onChange({ ...value, end })}
      />
    </Field>
    <Field label="Days" name="days" help="Calendar days, weekends included. Half days count 0.5.">
      <NumericInput
        step="0.5"
        value={value.days}
        placeholder={daysToTake(value)?.toString()}
        onChange={(days) => onChange({ ...value, days })}
      />
    </Field>
  </>
)
