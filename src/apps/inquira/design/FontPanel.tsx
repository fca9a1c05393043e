/*
 * Sets the font of a form and the size of its questions. Fonts are listed by kind in collapsible
 * groups, each row written in the font it offers. The theme is the only state the panel itself
 * works with: a click writes the font's name, and the mark on the row and on its group follows
 * from comparing names.
 */
import { Check } from 'lucide-react'
import { type Font, fontFamily, fonts, useFonts } from '#core/fonts/fonts.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { clamp } from '#lib/number.ts'
import type { PanelProps } from './DesignTab.tsx'

/**
 * Sets the order and the titles of the groups. A font whose kind is missing here would not be
 * listed at all, so a new kind needs an entry.
 */
const groups: readonly [Font['kind'], string][] = [
  ['sans-serif', 'Plain'],
  ['serif', 'With serifs'],
  ['cursive', 'Handwriting'],
  ['monospace', 'Typewriter'],
]

/**
 * Holds every letter of the alphabet, so rows can be compared letter by letter.
 */
const sample = 'The quick brown fox jumps over the lazy dog'

/** The fonts that come with the system: nobody outside learns who reads a form. */
export function FontPanel({ theme, onChange }: PanelProps) {
  // The defaults are what the controls show while the theme says nothing; they aren't written by
  // themselves. The number of pixels is offered only for the size "custom", but stays in the theme
  // when another size is chosen. What is typed there is kept from 12 to 60: 8 becomes 12 and 90
  // becomes 60, while an empty text, a zero or anything that isn't a number becomes 20.
  const { fontFamily: chosen, fontSize = 'medium', fontSizeValue = 20 } = theme
  // Asks for all the fonts and not just the chosen one, because every row is styled with its own.
  useFonts(fonts.map(({ name }) => name))
  return (
    <>
      <Field label="Size of the questions">
        <SegmentedControl
          label="Size of the questions"
          value={fontSize}
          onValueChange={(size) => onChange({ fontSize: size })}
          options={[
            { value: 'small', label: 'Small' },
            { value: 'medium', label: 'Medium' },
            { value: 'large', label: 'Large' },
            { value: 'custom', label: 'Custom' },
          ]}
        />
      </Field>
      {fontSize === 'custom' && (
        <Field label="In pixels">
          <NumericInput
            value={String(fontSizeValue)}
            onChange={(text) => onChange({ fontSizeValue: clamp(Number(text) || 20, 12, 60) })}
          />
        </Field>
      )}
      {groups.map(([kind, title], i) => {
        const own = fonts.filter((font) => font.kind === kind)
        // Opens the group with the chosen font along with the first group, so the present choice
        // can be seen without searching. With a chosen monospace font, "Plain" and "Typewriter"
        // start open. If no font is set, no row is marked.
        const hasChosen = own.some(({ name }) => name === chosen)
        return (
          <Collapsible
            key={kind}
            defaultOpen={i === 0 || hasChosen}
            title={
              <span className="flex items-center gap-2">
                {title}
                <span className="text-muted-foreground text-xs">{own.length}</span>
                {hasChosen && <span aria-hidden className="size-1.5 rounded-full bg-primary" />}
              </span>
            }
          >
            <ul className="mt-2 flex flex-col gap-1.5">
              {own.map(({ name }) => (
                <li key={name}>
                  <button
                    type="button"
                    aria-pressed={name === chosen}
                    onClick={() => onChange({ fontFamily: name })}
                    style={{ fontFamily: fontFamily(name) }}
                    className={cn(
                      'block w-full rounded-md border px-3 py-2 text-left',
                      name === chosen ? 'border-primary bg-primary-tint' : 'hover:bg-muted',
                    )}
                  >
                    <span className="flex items-center gap-2 text-base">
                      {name}
                      <Badge tone="outline">{kind}</Badge>
                      {name === chosen && (
                        <Check aria-hidden className="ml-auto size-4 text-primary" />
                      )}
                    </span>
                    <span className="block truncate text-muted-foreground">{sample}</span>
                  </button>
                </li>
              ))}
            </ul>
          </Collapsible>
        )
      })}
    </>
  )
}
