/*
 * Shows a searchable dialog of catalogue languages and hands the picked one to the caller. The
 * list is worked out anew on each render from the search text and the codes already in use. The
 * dialog holds no open state: it is open as long as it is mounted, so the caller has to take it
 * away, both on close and after a pick.
 */
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { type LanguageOption, languages } from '#lib/forms/languages.ts'
import { LanguageMark } from '../player/LanguagePicker.tsx'

interface AddLanguagePickerProps {
  /**
   * Compared exactly, so the codes must be written as in the catalogue.
   */
  existingCodes: readonly string[]
  onClose: () => void
  /**
   * The result isn't awaited here, so a caller that does slow work deals with its end and its
   * failure itself.
   */
  onAdd: (language: LanguageOption) => unknown
}

/** The languages of the catalogue that a form doesn't have yet. */
export function AddLanguagePicker({ existingCodes, onClose, onAdd }: AddLanguagePickerProps) {
  const [search, setSearch] = useState('')
  const typed = search.trim().toLowerCase()
  // An empty search is part of any text and so keeps the whole list. “ FR ” becomes “fr” and finds
  // the code fr as well as a name such as French.
  const found = languages.filter(
    ({ code, name, nativeName }) =>
      !existingCodes.includes(code) &&
      [name, nativeName, code].some((text) => text.toLowerCase().includes(typed)),
  )
  return (
    <Dialog open isLive size="sm" onOpenChange={onClose} title="Add Language">
      <DialogBody>
        <SearchField
          autoFocus
          label="Search languages..."
          value={search}
          onValueChange={setSearch}
          className="w-full"
        />
        <ul className="max-h-80 overflow-y-auto">
          {found.map((language) => (
            <li key={language.code}>
              <button
                type="button"
                onClick={() => void onAdd(language)}
                className="flex w-full items-center gap-3 rounded-md px-2 py-1.5 text-left hover:bg-accent"
              >
                <LanguageMark code={language.code} />
                <span className="min-w-0 flex-1">
                  <span className="block">{language.name}</span>
                  <span className="block text-muted-foreground text-xs">
                    {language.nativeName} · {language.code.toUpperCase()}
                  </span>
                </span>
                {language.isRTL && <Badge>RTL</Badge>}
              </button>
            </li>
          ))}
        </ul>
        {found.length === 0 && (
          <p className="py-4 text-center text-muted-foreground">No matching languages</p>
        )}
      </DialogBody>
    </Dialog>
  )
}
