import { Plus } from 'lucide-react'
import { cn } from './cn.ts'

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
            'size-6 rounded-full transition-transform',
            color === value && 'scale-115 ring-2 ring-ring ring-offset-2 ring-offset-card',
          )}
        />
      ))}
      <span className="relative grid size-6 place-items-center rounded-full border border-dashed text-muted-foreground focus-within:ring-2 focus-within:ring-ring">
        <Plus aria-hidden className="size-3.5" />
        <input
          type="color"
          aria-label="Another colour"
          value={value}
          onChange={(event) => onChange(event.target.value)}
          className="absolute inset-0 cursor-pointer opacity-0"
        />
      </span>
      <code className="ml-1 text-muted-foreground text-xs">{value}</code>
    </fieldset>
  )
}
