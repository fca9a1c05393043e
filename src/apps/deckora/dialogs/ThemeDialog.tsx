/*
 * Changes the theme of the open deck at once, without a confirming step. A click on a tile takes
 * over a whole theme, built-in or saved by the user, while the pickers below change one colour or
 * font at a time. Both ways run through changedTheme and deck.setTheme, starting from the theme
 * the deck has now. The form at the end keeps the current theme under a name, after which it can
 * be offered as a tile.
 */
import { Save, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { fontFamily } from '#core/fonts/fonts.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useDeck } from '../editor/deckControl.ts'
import { redesignStyles } from '../model/redesign.ts'
import { changedTheme, type DeckTheme, themeColors } from '../model/theme.ts'
import { DeckColorPicker } from '../panels/DeckColorPicker.tsx'
import { DeckFontPicker } from '../panels/DeckFontPicker.tsx'
import { useOwnThemes } from '../records/themes.ts'

/** The colours and fonts of the deck. What bore the old ones takes the new ones. */
export default function ThemeDialog({ onClose }: { onClose: () => void }) {
  const deck = useDeck()
  // The pickers show this theme's values, and each change is built on top of it. A second copy in
  // local state could go out of step with the deck.
  const { theme } = deck.lists()
  const { themes, saveTheme, deleteTheme } = useOwnThemes()
  // Belongs to the form at the end alone; the deck's theme doesn't depend on it.
  const [name, setName] = useState('')
  // Draws one tile, for built-in and own themes alike. The preview is styled with the colours and
  // heading font of the theme on offer, not with those of the deck. Only own themes get the delete
  // button, and there the id is also what deleteTheme takes. That button stands beside the large
  // one and not inside it, since buttons must not be nested and a click on it would otherwise
  // apply the theme as well.
  const option = (id: string, label: string, each: DeckTheme, isOwn = false) => (
    <li key={id} className="relative">
      <button
        type="button"
        onClick={() => deck.setTheme(changedTheme(theme, each))}
        className="block w-full overflow-hidden rounded-lg border text-left hover:border-primary"
      >
        <span
          className="flex h-16 items-center px-3 text-xl"
          style={{
            background: each.colors.background,
            color: each.colors.text,
            fontFamily: fontFamily(each.fonts.heading),
          }}
        >
          Aa
          <span className="ml-auto flex gap-1">
            {[each.colors.primary, each.colors.secondary, each.colors.accent].map((color, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: two colours may be the same
              <span key={i} className="size-4 rounded-full" style={{ background: color }} />
            ))}
          </span>
        </span>
        <span className="block truncate border-t px-3 py-1.5 text-xs">{label}</span>
      </button>
      {isOwn && (
        <IconButton
          icon={Trash2}
          size="icon-sm"
          label={`Delete ${label}`}
          className="absolute right-0.5 bottom-0.5"
          onClick={() => deleteTheme(id)}
        />
      )}
    </li>
  )
  // A picker passes changedTheme an object with just the one entry it changes, for example {
  // colors: { accent: next } }, whereas a tile passes a complete theme. The labels of the colours
  // are made from their keys, so 'accent' reads “Accent”; a key added to themeColors gets its
  // field without further work here.
  return (
    <Dialog
      open
      isLive
      size="lg"
      onOpenChange={onClose}
      title="Theme"
      description="Slides take its colours and fonts wherever they have those of the theme before."
    >
      <DialogBody className="pb-5">
        <ul className="grid grid-cols-2 gap-2 sm:grid-cols-4">
          {redesignStyles.map((style) => option(style.id, style.label, style.theme))}
          {themes.map((own) => option(own.id, own.name, own.theme, true))}
        </ul>
        <div className="grid grid-cols-2 gap-3 sm:grid-cols-3">
          {themeColors.map((color) => (
            <Field key={color} label={color[0]!.toUpperCase() + color.slice(1)}>
              <DeckColorPicker
                value={theme.colors[color]}
                onChange={(next) =>
                  deck.setTheme(changedTheme(theme, { colors: { [color]: next } }))
                }
              />
            </Field>
          ))}
          {(['heading', 'body'] as const).map((font) => (
            <Field key={font} label={font === 'heading' ? 'Font of headings' : 'Font of texts'}>
              <DeckFontPicker
                value={theme.fonts[font]}
                onChange={(next) => deck.setTheme(changedTheme(theme, { fonts: { [font]: next } }))}
              />
            </Field>
          ))}
        </div>
        <form
          className="flex items-end gap-2"
          onSubmit={async (event) => {
            // This is a plain form element, so without this the browser would submit it itself and
            // load the page anew.
            event.preventDefault()
            // The same condition disables the button; checked here too, it keeps a blank name from
            // reaching saveTheme however the form is submitted.
            if (!name.trim()) return
            // What is kept is the theme of the deck including changes made in this dialog, as
            // those were applied to the deck directly.
            await saveTheme(name.trim(), theme).catch(() => {})
            setName('')
          }}
        >
          <Field label="Keep this theme for other presentations" className="flex-1">
            <Input value={name} onValueChange={setName} placeholder="Our colours" maxLength={100} />
          </Field>
          <Button type="submit" variant="outline" disabled={!name.trim()}>
            <Save aria-hidden /> Save
          </Button>
        </form>
      </DialogBody>
    </Dialog>
  )
}
