/*
 * Draws one labelled control for a template variable and reports each edit to the caller.
 * VariableField builds the frame, meaning the label with its marks and the line of help or
 * warning, and passes the rest on to Control, which picks the widget by the variable's type. No
 * value is held in state here: it comes in as a prop and leaves through onChange, so an edit stays
 * only if the caller hands it back.
 */
import { Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { cn } from '#core/ui/cn.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { BareField, Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { currencySymbolFor } from '#lib/currency.ts'
import { readDay } from '#lib/day.ts'
import { readFinite } from '#lib/templates/formatValue.ts'
import type { FieldValue, TemplateVariable } from '#lib/templates/variable.ts'

interface VariableFieldProps {
  variable: TemplateVariable
  value: FieldValue | undefined
  /**
   * Number kinds can send text as well as numbers, and a cleared date sends an empty string, so
   * the receiver can't rely on the variable's type alone.
   */
  onChange: (value: FieldValue) => void
  /**
   * Only draws the star, which is hidden from screen readers; nothing here stops an empty value.
   */
  isRequired?: boolean
  /** Where its value was taken from, if nobody typed it: "your cap table". */
  filledFrom?: string
  /** What looks wrong about the value. */
  warning?: string
  hint?: string
  /** Stands in brackets behind the label. */
  kind?: string
  /**
   * Moves the variable's description from below the field into the placeholder. Only the text
   * inputs take a placeholder, so a compact number, date, switch or choice shows no description.
   */
  compact?: boolean
  currency: string
  /**
   * With it, the sign before an amount is a picker; without it, a fixed symbol.
   */
  onCurrencyChange?: (code: string) => void
  className?: string
}

/** One field of an agreement, with the control that suits its kind. */
export function VariableField({
  variable,
  value,
  isRequired,
  filledFrom,
  warning,
  hint,
  kind,
  compact,
  className,
  ...props
}: VariableFieldProps) {
  // Zero and false are values, not gaps: a field holding 0 fades its star and can show the
  // auto-fill mark.
  const isEmpty = value === undefined || value === null || value === ''
  // The hint comes first, then the description, joined by a space; missing ones are dropped so no
  // stray space is left. A warning takes the place of both.
  const below = [hint, compact ? undefined : variable.description].filter(Boolean)
  return (
    <Field
      className={className}
      label={
        <span className="inline-flex items-center gap-1">
          {variable.label}
          {isRequired && (
            <span aria-hidden className={cn('text-destructive', !isEmpty && 'opacity-40')}>
              *
            </span>
          )}
          {kind && <span className="font-normal text-muted-foreground">({kind})</span>}
          {filledFrom && !isEmpty && (
            <Tooltip content={`Auto-filled from ${filledFrom} — edits are kept`}>
              <Sparkles
                aria-label={`Auto-filled from ${filledFrom} — edits are kept`}
                className="size-3 text-primary"
              />
            </Tooltip>
          )}
        </span>
      }
      help={
        warning ? (
          <span className="text-warning">{warning}</span>
        ) : (
          below.length > 0 && below.join(' ')
        )
      }
    >
      <Control
        {...props}
        variable={variable}
        value={value}
        placeholder={compact ? variable.description : undefined}
        className={warning ? 'border-warning' : undefined}
      />
    </Field>
  )
}

/**
 * VariableField takes out what belongs to the frame and spreads the remaining props into Control,
 * so a new prop meant for the frame has to be taken out there too.
 */
type ControlProps = Pick<
  VariableFieldProps,
  'variable' | 'value' | 'onChange' | 'currency' | 'onCurrencyChange' | 'className'
> & { placeholder?: string }

function Control({
  variable: { key, label, variable_type, isExact, enum_options = [] },
  value,
  onChange,
  currency,
  onCurrencyChange,
  placeholder,
  className,
}: ControlProps): ReactNode {
  // Built from the key alone, so two fields with the same key on one page would share an id.
  const id = `var-${key}`
  // Only undefined and null become empty text; 0 becomes "0" and stays visible.
  const text = value === undefined || value === null ? '' : String(value)
  switch (variable_type) {
    case 'number':
    case 'currency':
    case 'percent': {
      const isMoney = variable_type === 'currency'
      // Worked out for all three number kinds, but only a currency field shows it as its prefix.
      const sign = onCurrencyChange ? (
        // A field of its own, or the amount's label would be the currency's too.
        <BareField className="w-auto">
          <CurrencyPicker
            variant="adornment"
            value={currency}
            onChange={onCurrencyChange}
            className="-ml-2 h-6 px-1.5"
          />
        </BareField>
      ) : (
        currencySymbolFor(currency)
      )
      // What reads as a finite number goes out as a number, anything else as the text typed, so
      // unfinished input isn't lost. The ?? lets a 0 through, where || would send the text
      // instead. An exact amount keeps its sign in front, but the input isn't given the currency.
      return (
        <NumericInput
          id={id}
          value={text}
          onChange={(typed) => onChange(readFinite(typed) ?? typed)}
          step="any"
          currency={isMoney && !isExact ? currency : undefined}
          noFormat={variable_type === 'percent'}
          prefix={isMoney ? sign : undefined}
          suffix={variable_type === 'percent' ? '%' : undefined}
          className={className}
        />
      )
    }
    // Clearing the date sends an empty string, which VariableField counts as empty; a value that
    // can't be read as a day shows as no date.
    case 'date':
      return (
        <DatePicker
          id={id}
          value={readDay(value) ?? null}
          onValueChange={(day) => onChange(day ?? '')}
          className={className}
        />
      )
    // Only true itself switches it on; the text "true" shows as off.
    case 'boolean':
      return <Switch id={id} checked={value === true} onCheckedChange={onChange} />
    // Empty text becomes null, so that no option counts as chosen.
    case 'enum':
      return (
        <Select
          id={id}
          options={enum_options}
          value={text || null}
          onValueChange={onChange}
          className={className}
          aria-label={label}
        />
      )
    case 'text':
    case 'address':
      return (
        <Textarea
          id={id}
          value={text}
          onChange={(event) => onChange(event.target.value)}
          placeholder={placeholder}
          className={cn('min-h-14', className)}
        />
      )
    // Email and every type not named above end up in a single-line input.
    default:
      return (
        <Input
          id={id}
          type={variable_type === 'email' ? 'email' : 'text'}
          value={text}
          onValueChange={onChange}
          placeholder={placeholder}
          className={className}
        />
      )
  }
}
