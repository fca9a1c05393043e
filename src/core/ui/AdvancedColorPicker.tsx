import { Check, Plus } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { Button } from './Button.tsx'
import { cn } from './cn.ts'
import { HslSliders } from './HslSliders.tsx'
import { Input } from './Input.tsx'
import {
  addPreset,
  colorPresets,
  hasPreset,
  hexToHsl,
  isValidHex,
  normalizeHex,
  PRESET_PALETTES,
  recentColors,
  rememberColor,
  removePreset,
} from './pickerColors.ts'
import { SegmentedControl } from './SegmentedControl.tsx'
import { Switch } from './Switch.tsx'

interface ColorSwatchProps {
  color: string
  /** What it is called, where it has a name. */
  name?: string
  isSelected?: boolean
  onClick: () => void
  /** For a colour that can be taken away. */
  onRemove?: () => void
}

export function ColorSwatch({ color, name, isSelected, onClick, onRemove }: ColorSwatchProps) {
  return (
    <button
      type="button"
      aria-label={name ? `${name}, ${color}` : color}
      aria-pressed={Boolean(isSelected)}
      title={onRemove ? `${color} (right-click to remove)` : color}
      onClick={onClick}
      onContextMenu={(event) => {
        if (!onRemove) return
        event.preventDefault()
        onRemove()
      }}
      onKeyDown={(event) => {
        if (onRemove && event.key === 'Delete') onRemove()
      }}
      style={{ background: color }}
      className={cn(
        'grid size-6 place-items-center rounded-md border border-foreground/10 transition-transform hover:scale-110',
        isSelected && 'ring-2 ring-ring ring-offset-1 ring-offset-popover',
      )}
    >
      {isSelected && (
        <Check
          aria-hidden
          className={cn('size-3.5', hexToHsl(color).l > 60 ? 'text-black' : 'text-white')}
        />
      )}
    </button>
  )
}

interface AdvancedColorPickerProps {
  value: string | null | undefined
  onChange: (color: string) => void
  className?: string
}

type PaletteId = (typeof PRESET_PALETTES)[number]['id']

/** The suite's chooser of colours: palettes, what was used before, what was kept, and any other. */
export function AdvancedColorPicker({ value, onChange, className }: AdvancedColorPickerProps) {
  const recent = useDeviceRecord(recentColors)
  const presets = useDeviceRecord(colorPresets)
  const [palette, setPalette] = useState<PaletteId>('vibrant')
  const [typed, setTyped] = useState<string>()
  const [isFine, setFine] = useState(false)
  const current = value && isValidHex(value) ? normalizeHex(value) : undefined
  const choose = (color: string) => {
    const next = normalizeHex(color)
    setTyped(undefined)
    rememberColor(next)
    onChange(next)
  }
  const swatch = (color: string, more: { name?: string; onRemove?: () => void } = {}) => (
    <ColorSwatch
      key={color}
      color={color}
      isSelected={current === normalizeHex(color)}
      onClick={() => choose(color)}
      {...more}
    />
  )
  const take = () => {
    if (typed !== undefined && isValidHex(typed.trim())) choose(typed.trim())
  }
  const text = typed ?? current ?? ''
  const isWrong = typed !== undefined && typed !== '' && !isValidHex(typed.trim())
  return (
    <div className={cn('flex w-68 flex-col gap-3', className)}>
      <SegmentedControl
        label="Palette"
        options={PRESET_PALETTES.map(({ id, name }) => ({ value: id, label: name }))}
        value={palette}
        onValueChange={setPalette}
        className="w-full [&>*]:flex-1 [&>*]:justify-center"
      />
      <Swatches label={`${palette} colours`}>
        {PRESET_PALETTES.find(({ id }) => id === palette)?.colors.map((color) => swatch(color))}
      </Swatches>
      {recent.length > 0 && (
        <Swatches title="Recent" label="Recent colours">
          {recent.map((color) => swatch(color))}
        </Swatches>
      )}
      {presets.length > 0 && (
        <Swatches title="Saved" label="Saved colours">
          {presets.map(({ id, name, hex }) =>
            swatch(hex, { name, onRemove: () => removePreset(id) }),
          )}
        </Swatches>
      )}
      <Switch label="Fine-tune" checked={isFine} onCheckedChange={setFine} />
      {isFine && (
        <HslSliders
          color={current ?? '#3B82F6'}
          onChange={onChange}
          onDone={choose}
          className="-mt-1"
        />
      )}
      <div className="flex items-center gap-1.5">
        <span
          style={{ background: isValidHex(text.trim()) ? normalizeHex(text.trim()) : undefined }}
          className="size-8 shrink-0 rounded-md border"
        />
        <Input
          aria-label="Colour as six digits"
          aria-invalid={isWrong || undefined}
          placeholder="#3B82F6"
          spellCheck={false}
          value={text}
          onValueChange={setTyped}
          onBlur={take}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return
            // It may stand within a form, which Enter would send.
            event.preventDefault()
            take()
          }}
          className="min-w-0 flex-1 font-mono"
        />
        <Button
          variant="outline"
          disabled={!isValidHex(text.trim()) || hasPreset(normalizeHex(text.trim()))}
          onClick={() => void addPreset('', normalizeHex(text.trim()))}
        >
          <Plus aria-hidden /> Save
        </Button>
      </div>
      {isWrong && (
        <p role="alert" className="text-destructive text-xs">
          Three or six of the signs 0–9 and A–F.
        </p>
      )}
    </div>
  )
}

interface SwatchesProps {
  title?: string
  label: string
  children: ReactNode
}

const Swatches = ({ title, label, children }: SwatchesProps) => (
  <fieldset aria-label={label}>
    {title && <p className="mb-1.5 text-muted-foreground text-xs">{title}</p>}
    <div className="grid grid-cols-9 gap-1.5">{children}</div>
  </fieldset>
)
