import { surfaceTones } from '#core/theme/skins.ts'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Field } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { contrastOfHex, generateShades, hexToHslString, hslStringToHex } from '#lib/colorUtils.ts'
import type { SectionProps } from './SkinEditor.tsx'

const accents = [
  '#2f55b7',
  '#0e7490',
  '#15803d',
  '#9a5b16',
  '#ea580c',
  '#dc2626',
  '#db2777',
  '#7c3aed',
  '#262626',
]

export function ColorsSection({ skin: { colors }, onChange }: SectionProps) {
  const change = (changed: Partial<typeof colors>) =>
    onChange({ colors: { ...colors, ...changed } })
  const shades = Object.entries(generateShades(hexToHslString(colors.primary)))
  return (
    <div className="flex flex-col gap-4">
      <Field
        label="Primary color"
        help="Buttons, links and what is chosen. Text on it and in it stays readable, whatever you take."
      >
        <ColorPalette
          label="Primary color"
          value={colors.primary}
          presets={accents}
          onChange={(primary) => change({ primary })}
        />
      </Field>
      <div>
        <p className="mb-1.5 font-medium">Its palette</p>
        <div className="flex overflow-hidden rounded-md border">
          {shades.map(([step, triple]) => {
            const hex = hslStringToHex(triple)
            return (
              <button
                key={step}
                type="button"
                title={`Copy ${hex}`}
                onClick={async () => {
                  await copyText(hex, `${hex} copied`)
                }}
                style={{
                  background: hex,
                  color: contrastOfHex(hex, '#ffffff') > 4.5 ? '#ffffff' : '#000000',
                }}
                className="h-10 min-w-0 flex-1 text-2xs -outline-offset-2"
              >
                {step}
              </button>
            )
          })}
        </div>
      </div>
      <Field label="Surfaces">
        <SegmentedControl
          label="Surfaces"
          value={colors.surfaces}
          onValueChange={(surfaces) => change({ surfaces })}
          options={Object.entries(surfaceTones).map(([value, { label }]) => ({
            value: value as typeof colors.surfaces,
            label,
          }))}
        />
      </Field>
    </div>
  )
}
