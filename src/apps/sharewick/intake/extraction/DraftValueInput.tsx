import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  coerceExtractedValue,
  type ExtractionFieldSpec,
} from '#lib/extraction/unifiedExtractionSchema.ts'
import { MoneyInput } from '../../parts/MoneyInput.tsx'
import { choiceLabel } from './valueWords.ts'

interface DraftValueInputProps {
  spec: ExtractionFieldSpec
  value: unknown
  /** Of the record's amounts; the company's where the document names none. */
  currency?: string
  /** In place of the choices that the field has everywhere. */
  options?: { value: string; label: string }[]
  onChange: (value: unknown) => void
}

/** The control that fits a field's kind of value. */
export function DraftValueInput({
  spec,
  value,
  currency,
  options = spec.choices?.map((choice) => ({ value: choice, label: choiceLabel(choice) })),
  onChange,
}: DraftValueInputProps) {
  const known = coerceExtractedValue(spec.type, value)
  const text = String(known ?? '')
  if (options) {
    return (
      <Select
        options={options}
        value={options.some((option) => option.value === text) ? text : null}
        onValueChange={onChange}
      />
    )
  }
  if (spec.field === 'currency') return <CurrencyPicker value={text} onChange={onChange} />
  switch (spec.type) {
    case 'number':
      if (spec.unit === 'money') {
        return (
          <MoneyInput perShare currency={currency || undefined} value={text} onChange={onChange} />
        )
      }
      return (
        <NumericInput
          step={spec.unit ? 'any' : undefined}
          suffix={spec.unit && '%'}
          value={text}
          onChange={onChange}
        />
      )
    case 'date':
      return <DatePicker value={text || null} onValueChange={(day) => onChange(day ?? '')} />
    case 'boolean':
      return (
        <span className="flex h-8 items-center">
          <Checkbox label="Yes" checked={known === true} onCheckedChange={onChange} />
        </span>
      )
    case 'array':
      return (
        <Textarea
          value={Array.isArray(known) ? known.join('\n') : ''}
          placeholder="One per line"
          onChange={(event) => onChange(event.target.value.split('\n'))}
        />
      )
    default:
      // As it is typed: trimming now would eat the blank before the next word.
      return <Input value={String(value ?? '')} onValueChange={onChange} />
  }
}
