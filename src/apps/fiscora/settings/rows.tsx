import type { ReactNode } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { numberText, toNumber } from '#lib/number.ts'

interface RowProps<Value> {
  label: string
  help?: ReactNode
  disabled?: boolean
  value: Value
  onChange: (value: Value) => void
}

interface GroupRowProps {
  label: string
  help?: ReactNode
  className?: string
  children: ReactNode
}

/** Several controls under one name, each with words of its own. A `Field` would give all of them its name. */
export const GroupRow = ({ label, help, className, children }: GroupRowProps) => (
  <fieldset className={cn('min-w-0', className)}>
    <legend className="contents font-medium">{label}</legend>
    <div className="my-1.5">{children}</div>
    {help && <p className="text-muted-foreground text-xs">{help}</p>}
  </fieldset>
)

const width = 'w-60'

export const SwitchRow = ({ value, onChange, ...row }: RowProps<boolean>) => (
  <Field layout="row" {...row}>
    <Switch checked={value} onCheckedChange={(on) => onChange(on)} />
  </Field>
)

interface ChoiceRowProps<Value extends string> extends RowProps<Value> {
  /** Their words by what is stored. */
  options: Readonly<Record<Value, string>>
  /** For long words: the control stands below its label. */
  isWide?: boolean
}

/** One of a few; longer lists can be searched. */
export function ChoiceRow<Value extends string>({
  value,
  onChange,
  options,
  isWide,
  ...row
}: ChoiceRowProps<Value>) {
  const className = isWide ? undefined : width
  const entries = Object.entries(options) as [Value, string][]
  return (
    <Field layout={isWide ? 'column' : 'row'} {...row}>
      {entries.length > 12 ? (
        <Combobox
          className={className}
          value={value}
          onValueChange={(chosen) => onChange(chosen as Value)}
          options={entries.map(([key, text]) => ({ value: key, text }))}
        />
      ) : (
        <Select
          className={className}
          value={value}
          onValueChange={onChange}
          options={entries.map(([key, label]) => ({ value: key, label }))}
        />
      )}
    </Field>
  )
}

interface TextRowProps extends RowProps<string> {
  placeholder?: string
  type?: 'text' | 'time' | 'email' | 'url'
}

export const TextRow = ({ value, onChange, placeholder, type, ...row }: TextRowProps) => (
  <Field layout="row" {...row}>
    <Input
      className={width}
      value={value}
      type={type}
      placeholder={placeholder}
      onValueChange={onChange}
    />
  </Field>
)

interface NumberRowProps extends RowProps<number> {
  /** "1" for whole numbers. */
  step?: string
  prefix?: string
  suffix?: string
}

export const NumberRow = ({ value, onChange, step, prefix, suffix, ...row }: NumberRowProps) => (
  <Field layout="row" {...row}>
    <NumericInput
      className={width}
      value={numberText(value)}
      step={step}
      prefix={prefix}
      suffix={suffix}
      allowNegative
      onChange={(text) => onChange(toNumber(text))}
    />
  </Field>
)
