import {
  AlignLeft,
  ArrowRight,
  AtSign,
  BadgeCheck,
  Building2,
  CalendarDays,
  ChevronDown,
  SquareCheck,
  TextCursorInput,
  User,
} from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'
import type { CeremonyField } from '#lib/signing/ceremony.ts'
import { dayInWords } from '#lib/signing/fieldText.ts'
import { fieldTypeLabel } from '#lib/signing/fieldTypes.ts'
import { fitsPlace } from '#lib/signing/places.ts'
import { FieldProgressRing } from './FieldProgressRing.tsx'
import { useSigningLocale } from './signingLocale.ts'
import type { FieldValue } from './useSigningCeremony.ts'

const icons: Record<string, Icon> = {
  text: TextCursorInput,
  textarea: AlignLeft,
  name: User,
  email: AtSign,
  company: Building2,
  title: BadgeCheck,
  date_signed: CalendarDays,
  checkbox: SquareCheck,
  dropdown: ChevronDown,
}

const control =
  'w-full rounded-xl border border-input bg-field px-4 text-lg outline-offset-0 aria-invalid:border-destructive'

/** For the keyboards of phones, and so that they can fill in what they know. */
const hints: Record<string, { autoComplete: string; type?: string }> = {
  name: { autoComplete: 'name' },
  email: { autoComplete: 'email', type: 'email' },
  company: { autoComplete: 'organization' },
  title: { autoComplete: 'organization-title' },
}

interface FillStepProps {
  /** Those that are filled with a value, in the order of the document. */
  fields: readonly CeremonyField[]
  filledFields: Readonly<Record<string, FieldValue>>
  onFill: (id: string, value: FieldValue) => void
  /** Someone looks at a field: the document may show its place. */
  onLookAt: (field: CeremonyField) => void
  onContinue: () => void
}

/** Everything that the signer fills in, one below the other. */
export function FillStep({ fields, filledFields, onFill, onLookAt, onContinue }: FillStepProps) {
  const { dir, t } = useSigningLocale()
  const [isChecked, setChecked] = useState(false)
  const isMissing = (field: CeremonyField) =>
    field.required && !String(filledFields[field.id] || '').trim()
  const filled = fields.filter(({ id }) => filledFields[id]).length

  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    setChecked(true)
    const first = fields.find(isMissing)
    if (!first) return onContinue()
    document.getElementById(`fill-${first.id}`)?.focus()
  }

  return (
    <form noValidate onSubmit={submit} className="flex flex-col gap-5">
      <div className="flex items-center justify-between gap-4">
        <h2 className="font-semibold text-xl">Fill in your part</h2>
        <FieldProgressRing filled={filled} total={fields.length} />
      </div>
      {fields.map((field) => {
        const id = `fill-${field.id}`
        const wrong = isChecked && isMissing(field)
        const Icon = icons[field.field_type] ?? TextCursorInput
        const isTick = field.field_type === 'checkbox'
        return (
          <div key={field.id} className="flex flex-col gap-1.5">
            {!isTick && (
              <label htmlFor={id} className="flex items-center gap-2 font-medium text-base">
                <Icon aria-hidden className="size-4 text-muted-foreground" />
                {field.label || fieldTypeLabel(field.field_type)}
                {!field.required && (
                  <span className="font-normal text-muted-foreground text-sm">optional</span>
                )}
              </label>
            )}
            <FieldControl
              field={field}
              value={filledFields[field.id]}
              onChange={(value) => onFill(field.id, value)}
              onFocus={() => onLookAt(field)}
              id={id}
              aria-invalid={wrong || undefined}
              aria-describedby={wrong ? `${id}-mistake` : undefined}
            />
            {!isTick && !fitsPlace(field, String(filledFields[field.id] ?? '')) && (
              <p role="status" className="text-base text-warning">
                This is long for its place on the page: it will be printed very small.
              </p>
            )}
            {wrong && (
              <p id={`${id}-mistake`} className="text-base text-destructive">
                {isTick ? 'Tick this to go on.' : 'Fill this in to go on.'}
              </p>
            )}
          </div>
        )
      })}
      <OutsideButton type="submit">
        {t.signPhase.reviewAndConfirm}
        <ArrowRight aria-hidden className={dir === 'rtl' ? 'size-5 rotate-180' : 'size-5'} />
      </OutsideButton>
    </form>
  )
}

interface FieldControlProps {
  field: CeremonyField
  value: FieldValue | undefined
  onChange: (value: FieldValue) => void
  onFocus: () => void
  id: string
  'aria-invalid'?: boolean
  'aria-describedby'?: string
}

function FieldControl({ field, value, onChange, ...props }: FieldControlProps) {
  const text = typeof value === 'string' ? value : ''
  const shared = { ...props, placeholder: field.placeholder ?? undefined, maxLength: 5000 }
  switch (field.field_type) {
    case 'date_signed':
      return (
        <output
          {...props}
          tabIndex={-1}
          className={cn(control, 'flex h-12 items-center border-dashed')}
        >
          {dayInWords(text)}
        </output>
      )
    case 'checkbox':
      return (
        <label className="flex min-h-12 cursor-pointer items-center gap-3 rounded-xl border border-input bg-field px-4 py-3 text-lg">
          <input
            {...props}
            type="checkbox"
            checked={value === true}
            onChange={(event) => onChange(event.target.checked)}
            className="tick-box size-5 shrink-0"
          />
          {field.label || fieldTypeLabel(field.field_type)}
        </label>
      )
    case 'dropdown':
      if (field.options.length === 0) break
      return (
        <select
          {...props}
          value={text}
          onChange={(event) => onChange(event.target.value)}
          className={cn(control, 'h-12')}
        >
          <option value="">{field.placeholder || 'Choose…'}</option>
          {field.options.map((option) => (
            <option key={option}>{option}</option>
          ))}
        </select>
      )
    case 'textarea':
      return (
        <textarea
          {...shared}
          rows={4}
          value={text}
          onChange={(event) => onChange(event.target.value)}
          className={cn(control, 'py-3')}
        />
      )
  }
  return (
    <input
      {...shared}
      {...hints[field.field_type]}
      value={text}
      onChange={(event) => onChange(event.target.value)}
      className={cn(control, 'h-12')}
    />
  )
}
