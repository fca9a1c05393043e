import { Bookmark, Trash2 } from 'lucide-react'
import { useState } from 'react'
import type { AppLauncherState } from '#core/launcher/AppLauncherProvider.tsx'
import { defaultConfig, hasSettings } from '#core/launcher/launcherConfig.ts'
import { Button } from '#core/ui/Button.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SettingsCard, SettingsSectionHeader } from '../../parts/SettingsCard.tsx'

type SavedPresetsProps = Pick<
  AppLauncherState,
  | 'config'
  | 'updateConfig'
  | 'customPresets'
  | 'saveCustomPreset'
  | 'deleteCustomPreset'
  | 'loadCustomPreset'
>

export function SavedPresets({
  config,
  updateConfig,
  customPresets,
  saveCustomPreset,
  deleteCustomPreset,
  loadCustomPreset,
}: SavedPresetsProps) {
  const [name, setName] = useState('')
  const save = () => {
    if (!name.trim()) return
    saveCustomPreset(name.trim())
    setName('')
  }
  return (
    <SettingsCard>
      <SettingsSectionHeader
        icon={Bookmark}
        title="Saved Presets"
        description="Keep the present settings under a name and come back to them"
      />
      {customPresets.length > 0 && (
        <ul className="flex flex-col gap-1">
          {customPresets.map((preset) => (
            <li key={preset.id} className="flex items-center gap-2">
              <span className="min-w-0 flex-1 truncate">{preset.name}</span>
              <Button variant="outline" size="sm" onClick={() => loadCustomPreset(preset.id)}>
                Use
              </Button>
              <IconButton
                icon={Trash2}
                label={`Delete ${preset.name}`}
                onClick={() => deleteCustomPreset(preset.id)}
              />
            </li>
          ))}
        </ul>
      )}
      <Form onSubmit={save} className="flex-row flex-wrap gap-2">
        <Input
          aria-label="Name of the preset"
          placeholder="Name"
          value={name}
          maxLength={40}
          onValueChange={setName}
          className="w-56"
        />
        <Button type="submit" variant="outline" disabled={!name.trim()}>
          Save preset
        </Button>
        <Button
          variant="ghost"
          className="ml-auto"
          disabled={hasSettings(config, defaultConfig)}
          onClick={() => updateConfig(defaultConfig)}
        >
          Reset settings
        </Button>
      </Form>
    </SettingsCard>
  )
}
