/*
 * Offers a searchable list of fonts in a popover, with the theme's own above the full list. Font
 * loading follows the popover: closed, it asks only for the font in use, and open, for all of
 * them, since each name is drawn in its own face. Choosing reports the name and closes the list.
 */
import { useMemo, useState } from 'react'
import { fontFamily, fonts, loadFonts, useFonts } from '#core/fonts/fonts.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import type { DeckTheme } from '../model/theme.ts'

interface DeckFontPickerProps {
  value: string
  onChange: (family: string) => void
  theme?: DeckTheme
  label?: string
}

/**
 * Built once, so the array stays the same object from render to render.
 */
const all = fonts.map(({ name }) => name)

/** A font, each shown in itself: those of the theme first. */
export function DeckFontPicker({ value, onChange, theme, label = 'Font' }: DeckFontPickerProps) {
  const [isOpen, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  // The memo keeps the list's identity while someone types in the search, so the hook isn't handed
  // a new array at each key.
  useFonts(useMemo(() => (isOpen ? all : [value]), [isOpen, value]))
  // The set merges a heading and a body font that are the same; two equal names would give two
  // buttons one key. The search doesn't narrow these.
  const own = theme ? [...new Set([theme.fonts.heading, theme.fonts.body])] : []
  const found = all.filter((name) => name.toLowerCase().includes(search.trim().toLowerCase()))
  const choose = (name: string) => {
    // The load isn't waited for and its failure is dropped, so the choice is stored either way.
    loadFonts([name]).catch(() => {})
    onChange(name)
    setOpen(false)
  }
  const option = (name: string) => (
    <button
      key={name}
      type="button"
      aria-pressed={name === value}
      onClick={() => choose(name)}
      className="block w-full truncate rounded-md px-2 py-1 text-left text-base hover:bg-accent aria-pressed:bg-primary-tint"
      style={{ fontFamily: fontFamily(name) }}
    >
      {name}
    </button>
  )
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-64 p-2"
      trigger={
        <button
          type="button"
          aria-label={`${label}, ${value}`}
          className="flex h-8 w-full items-center rounded-md border bg-field px-2.5 hover:bg-accent"
          style={{ fontFamily: fontFamily(value) }}
        >
          <span className="truncate">{value}</span>
        </button>
      }
    >
      <SearchField
        label="Search fonts..."
        value={search}
        onValueChange={setSearch}
        className="w-full"
      />
      <div className="mt-2 max-h-64 overflow-y-auto">
        {own.length > 0 && (
          <>
            <h3 className="px-2 py-1 text-muted-foreground text-xs">Theme Fonts</h3>
            {own.map(option)}
            <h3 className="mt-1 border-t px-2 pt-2 pb-1 text-muted-foreground text-xs">
              All Fonts
            </h3>
          </>
        )}
        {found.map(option)}
      </div>
    </Popover>
  )
}
