/*
 * Draws a button with the current language and, while it is open, a list from which to pick
 * another. A picked code goes out through onChange, and the parent hands the choice back as value,
 * so the picker's own state is only whether the list is open. While it is open, listeners on the
 * document close it on Escape or on a press outside.
 */
import { Check, Globe } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Flag } from '#core/ui/Flag.tsx'
import { isRightToLeft } from '#lib/forms/languages.ts'
import { languageFlag } from './languageFlag.ts'

export interface PickedLanguage {
  code: string
  name: string
  nativeName?: string
  /**
   * Either this or isRightToLeft(code) is enough to set the native name from right to left, so
   * false here does not overrule the code.
   */
  isRTL?: boolean
}

interface LanguagePickerProps {
  languages: readonly PickedLanguage[]
  value: string
  onChange: (code: string) => void
}

export const LanguageMark = ({ code }: { code: string }) => {
  // Serves twice: on its own when a code has no flag, and as what Flag is given to show instead.
  const globe = <Globe aria-hidden className="size-4 shrink-0" />
  const flag = languageFlag(code)
  return flag ? <Flag instead={globe}>{flag}</Flag> : globe
}

/** Which language a form is read in. There is nothing to pick in a form with one. */
export function LanguagePicker({ languages, value, onChange }: LanguagePickerProps) {
  const [isOpen, setOpen] = useState(false)
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!isOpen) return
    const close = (event: Event) => {
      // A press on the picker's own button must not count as outside: it would close the list
      // here, and the click that follows would open it again.
      if (
        event instanceof KeyboardEvent
          ? event.key === 'Escape'
          : !place.current?.contains(event.target as Node)
      ) {
        setOpen(false)
      }
    }
    document.addEventListener('pointerdown', close)
    document.addEventListener('keydown', close)
    return () => {
      document.removeEventListener('pointerdown', close)
      document.removeEventListener('keydown', close)
    }
  }, [isOpen])
  // Stays below the hooks, since React needs the same hooks on each render even if the list of
  // languages shrinks to one.
  if (languages.length < 2) return null
  // A value that is not in the list shows the first language without reporting it through
  // onChange. The check above guarantees that there is a first.
  const chosen = languages.find(({ code }) => code === value) ?? languages[0]!
  return (
    <div ref={place} className="relative">
      <button
        type="button"
        aria-label="Select language"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        className="flex h-10 items-center gap-2 rounded-md border bg-field px-3 text-base"
      >
        <LanguageMark code={chosen.code} />
        <span className="@max-[40rem]/form:hidden">{chosen.name}</span>
        {/* Not every device draws flags. */}
        <span aria-hidden className="@min-[40rem]/form:hidden uppercase">
          {chosen.code}
        </span>
      </button>
      {isOpen && (
        <ul className="absolute end-0 top-full z-20 mt-1 max-h-80 min-w-56 overflow-y-auto rounded-md border bg-popover p-1 shadow-popover">
          {languages.map(({ code, name, nativeName, isRTL }) => (
            <li key={code}>
              <button
                type="button"
                aria-current={code === chosen.code || undefined}
                onClick={() => {
                  onChange(code)
                  setOpen(false)
                }}
                className="flex min-h-11 w-full items-center gap-2.5 rounded-sm px-2.5 text-start text-base hover:bg-accent"
              >
                <LanguageMark code={code} />
                <span>{name}</span>
                {nativeName && nativeName !== name && (
                  <span
                    dir={isRTL || isRightToLeft(code) ? 'rtl' : undefined}
                    className="text-muted-foreground"
                  >
                    {nativeName}
                  </span>
                )}
                {code === chosen.code && <Check aria-hidden className="ms-auto size-4" />}
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
