/*
 * Lets a colour be picked from swatches, the browser's own picker or typed hexadecimal text, and
 * shows the current one on the button that opens it. Swatches, picker and finished text all end in
 * one `choose` step, which reports the colour and remembers it on the device. Text that isn't a
 * full colour yet stays local and reaches no one.
 */
import { useState } from 'react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { recentColors, rememberColor } from '#core/ui/pickerColors.ts'
import { colorOf } from '../model/plainStyle.ts'
import { type DeckTheme, themeColors } from '../model/theme.ts'

/**
 * Each colour also serves as its swatch's name and React key, so an entry must not appear twice.
 */
export const deckColorPalette = [
  '#000000',
  '#374151',
  '#6B7280',
  '#D1D5DB',
  '#F3F4F6',
  '#FFFFFF',
  '#DC2626',
  '#EA580C',
  '#F59E0B',
  '#16A34A',
  '#0D9488',
  '#0891B2',
  '#2563EB',
  '#4F46E5',
  '#7C3AED',
  '#C026D3',
  '#DB2777',
  '#92400E',
]

interface DeckColorPickerProps {
  value: string
  onChange: (color: string) => void
  theme?: DeckTheme
  label?: string
}

/**
 * Expects a name of at least one letter; an empty one would throw here.
 */
const titleOf = (name: string) => name[0]!.toUpperCase() + name.slice(1)

/** A colour of the deck's theme, of a palette, one that was used lately, or any other. */
export function DeckColorPicker({ value, onChange, theme, label }: DeckColorPickerProps) {
  const recent = useDeviceRecord(recentColors)
  // Holds unfinished text only. While it is `undefined` the field shows `value`, so a colour
  // chosen elsewhere appears there at once.
  const [typed, setTyped] = useState<string>()
  const choose = (color: string) => {
    setTyped(undefined)
    onChange(color)
    // The caller gets whatever was chosen, but only six-digit hexadecimal colours go among the
    // recent ones. A theme colour written in another form is used and not remembered.
    if (/^#[\da-f]{6}$/i.test(color)) rememberColor(color)
  }
  // The name is title, label and key in one, and is the colour itself unless a theme swatch passes
  // its own. Case is ignored when marking the current colour, so '#dc2626' marks '#DC2626'.
  const swatch = (color: string, name = color, large = false) => (
    <button
      key={name}
      type="button"
      title={name}
      aria-label={name}
      aria-pressed={color.toLowerCase() === value.toLowerCase()}
      onClick={() => choose(color)}
      className={`rounded-md border border-foreground/15 aria-pressed:ring-2 aria-pressed:ring-ring ${large ? 'h-8 flex-1' : 'size-6'}`}
      style={{ background: color }}
    />
  )
  const heading = (text: string) => (
    <h3 className="mt-3 mb-1.5 text-muted-foreground text-xs first:mt-0">{text}</h3>
  )
  // The browser's colour input takes only the six-digit form, so for any other value it is given
  // black, without changing what is stored.
  return (
    <Popover
      className="w-64"
      trigger={
        <button
          type="button"
          aria-label={`${label ?? 'Color'}, ${value}`}
          className="flex h-8 w-full items-center gap-2 rounded-md border bg-field px-1.5 hover:bg-accent"
        >
          <span
            className="size-5 shrink-0 rounded border border-foreground/15"
            style={{ background: colorOf(value, 'transparent') }}
          />
          <span className="truncate">{label ?? value}</span>
        </button>
      }
    >
      {theme && (
        <>
          {heading('Theme')}
          <div className="flex gap-1.5">
            {themeColors.map((name) => swatch(theme.colors[name], titleOf(name), true))}
          </div>
        </>
      )}
      {heading('Colors')}
      <div className="flex flex-wrap gap-1.5">{deckColorPalette.map((color) => swatch(color))}</div>
      {recent.length > 0 && (
        <>
          {heading('Recent')}
          <div className="flex flex-wrap gap-1.5">{recent.map((color) => swatch(color))}</div>
        </>
      )}
      {heading('Custom')}
      <div className="flex gap-2">
        <input
          type="color"
          aria-label="Choose any color"
          value={/^#[\da-f]{6}$/i.test(value) ? value : '#000000'}
          onChange={({ target }) => choose(target.value)}
          className="h-8 w-10 shrink-0 cursor-pointer rounded-md border bg-field p-0.5"
        />
        <Input
          aria-label="Hexadecimal color"
          value={typed ?? value}
          placeholder="#000000"
          className="font-mono"
          onValueChange={(text) => {
            // '#12' is merely kept as typed, while '#1284AB' is chosen the moment its last digit
            // arrives, which also clears the typed text.
            if (/^#[\da-f]{6}$/i.test(text)) choose(text)
            else setTyped(text)
          }}
        />
      </div>
    </Popover>
  )
}
