/*
 * Turns a list of setting descriptions into form fields and reports each change as a whole new
 * object of values. SettingFields handles flags itself and wraps everything else in a labelled
 * field, where SettingInput picks the control. Nothing is kept here: the values come from the
 * caller and go back to it.
 */
import type { Json } from '#core/data/client.ts'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { ChoiceInput } from '#core/ui/ChoiceInput.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { RuleSettings } from '#lib/rules/ruleSteps.ts'
import type { RuleSetting } from './ruleKinds.ts'

interface SettingFieldsProps {
  settings: readonly RuleSetting[]
  values: RuleSettings
  onChange: (values: RuleSettings) => void
  /** What is left open may be anything. */
  isAnyOffered?: boolean
}

/** What an event or an action asks for, each in a field of its own. */
export const SettingFields = ({ settings, values, onChange, isAnyOffered }: SettingFieldsProps) =>
  settings.map((setting) => {
    const { key, label, kind = 'text', help, value: flagged = true } = setting
    // Undefined takes the key out instead of storing it, and that is how an unticked flag or "Any"
    // is saved. An empty string is a value and stays.
    const set = (value: unknown) => {
      const { [key]: _, ...others } = values
      onChange(value === undefined ? others : { ...others, [key]: value })
    }
    // A flag is ticked only if the stored value is identical to the one it would store, so that
    // value should be a plain one such as true or a string, not a list.
    if (kind === 'flag') {
      return (
        <div key={key} className="flex h-8 items-center self-end">
          <Checkbox
            label={label}
            checked={values[key] === flagged}
            onCheckedChange={(isOn) => set(isOn ? flagged : undefined)}
          />
        </div>
      )
    }
    // The initial value stands in only for a missing or null one. A field that somebody has
    // emptied holds '' and stays empty.
    const control = { value: values[key] ?? setting.initial, onChange: set }
    return (
      <Field
        key={key}
        label={label}
        help={help}
        aside={setting.aside?.(control)}
        className={kind === 'long' ? 'col-span-2' : ''}
      >
        <SettingInput {...control} setting={setting} isAnyOffered={isAnyOffered} />
      </Field>
    )
  })

interface SettingInputProps {
  setting: RuleSetting
  value: unknown
  onChange: (value: unknown) => void
  isAnyOffered?: boolean
}

/**
 * Without quotes this is no valid JSON, so it can't clash with a choice: even the choice "any"
 * turns into text with quotes around it.
 */
const any = 'any'

function SettingInput({ setting, value, onChange, isAnyOffered }: SettingInputProps) {
  const { kind, choices = [], most, placeholder, input: OwnInput } = setting
  if (OwnInput) return <OwnInput value={value} onChange={onChange} />
  // An emptied field passes on '' and not 0, which Number('') would give. Above the largest number
  // the value is cut: with `most` at 100, 250 becomes 100.
  if (kind === 'number') {
    return (
      <NumericInput
        value={String(value ?? '')}
        placeholder={placeholder}
        onChange={(text) => onChange(text && Math.min(Number(text), most ?? Number.MAX_VALUE))}
      />
    )
  }
  if (kind === 'choice') {
    // A choice may store a list, or anything else that a menu can't tell apart by itself.
    const options = choices.map((one) => ({ value: JSON.stringify(one.value), label: one.label }))
    // "Any" has to be sorted out first, since JSON.parse would throw on it. The text
    // '["signed","active"]' becomes a list again.
    const choose = (next: string) => onChange(next === any ? undefined : (JSON.parse(next) as Json))
    // The stored value is found by its JSON text, so a list matches only with the same items in
    // the same order.
    const stored = value === undefined || value === '' ? null : JSON.stringify(value)
    return (
      <ChoiceInput
        value={stored ?? (isAnyOffered ? any : null)}
        onChange={choose}
        placeholder={placeholder}
        choices={isAnyOffered ? [{ value: any, label: 'Any' }, ...options] : options}
      />
    )
  }
  const text = value === undefined || value === null ? '' : String(value)
  if (kind === 'long') {
    return (
      <Textarea
        dir="auto"
        value={text}
        maxLength={5000}
        placeholder={placeholder}
        onChange={({ target }) => onChange(target.value)}
      />
    )
  }
  return <Input value={text} maxLength={500} placeholder={placeholder} onValueChange={onChange} />
}
