/*
 * Sets a switch in a settings row. It keeps no state: the switch shows `checked`, so the caller
 * has to pass the new value back.
 */
import { Field } from '#core/ui/Field.tsx'
import { Switch } from '#core/ui/Switch.tsx'

interface JurivaSettingToggleProps {
  label: string
  description: string
  checked: boolean
  disabled?: boolean
  onChange: (checked: boolean) => void
}

export const JurivaSettingToggle = ({
  label,
  description,
  checked,
  disabled,
  onChange,
}: JurivaSettingToggleProps) => (
  <Field layout="row" label={label} help={description}>
    <Switch checked={checked} disabled={disabled} onCheckedChange={onChange} />
  </Field>
)
