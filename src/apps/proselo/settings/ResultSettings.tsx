import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useProseloSettings } from '#core/writing/useProseloSettings.ts'
import { groupings, highlightStyles } from './choices.ts'

const results = [
  ['showScoreRing', 'Score'],
  ['showReadability', 'Readability'],
  ['compactView', 'Compact list', 'Reasons show for the chosen issue alone.'],
] as const
const effects = [
  ['animations', 'Animations'],
  ['confettiEnabled', 'Confetti', 'When the last issue is mended.'],
  ['soundEnabled', 'Sounds'],
  ['hapticEnabled', 'Vibration', 'On devices that can.'],
] as const

export default function ResultSettings() {
  const { settings, updateSettings, resetToDefaults } = useProseloSettings()
  const switches = (rows: typeof results | typeof effects) =>
    rows.map(([name, label, help]) => (
      <Field key={name} label={label} help={help} layout="row">
        <Switch
          checked={settings[name]}
          onCheckedChange={(isOn) => updateSettings({ [name]: isOn })}
        />
      </Field>
    ))
  return (
    <>
      <SettingList title="Results">
        <Field label="Issues in the text" layout="row">
          <Select
            options={highlightStyles}
            value={settings.highlightStyle}
            onValueChange={(highlightStyle) => updateSettings({ highlightStyle })}
            className="w-52"
          />
        </Field>
        <Field label="List of issues" layout="row">
          <Select
            options={groupings}
            value={settings.issueGrouping}
            onValueChange={(issueGrouping) => updateSettings({ issueGrouping })}
            className="w-52"
          />
        </Field>
        {switches(results)}
      </SettingList>
      <SettingList title="Effects">{switches(effects)}</SettingList>
      <Button
        variant="outline"
        className="mt-6"
        onClick={() => {
          resetToDefaults()
          toast.success('All settings are as they were at first')
        }}
      >
        Reset all settings
      </Button>
    </>
  )
}
