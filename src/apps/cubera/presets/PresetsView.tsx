import { useBlockConfig } from '#core/blockLibrary/useBlockConfig.ts'
import { PresetsPanel } from './PresetsPanel.tsx'

export default function PresetsView() {
  const { presets, applyPreset, deletePreset, savePreset } = useBlockConfig()
  return (
    <PresetsPanel
      presets={presets}
      onApply={applyPreset}
      onDelete={deletePreset}
      onSave={savePreset}
    />
  )
}
