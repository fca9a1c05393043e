/*
 * Draws one field of a form and hands what is typed to `onChange`, keeping no value of its own. A
 * flag becomes a checkbox at once; every other kind gets a `Field` with label and help around the
 * control that `Control` picks, and a long list of choices goes on to `LongChoice`. Values travel
 * as strings, or as a boolean for a flag, so an empty control is '' and numbers stay text until
 * `fromForm` converts them.
 */
import { useMemo } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { FormValues, RegisterField } from './register.ts'

interface RegisterInputProps<Row> {
  field: RegisterField<Row>
  values: FormValues
  onChange: (value: string | boolean) => void
}

/** One field of a register's dialog, with the control that fits its kind. */
export function RegisterInput<Row>({ field, values, onChange }: RegisterInputProps<Row>) {
  const { key, label, kind = 'text', required = false, help, isWide } = field
  // Returns before `Field`, since the checkbox takes the label and help itself; for a flag,
  // `field.input` is therefore not looked at.
  if (kind === 'flag') {
    return (
      <Checkbox
        label={label}
        description={help}
        checked={values[key] === true}
        onCheckedChange={onChange}
        className="col-span-2"
      />
    )
  }
  return (
    <Field
      label={label}
      name={key}
      help={help ?? (kind === 'tags' ? 'Parted by commas.' : undefined)}
      optional={!required && kind !== 'choice'}
      className={isWide || kind === 'long' ? 'col-span-2' : undefined}
    >
      <Control field={field} values={values} onChange={onChange} />
    </Field>
  )
}

function Control<Row>({ field, values, onChange }: RegisterInputProps<Row>) {
  const { kind, required, currency = '', allowNegative, isPlain, input, placeholder } = field
  const value = String(values[field.key] ?? '')
  // `currency` is either the key of another field or a code itself: 'currency' with 'EUR' in that
  // field gives 'EUR', while 'USD', where no field has that key, gives 'USD'.
  const code = kind === 'money' ? String(values[currency] || currency) || undefined : undefined
  // A past choice stays only while it is the current value, so an old entry still shows what it
  // holds.
  const choices = field.choices?.filter((one) => !one.isPast || one.value === value) ?? []
  if (input) return input({ value, onChange, values })
  switch (kind) {
    case 'long':
      return (
        <Textarea
          required={required}
          placeholder={placeholder}
          value={value}
          onChange={(event) => onChange(event.target.value)}
        />
      )
    case 'number':
    case 'decimal':
    case 'money':
      return (
        <NumericInput
          required={required}
          allowNegative={allowNegative}
          noFormat={isPlain}
          step={kind === 'number' ? '1' : 'any'}
          currency={code}
          suffix={code}
          value={value}
          onChange={onChange}
        />
      )
    case 'day':
      return (
        <DatePicker
          required={required}
          value={value || null}
          onValueChange={(day) => onChange(day ?? '')}
        />
      )
    // The text carries no time zone: `fromForm` reads a moment in this device's time and turns it
    // into UTC, but stores a wall time without conversion.
    case 'moment':
    case 'wallTime':
      return (
        <Input type="datetime-local" required={required} value={value} onValueChange={onChange} />
      )
    case 'time':
      return <Input type="time" required={required} value={value} onValueChange={onChange} />
    case 'choice':
      // Counts what is left after past choices are dropped: 13, of which one is past, leave 12 and
      // still give a `Select`.
      return choices.length > 12 ? (
        <LongChoice field={field} value={value} onChange={onChange} />
      ) : (
        <Select
          required={required}
          options={choices.map((choice) => ({ value: choice.value, label: choice.label }))}
          value={value || null}
          onValueChange={onChange}
        />
      )
    default:
      return (
        <Input
          type={kind === 'email' ? 'email' : 'text'}
          required={required}
          placeholder={placeholder}
          value={value}
          onValueChange={onChange}
        />
      )
  }
}

/** Of thousands, such as everyone who works here, the first that fit are listed. */
function LongChoice<Row>({
  field: { choices = [], required },
  value,
  onChange,
}: {
  field: RegisterField<Row>
  value: string
  onChange: (value: string) => void
}) {
  // Starts from `field.choices` again, because the filtered array in `Control` is new at each
  // render and would defeat the memo.
  const options = useMemo(() => {
    const all = choices
      .filter((one) => !one.isPast || one.value === value)
      .map(({ value, label, detail }) => ({ value, text: label, detail }))
    return required ? all : [{ value: '', text: 'None', detail: undefined }, ...all]
  }, [choices, required, value])
  return (
    <Combobox
      required={required}
      options={options}
      most={100}
      value={value || null}
      onValueChange={onChange}
    />
  )
}
