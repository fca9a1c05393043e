/*
 * Offers the known deal labels as toggle buttons. The choice is held by the caller: a press sends
 * the complete new list of keys through onChange, and the buttons follow the labels that come
 * back.
 */
import { cn } from '#core/ui/cn.ts'
import { dealLabels } from '#lib/deals/board.ts'

interface LabelChoiceProps {
  labels: readonly string[]
  onChange: (labels: string[]) => void
  disabled?: boolean
}

export function LabelChoice({ labels, onChange, disabled }: LabelChoiceProps) {
  return (
    <fieldset aria-label="Labels" className="flex flex-wrap gap-1.5">
      {dealLabels.map(({ key, label, color }) => {
        // Switching off removes this key, switching on appends it, and the given array is never
        // altered. A key that isn't among the known labels has no button, but it survives the
        // toggling of others.
        const isOn = labels.includes(key)
        return (
          <button
            key={key}
            type="button"
            disabled={disabled}
            aria-pressed={isOn}
            onClick={() =>
              onChange(isOn ? labels.filter((each) => each !== key) : [...labels, key])
            }
            className={cn(
              'rounded-full border px-2 py-1 text-xs',
              isOn ? 'font-medium' : 'text-muted-foreground hover:text-foreground',
            )}
            style={
              isOn
                ? {
                    borderColor: color,
                    background: `color-mix(in oklab, ${color} 16%, var(--card))`,
                  }
                : undefined
            }
          >
            {label}
          </button>
        )
      })}
    </fieldset>
  )
}
