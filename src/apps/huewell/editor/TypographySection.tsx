import { type SkinFont, skinFonts } from '#core/theme/skins.ts'
import { Field } from '#core/ui/Field.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import type { SectionProps } from './SkinEditor.tsx'

export function TypographySection({ skin: { typography }, onChange }: SectionProps) {
  const change = (changed: Partial<typeof typography>) =>
    onChange({ typography: { ...typography, ...changed } })
  return (
    <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
      <Field label="Font">
        <Select
          value={typography.font}
          onValueChange={(font) => change({ font })}
          options={Object.entries(skinFonts).map(([value, { label, family }]) => ({
            value: value as SkinFont,
            label: <span style={{ fontFamily: family }}>{label}</span>,
          }))}
        />
      </Field>
      <Field
        label="Size"
        help="Everything grows with it."
        aside={<span className="text-muted-foreground tabular-nums">{typography.size} px</span>}
      >
        <Slider
          aria-label="Text size"
          min={12}
          max={16}
          step={0.5}
          value={typography.size}
          onValueChange={(size) => change({ size })}
          showsValue={false}
        />
      </Field>
    </div>
  )
}
