import { RADIUS_PRESETS } from '#core/theme/skins.ts'
import { cn } from '#core/ui/cn.ts'
import { Slider } from '#core/ui/Slider.tsx'
import { markedPreset, presetNear } from './radiusPresets.ts'
import type { SectionProps } from './SkinEditor.tsx'

const sampleClass = 'border-2 border-primary bg-primary-tint'

export function ShapesSection({ skin: { radius }, onChange }: SectionProps) {
  const marked = markedPreset(radius.preset)
  const corner = Math.min(radius.base, 24)
  return (
    <div className="flex flex-col gap-4">
      <div>
        <h3 className="font-medium">Border Radius</h3>
        <p className="text-muted-foreground text-xs">
          Control the roundness of buttons, cards, and inputs
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        {RADIUS_PRESETS.map(({ id, label, value }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === marked}
            onClick={() => onChange({ radius: { base: value, preset: id } })}
            className={cn(
              'flex w-20 flex-col items-center gap-1 rounded-lg border p-2 hover:bg-accent',
              id === marked && 'border-primary bg-primary-tint',
            )}
          >
            <span
              className={cn('size-10', sampleClass)}
              style={{ borderRadius: value === 9999 ? '50%' : Math.min(value, 12) }}
            />
            {label}
            <span className="text-muted-foreground text-xs">
              {value === 9999 ? '∞' : `${value}px`}
            </span>
          </button>
        ))}
      </div>
      <div>
        <div className="flex justify-between">
          <span className="font-medium">Fine-tune</span>
          <span className="tabular-nums">{radius.base}px</span>
        </div>
        <Slider
          aria-label="Border radius"
          max={24}
          showsValue={false}
          value={corner}
          onValueChange={(base) => onChange({ radius: { base, preset: presetNear(base) } })}
        />
        <div className="flex justify-between text-muted-foreground text-xs">
          <span>Sharp</span>
          <span>Rounded</span>
        </div>
      </div>
      <div>
        <p className="mb-2 font-medium">Preview</p>
        <div className="flex flex-wrap items-center gap-3">
          <span
            style={{ borderRadius: corner }}
            className="grid h-8 place-items-center bg-primary-fill px-3 font-medium text-white"
          >
            Button
          </span>
          <span
            style={{ borderRadius: corner }}
            className="flex h-8 w-40 items-center border border-input bg-field px-2.5 text-muted-foreground"
          >
            Input field
          </span>
          <span
            style={{ borderRadius: Math.min(radius.base, 16) }}
            className="grid h-16 w-32 place-items-center border bg-card"
          >
            Card
          </span>
        </div>
      </div>
    </div>
  )
}
