import { cn } from '#core/ui/cn.ts'

interface ColorChoiceProps {
  colors: readonly string[]
  /** What each is called; its code without. */
  names?: Readonly<Record<string, string>>
  value: string
  onChange: (color: string) => void
}

export function ColorChoice({ colors, names = {}, value, onChange }: ColorChoiceProps) {
  return (
    <div className="flex flex-wrap gap-1.5">
      {colors.map((color) => (
        <button
          key={color}
          type="button"
          title={names[color] ?? color}
          aria-label={names[color] ?? color}
          aria-pressed={color === value}
          onClick={() => onChange(color)}
          style={{ background: color }}
          className={cn(
            'size-6 rounded-full ring-offset-2 ring-offset-popover',
            color === value && 'ring-2 ring-ring',
          )}
        />
      ))}
    </div>
  )
}
