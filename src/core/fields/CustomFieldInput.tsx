import { Checkbox } from '#core/ui/Checkbox.tsx'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { currencySymbolFor } from '#lib/currency.ts'
import { readDay } from '#lib/day.ts'
import { readList, readText } from '#lib/read.ts'
import type { CustomField, FieldValue } from './customField.ts'

interface CustomFieldInputProps {
  field: CustomField
  /** As it is stored, whatever it is. */
  value: unknown
  disabled?: boolean
  /** Of an amount. */
  currency?: string
  onChange: (value: FieldValue) => void
}

/** Stands for no choice at all, which no option can be called. */
const nothing = '\u0000'

/** A record's value in a field of people's own. What is typed is stored after a pause and on leaving. */
export function CustomFieldInput(props: CustomFieldInputProps) {
  const { field, value, disabled, onChange } = props
  const { name, type, options } = field
  const shared = { 'aria-label': name, disabled }
  switch (type) {
    case 'number':
    case 'currency':
      return <TypedNumber {...props} />
    case 'date':
      // A mistyped day leaves the stored one alone.
      return <DatePicker {...shared} value={readDay(value) ?? null} onDone={onChange} />
    case 'checkbox':
      return <Checkbox {...shared} checked={value === true} onCheckedChange={onChange} />
    case 'select': {
      const chosen = readText(value, '') || null
      const choices = options.map((option) => ({ value: option, label: option }))
      return (
        <ChoiceInput
          {...shared}
          placeholder="Select..."
          value={chosen}
          onChange={(next) => onChange(next === nothing ? null : next)}
          choices={chosen ? [{ value: nothing, label: 'Nothing' }, ...choices] : choices}
        />
      )
    }
    case 'multi_select':
      return <SeveralOf {...props} />
    default:
      return <TypedText {...props} />
  }
}

const textLooks = {
  text: { type: 'text', placeholder: 'Enter value...' },
  url: { type: 'url', placeholder: 'https://...' },
  email: { type: 'email', placeholder: 'email@...' },
  phone: { type: 'tel', placeholder: '+1...' },
}

function TypedText({ field, value, disabled, onChange }: CustomFieldInputProps) {
  const draft = useDraft(readText(value, ''), (text) => onChange(text || null))
  const { type, placeholder } = textLooks[field.type as keyof typeof textLooks]
  return (
    <Input
      {...draft}
      type={type}
      placeholder={field.placeholder ?? placeholder}
      aria-label={field.name}
      disabled={disabled}
      maxLength={2000}
    />
  )
}

function TypedNumber({ field, value, disabled, currency, onChange }: CustomFieldInputProps) {
  const draft = useDraft(String(value ?? ''), (text) => onChange(text === '' ? null : Number(text)))
  const isAmount = field.type === 'currency' && currency !== undefined
  return (
    <NumericInput
      aria-label={field.name}
      disabled={disabled}
      step="any"
      allowNegative
      {...(isAmount && { currency, prefix: currencySymbolFor(currency) })}
      value={draft.value}
      onChange={(text) => draft.onChange({ target: { value: text } })}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.blur()}
      onLeave={draft.onBlur}
    />
  )
}

function SeveralOf({ field, value, disabled, onChange }: CustomFieldInputProps) {
  const chosen = readList(value).map(String)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend.
    <div role="group" aria-label={field.name} className="flex flex-wrap gap-1">
      {field.options.map((option) => {
        const isOn = chosen.includes(option)
        return (
          <button
            key={option}
            type="button"
            disabled={disabled}
            aria-pressed={isOn}
            onClick={() =>
              onChange(isOn ? chosen.filter((other) => other !== option) : [...chosen, option])
            }
            className={cn('rounded-full border px-2 py-0.5 text-xs', isOn && 'bg-primary-tint')}
          >
            {option}
          </button>
        )
      })}
    </div>
  )
}
