import { Bookmark, Plus } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { BlockPreset } from '#core/blockLibrary/blockPresets.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { PresetCard } from './PresetCard.tsx'
import { SavePresetDialog } from './SavePresetDialog.tsx'

interface PresetsPanelProps {
  presets: readonly BlockPreset[]
  onApply: (id: string) => void
  onDelete: (id: string) => void
  onSave: (name: string, description: string, icon: string) => void
}

const gridClass = 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,15rem),1fr))] gap-3'

export function PresetsPanel({ presets, onApply, onDelete, onSave }: PresetsPanelProps) {
  const [applied, setApplied] = useState<string>()
  const [isSaving, setSaving] = useState(false)
  useEffect(() => {
    if (!applied) return
    const timer = setTimeout(() => setApplied(undefined), 1000)
    return () => clearTimeout(timer)
  }, [applied])

  const own = presets.filter(({ isBuiltIn }) => !isBuiltIn)
  const cardOf = (preset: BlockPreset) => (
    <PresetCard
      key={preset.id}
      preset={preset}
      isApplying={applied === preset.id}
      onApply={() => {
        onApply(preset.id)
        setApplied(preset.id)
      }}
      onDelete={preset.isBuiltIn ? undefined : () => onDelete(preset.id)}
    />
  )
  return (
    <div className="flex flex-col gap-6">
      <header className="flex items-center gap-4">
        <div className="flex-1">
          <h2 className="font-semibold text-lg">Block Presets</h2>
          <p className="text-muted-foreground">Save and apply block configurations</p>
        </div>
        <Button onClick={() => setSaving(true)}>
          <Plus aria-hidden /> Save Current
        </Button>
      </header>
      <section>
        <h3 className="mb-2 font-medium">Built-in Presets</h3>
        <ul className={gridClass}>{presets.filter(({ isBuiltIn }) => isBuiltIn).map(cardOf)}</ul>
      </section>
      <section>
        <h3 className="mb-2 font-medium">My Presets {own.length > 0 && `(${own.length})`}</h3>
        {own.length > 0 ? (
          <ul className={gridClass}>{own.map(cardOf)}</ul>
        ) : (
          <EmptyHint
            icon={Bookmark}
            title="No custom presets yet"
            hint="Save your current configuration as a preset"
          />
        )}
      </section>
      <SavePresetDialog open={isSaving} onOpenChange={setSaving} onSave={onSave} />
    </div>
  )
}
