/*
 * Draws one labelled form field and picks its control by the kind of variable: checkbox, select,
 * textarea or an input with a fitting type. It keeps no value itself; the value comes from the
 * parent and each change goes back through onChange. Between the two it converts, since inputs
 * work with strings while the form keeps numbers and booleans as such.
 */
import { useId } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { FieldValue, TemplateVariable } from '#lib/templates/variable.ts'

interface VisitorFieldProps {
  field: TemplateVariable
  value: FieldValue | undefined
  /** Of amounts. */
  currency?: string
  /**
   * Receives a boolean from the checkbox, a number from a filled numeric input and a string in the
   * other cases.
   */
  onChange: (value: FieldValue) => void
}

/**
 * Input types by kind of variable. Kinds that are not listed here and have no control of their own
 * become plain text inputs.
 */
const types: Partial<Record<TemplateVariable['variable_type'], string>> = {
  date: 'date',
  email: 'email',
  url: 'url',
  number: 'number',
  percent: 'number',
  currency: 'number',
}

const controlClass =
  'min-h-12 w-full rounded-xl border border-input bg-field px-3.5 text-lg outline-offset-0'

/** One field of a form for visitors, with the control that their own device has for it. */
export function VisitorField({ field, value, currency, onChange }: VisitorFieldProps) {
  // Ties label, control and help text together and differs for each field on the page.
  const id = useId()
  const { label, description, variable_type: kind, validation, enum_options: options } = field
  // Missing values become an empty string, which keeps the inputs controlled. A plain truth test
  // would not do, as it would also blank out 0.
  const text = value === undefined || value === null ? '' : String(value)
  // Covers number, percent and currency. Their input accepts any decimals, so “12.5” is handed on
  // as 12.5. An emptied one is handed on as an empty string, because Number('') would put 0 in its
  // place.
  const isNumber = types[kind] === 'number'
  const common = {
    id,
    required: validation?.required,
    'aria-describedby': description ? `${id}-help` : undefined,
  }
  // The label encloses the box here, so a click on the text ticks it. Anything but true, also a
  // missing value, shows as unticked. A required checkbox has to be ticked before the browser lets
  // the form go.
  if (kind === 'boolean') {
    return (
      <label className="flex items-center gap-3 text-lg">
        <input
          {...common}
          type="checkbox"
          checked={value === true}
          onChange={({ target }) => onChange(target.checked)}
          className="size-5"
        />
        {label}
      </label>
    )
  }
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="font-medium">
        {label}
        {kind === 'currency' && currency && ` (${currency})`}
        {validation?.required && <span className="text-destructive"> *</span>}
      </label>
      {kind === 'enum' ? (
        <select
          {...common}
          value={text}
          onChange={({ target }) => onChange(target.value)}
          className={controlClass}
        >
          <option value="">Choose…</option>
          {options?.map((option) => (
            <option key={option.value} value={option.value}>
              {option.label}
            </option>
          ))}
        </select>
      ) : kind === 'text' || kind === 'address' ? (
        <textarea
          {...common}
          dir="auto"
          rows={3}
          value={text}
          onChange={({ target }) => onChange(target.value)}
          className={cn(controlClass, 'py-2.5')}
        />
      ) : (
        <input
          {...common}
          dir="auto"
          type={types[kind] ?? 'text'}
          step={isNumber ? 'any' : undefined}
          value={text}
          onChange={({ target }) =>
            onChange(isNumber && target.value !== '' ? Number(target.value) : target.value)
          }
          className={controlClass}
        />
      )}
      {description && (
        <p id={`${id}-help`} className="text-muted-foreground">
          {description}
        </p>
      )}
    </div>
  )
}
