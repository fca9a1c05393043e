/*
 * Offers the ready-made looks as cards, each a tiny drawing of a form in the colours of its
 * preset. A click combines the preset with the present theme through applyThemePreset and hands
 * the result to onReplace, as a whole theme and not as a few fields. No choice is stored: a card
 * is marked when the theme's colours match its preset.
 */
import { Check } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import type { FormTheme } from '#lib/forms/form.ts'
import { applyThemePreset, buttonFill } from '#lib/forms/theme.ts'
import type { PanelProps } from './DesignTab.tsx'
import { themePresets } from './themePresets.ts'

/** A card has no room for what the rule for buttons would fill in. */
const cardFill = (theme: Partial<FormTheme>) =>
  theme.buttonColorMode === 'gradient' && theme.buttonGradientStart && theme.buttonGradientEnd
    ? buttonFill(theme)
    : (theme.primaryColor ?? 'var(--primary-fill)')

/** Ready-made looks. The logo stays, whichever is taken. */
export function PresetsPanel({ theme, onReplace }: PanelProps) {
  // Each card rises 25 ms after the one before it, so the ninth starts after 200 ms.
  return (
    <ul className="grid grid-cols-2 gap-3">
      {themePresets.map(({ name, theme: preset }, i) => {
        // Just accent and background are compared, so a form still counts as "Paper" after its
        // font was changed. The accent is lowercased first, so '#B45309' matches '#b45309'; a
        // preset must therefore write its accent in small letters, or its card is never marked.
        // The present presets all have different accents, so at most one card is marked.
        const isChosen =
          preset.primaryColor === theme.primaryColor.toLowerCase() &&
          preset.backgroundColor === theme.backgroundColor
        // Fills the glow, the button and the dot of the drawing. "Lagoon" has the gradient mode
        // and both its ends, so buttonFill decides; "Paper" has neither and gets its accent.
        const fill = cardFill(preset)
        return (
          <li key={name} className="animate-rise" style={{ animationDelay: `${i * 25}ms` }}>
            <button
              type="button"
              aria-pressed={isChosen}
              onClick={() => onReplace(applyThemePreset(theme, preset))}
              className={cn(
                'relative block w-full overflow-hidden rounded-lg border text-left',
                isChosen ? 'border-primary ring-1 ring-primary' : 'hover:border-input',
              )}
            >
              <span
                className="relative block h-20 overflow-hidden p-3"
                style={{ background: preset.backgroundColor }}
              >
                <span
                  className="absolute -top-4 -right-4 size-14 rounded-full opacity-30 blur-lg"
                  style={{ background: fill }}
                />
                <span
                  className="block h-1.5 w-3/5 rounded-full"
                  style={{ background: preset.questionColor ?? preset.primaryColor }}
                />
                <span
                  className="mt-1.5 block h-1.5 w-2/5 rounded-full opacity-50"
                  style={{ background: preset.questionColor ?? preset.primaryColor }}
                />
                <span className="mt-3 flex items-center gap-2">
                  <span className="block h-4 w-12 rounded-sm" style={{ background: fill }} />
                  <span className="block size-2 rounded-full" style={{ background: fill }} />
                </span>
              </span>
              <span className="block border-t bg-card px-3 py-1.5">{name}</span>
              {isChosen && (
                <span className="absolute top-1.5 right-1.5 grid size-5 place-items-center rounded-full bg-primary-fill text-white">
                  <Check aria-hidden className="size-3" />
                </span>
              )}
            </button>
          </li>
        )
      })}
    </ul>
  )
}
