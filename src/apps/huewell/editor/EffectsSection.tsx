import { Field } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import type { SectionProps } from './SkinEditor.tsx'

export function EffectsSection({ skin: { effects }, onChange }: SectionProps) {
  const change = (changed: Partial<typeof effects>) =>
    onChange({ effects: { ...effects, ...changed } })
  return (
    <div className="flex flex-col gap-4">
      <Switch
        label="Glass"
        description="Menus and dialogs let a little of the page through."
        checked={effects.glass}
        onCheckedChange={(glass) => change({ glass })}
      />
      <Field label="Shadows">
        <SegmentedControl
          label="Shadows"
          value={effects.shadows}
          onValueChange={(shadows) => change({ shadows })}
          options={[
            { value: 'none', label: 'None' },
            { value: 'soft', label: 'Soft' },
            { value: 'strong', label: 'Strong' },
          ]}
        />
      </Field>
      <Switch
        label="Animations"
        description="Without them everything is there at once."
        checked={effects.animations}
        onCheckedChange={(animations) => change({ animations })}
      />
    </div>
  )
}
