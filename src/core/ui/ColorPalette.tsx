import { Plus } from 'lucide-react'
import { LateColorPicker } from './ColorButton.tsx'
import { cn } from './cn.ts'
import { Popover } from './Popover.tsx'

interface ColorPaletteProps {
  label: string
  value: string
  onChange: (color: string) => void
  presets: readonly string[]
}

/** One of a few colours, or any other. */
export function ColorPalette({ label, value, onChange, presets }: ColorPaletteProps) {
  return (
    <fieldset aria-label={label} className="flex flex-wrap items-center gap-2">
      {presets.map((color) => (
        <button
          key={color}
          type="button"
          aria-label={color}
          aria-pressed={color === value}
          onClick={() => onChange(color)}
          style={{ background: color }}
          className={cn(
            'size-6 rounded-full border border-foreground/10 transition-transform',
            color === value && 'scale-115 ring-2 ring-ring ring-offset-2 ring-offset-card',
          )}
        />
      ))}
      <Popover
        trigger={
          <button
            type="button"
            aria-label="Another colour"
            className="grid size-6 place-items-center rounded-full border border-dashed text-muted-foreground hover:bg-accent"
          >
            <Plus aria-hidden className="size-3.5" />
          </button>
        }
      >
        <LateColorPicker value={value} onChange={onChange} />
      </Popover>
      <code className="ml-1 text-muted-foreground text-xs">{value}</code>
    </fieldset>
  )
}
