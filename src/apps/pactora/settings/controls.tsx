/*
 * Supplies the rows and controls that the settings pages are built from. The switch, select and
 * text field take a setting key, read the value through the shared settings hook and write back
 * under the same key, so a page passes no value or handler. Each is disabled for those who may not
 * change settings, and each sits in the same labelled row.
 */
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { type Options, Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { useContractSettings } from './useContractSettings.ts'

interface SettingRowProps {
  label: string
  description: string
  children: ReactNode
}

export const SettingRow = ({ label, description, children }: SettingRowProps) => (
  <Field layout="row" label={label} help={description}>
    {children}
  </Field>
)

interface SettingProps {
  settingKey: string
  label: string
  description: string
}

export function SettingSwitch({ settingKey, label, description }: SettingProps) {
  // Compared with true exactly, so a missing value or the text "true" shows as off.
  const { getSetting, setSetting, canChange } = useContractSettings()
  return (
    <SettingRow label={label} description={description}>
      <Switch
        checked={getSetting(settingKey) === true}
        disabled={!canChange}
        onCheckedChange={(value) => setSetting({ key: settingKey, value })}
      />
    </SettingRow>
  )
}

export function SettingSelect({
  settingKey,
  label,
  description,
  options,
}: SettingProps & { options: Options }) {
  // The select works with text: a stored number 30 matches the option "30", and a missing value
  // becomes the empty one. A choice is stored as text again.
  const { getSetting, setSetting, canChange } = useContractSettings()
  return (
    <SettingRow label={label} description={description}>
      <Select
        className="w-44"
        options={options}
        disabled={!canChange}
        value={String(getSetting(settingKey) ?? '')}
        onValueChange={(value) => setSetting({ key: settingKey, value })}
      />
    </SettingRow>
  )
}

/** Stored once its writer leaves the field. */
export function SettingTextField({
  settingKey,
  label,
  description,
  className = 'w-60',
}: SettingProps & { className?: string }) {
  const { getSetting, setSetting, canChange } = useContractSettings()
  // Spaces at the ends go before storing, so " PAC " is kept as "PAC". A field that was emptied
  // stores empty text and does not remove the setting.
  const draft = useDraft(String(getSetting(settingKey) ?? ''), (value) =>
    setSetting({ key: settingKey, value: value.trim() }),
  )
  return (
    <SettingRow label={label} description={description}>
      <Input className={className} maxLength={200} disabled={!canChange} {...draft} />
    </SettingRow>
  )
}

/** A promise that nothing keeps yet is said as such. */
export const NotInForce = ({ label, description }: Omit<SettingProps, 'settingKey'>) => (
  <SettingRow label={label} description={description}>
    <Badge>Not in force</Badge>
  </SettingRow>
)
