/*
 * Shows the chosen languages as removable chips, with a combobox that adds another. It keeps no
 * state: the parent owns the list, and a change shows once the new array comes back as the value.
 */
import { Plus, X } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { getLanguageName } from '#lib/localisation/languages.ts'
import { LanguageName, languageOptions } from './LanguageName.tsx'

interface LanguageChoiceProps {
  value: readonly string[]
  /**
   * Gets the whole next list, not the code that changed: with de and fr chosen, adding it gives
   * de, fr, it.
   */
  onValueChange: (codes: string[]) => void
  /** Not offered, such as the language that is translated from. */
  without?: string
}

/** Any number of languages, each chosen from the same list. */
export function LanguageChoice({ value, onValueChange, without }: LanguageChoiceProps) {
  // Codes are the React keys, so the list must hold no duplicates; the combobox helps by leaving
  // out what is chosen. Its value stays null because it adds languages and doesn't hold one.
  return (
    <div className="flex flex-wrap items-center gap-1.5">
      {value.map((code) => (
        <span key={code} className="inline-flex h-7 items-center gap-1 rounded-md bg-accent pl-2">
          <LanguageName code={code} />
          <button
            type="button"
            aria-label={`Remove ${getLanguageName(code)}`}
            onClick={() => onValueChange(value.filter((each) => each !== code))}
            className="flex size-6 items-center justify-center rounded-sm text-muted-foreground hover:text-foreground"
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </span>
      ))}
      <Combobox
        aria-label="Add a language"
        options={languageOptions.filter(
          (option) => option.value !== without && !value.includes(option.value),
        )}
        value={null}
        onValueChange={(code) => onValueChange([...value, code])}
        searchPlaceholder="Search languages"
        trigger={
          <Button variant="outline" size="sm">
            <Plus aria-hidden /> Add a language
          </Button>
        }
      />
    </div>
  )
}
