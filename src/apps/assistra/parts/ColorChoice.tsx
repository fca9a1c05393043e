/*
 * Offers the color choices as round buttons that act as a radio group for assistive technology.
 * The parent owns the selection: a click reports a name, and the mark moves once that name returns
 * as value.
 */
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { colorChoices, colorOf } from './looks.ts'

interface ColorChoiceProps {
  /**
   * Compared with each choice's name, not its CSS color. A name that matches none leaves every
   * swatch unmarked.
   */
  value: string
  onChange: (name: string) => void
}

/** A row of swatches, each with its name. */
export const ColorChoice = ({ value, onChange }: ColorChoiceProps) => (
  <div role="radiogroup" aria-label="Color" className="flex gap-2 py-1">
    {colorChoices.map(({ name, label }) => (
      <Tooltip key={name} content={label}>
        {/* biome-ignore lint/a11y/useSemanticElements: a swatch has no look as a radio button. */}
        <button
          type="button"
          role="radio"
          aria-checked={value === name}
          aria-label={label}
          onClick={() => onChange(name)}
          style={{ background: colorOf(name) }}
          className={cn(
            'size-5 rounded-full transition-[scale,opacity]',
            value === name
              ? 'scale-110 ring-2 ring-ring ring-offset-2 ring-offset-popover'
              : 'opacity-60 hover:opacity-100',
          )}
        />
      </Tooltip>
    ))}
  </div>
)
