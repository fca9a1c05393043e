import { useQuery } from '@tanstack/react-query'
import { ExternalLink } from 'lucide-react'
import type { Json, Row } from '#core/data/client.ts'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { currencySymbolFor } from '#lib/currency.ts'
import { readDay } from '#lib/day.ts'
import { readList, readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { useCrm } from '../records/crm.ts'
import { customFields, customValuesOf, saveCustomValue } from './customFields.ts'

interface CustomFieldsProps {
  dealId: string
  /** Of the deal: in that of the sums, a press in the settings would turn its dollars into yen. */
  currency: string
}

/** The workspace's own fields of a deal, each saved by itself. */
export function CustomFields({ dealId, currency }: CustomFieldsProps) {
  const { workspaceId = '' } = useCrm()
  const { rows: fields } = customFields.useList(workspaceId)
  const values = useQuery(customValuesOf(dealId, fields.length > 0)).data
  if (fields.length === 0 || !values) return null
  return (
    <section className="flex flex-col gap-3">
      <h2 className="font-medium">Custom Fields</h2>
      <div className="grid grid-cols-2 gap-3">
        {fields.map((field) => (
          <CustomFieldInput
            key={field.id}
            field={field}
            currency={currency}
            value={values[field.id] ?? null}
            onChange={(value) => void saveCustomValue(workspaceId, dealId, field.id, value)}
          />
        ))}
      </div>
    </section>
  )
}

interface CustomFieldInputProps {
  field: Row<'dealwright_custom_fields'>
  currency: string
  value: Json
  onChange: (value: Json) => void
}

const textTypes: Record<string, { type: string; placeholder: string } | undefined> = {
  url: { type: 'url', placeholder: 'https://...' },
  email: { type: 'email', placeholder: 'email@...' },
  phone: { type: 'tel', placeholder: '+1...' },
}

function CustomFieldInput({ field, currency, value, onChange }: CustomFieldInputProps) {
  const { canEdit } = useCrm()
  const { name, field_type: type } = field
  const options = readList(field.options).map(String)
  const isNumber = type === 'number' || type === 'currency'
  const draft = useDraft(isNumber ? String(value ?? '') : readText(value, ''), (text) =>
    onChange(isNumber ? (text === '' ? null : Number(text)) : text),
  )
  const label = (
    <>
      {name}
      {field.is_required && <span className="text-destructive"> *</span>}
    </>
  )
  const control = () => {
    if (isNumber) {
      return (
        <NumericInput
          step="any"
          currency={type === 'currency' ? currency : undefined}
          allowNegative
          prefix={type === 'currency' ? currencySymbolFor(currency) : undefined}
          value={draft.value}
          onChange={(text) => draft.onChange({ target: { value: text } })}
          onLeave={draft.onBlur}
        />
      )
    }
    if (type === 'date') {
      return <DatePicker value={readDay(value) ?? null} onValueChange={onChange} />
    }
    if (type === 'checkbox') return <Switch checked={value === true} onCheckedChange={onChange} />
    if (type === 'select') {
      return (
        <Select
          value={readText(value, '') || null}
          placeholder={`Select ${name}`}
          onValueChange={onChange}
          options={options.map((each) => ({ value: each, label: each }))}
        />
      )
    }
    if (type === 'multi_select') {
      const chosen = readList(value).map(String)
      return (
        <div className="flex flex-wrap gap-1">
          {options.map((each) => {
            const isOn = chosen.includes(each)
            return (
              <button
                key={each}
                type="button"
                aria-pressed={isOn}
                onClick={() =>
                  onChange(isOn ? chosen.filter((other) => other !== each) : [...chosen, each])
                }
                className={cn('rounded-full border px-2 py-0.5 text-xs', isOn && 'bg-primary-tint')}
              >
                {each}
              </button>
            )
          })}
        </div>
      )
    }
    return <Input placeholder={`Enter ${name}...`} {...textTypes[type]} {...draft} />
  }
  const link = type === 'url' ? safeLink(value || undefined) : undefined
  return (
    <Field
      label={label}
      disabled={!canEdit}
      aside={
        link && (
          <a href={link} target="_blank" rel="noopener noreferrer" aria-label={`Open ${name}`}>
            <ExternalLink aria-hidden className="size-3.5" />
          </a>
        )
      }
    >
      {control()}
    </Field>
  )
}
