import { cn } from '#core/ui/cn.ts'
import { Switch } from '#core/ui/Switch.tsx'

interface ToggleQuestionProps {
  question: { title: string; help?: string }
  value: boolean
  onToggle: (value: boolean) => void
}

export function ToggleQuestion({
  question: { title, help },
  value,
  onToggle,
}: ToggleQuestionProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is inside.
    <label
      className={cn(
        'flex items-center gap-3 rounded-md border bg-field px-3 py-2 transition-colors hover:border-input',
        value && 'border-primary bg-primary-tint hover:border-primary',
      )}
    >
      <span className="min-w-0 flex-1">
        <span className="block font-medium">{title}</span>
        {help && <span className="block text-muted-foreground text-xs">{help}</span>}
      </span>
      <Switch checked={value} onCheckedChange={onToggle} />
    </label>
  )
}
