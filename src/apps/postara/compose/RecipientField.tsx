/*
 * Turns typed, pasted or offered text into the recipients of a letter. The list of people belongs
 * to the parent and changes only through onChange, while the unread text, the highlighted row and
 * the open state live here. A typed separator, Enter or Tab, and leaving the field all lead to
 * take, which parses the text; a chosen suggestion goes straight to add. There known people are
 * dropped, and what couldn't be read stays in the field and reaches the parent through onRest.
 */
import { X } from 'lucide-react'
import { useId, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { type MailAddress, parseAddresses, writeAddress } from '#lib/mail/addresses.ts'
import { useMailLocale } from '../texts/useMailLocale.tsx'
import type { RecipientSuggestion } from './rankRecipients.ts'

interface RecipientFieldProps {
  label: string
  people: readonly MailAddress[]
  onChange: (people: MailAddress[]) => void
  suggestions: readonly RecipientSuggestion[]
  /** What stands in the field and is nobody yet: a letter doesn't leave without whom it was meant for. */
  onRest: (text: string) => void
  autoFocus?: boolean
}

/** People whom a letter goes to: typed, pasted, or taken from those that the mailbox writes with. */
export function RecipientField({
  label,
  people,
  onChange,
  suggestions,
  onRest,
  autoFocus,
}: RecipientFieldProps) {
  const { t } = useMailLocale()
  const id = useId()
  const [text, setRest] = useState('')
  // Changes of the text go through here, so that the parent hears of them in the same step. The
  // field keeps its spaces, since a name may be half typed; the parent gets the text trimmed, and
  // an empty string tells it that nothing is left over.
  const setText = (rest: string) => {
    setRest(rest)
    onRest(rest.trim())
  }
  const [active, setActive] = useState(0)
  const [isOpen, setOpen] = useState(false)
  const sought = text.trim().toLowerCase()
  const known = new Set(people.map(({ email }) => email.toLowerCase()))
  // An empty field finds nothing, so focus alone opens no list. Otherwise the first six matches
  // stay, in the order in which the suggestions came.
  const found = sought
    ? suggestions
        .filter(
          ({ email, name }) =>
            !known.has(email) && (email.includes(sought) || name.toLowerCase().includes(sought)),
        )
        .slice(0, 6)
    : []
  const isShown = isOpen && found.length > 0

  // Calls onChange only if somebody new is left, but replaces the text either way: a repeated
  // address leaves the field without a second chip.
  const add = (added: readonly MailAddress[], rest = '') => {
    const fresh = added.filter(({ email }) => !known.has(email.toLowerCase()))
    if (fresh.length > 0) onChange([...people, ...fresh])
    setText(rest)
    setActive(0)
  }
  // With “bo” nobody is read, so it comes back as wrong and remains in the field. Several such
  // pieces are joined by commas, and the next edit reads them again.
  const take = (written = text) => {
    const { people: read, wrong } = parseAddresses(written)
    add(read, wrong.join(', '))
  }
  return (
    <div className="relative flex min-h-9 items-start gap-2 border-b px-3 py-1">
      <label htmlFor={id} className="w-10 shrink-0 py-1 text-muted-foreground">
        {label}
      </label>
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-1">
        {people.map((person) => (
          <span
            key={person.email}
            title={writeAddress(person)}
            className="flex max-w-60 items-center gap-1 rounded-full bg-accent ps-2 pe-1"
          >
            <span className="truncate">{person.name || person.email}</span>
            <button
              type="button"
              aria-label={t('compose.removePerson', { name: person.name || person.email })}
              onClick={() => onChange(people.filter((each) => each !== person))}
              className="rounded-full p-0.5 hover:bg-border"
            >
              <X aria-hidden className="size-3" />
            </button>
          </span>
        ))}
        <input
          id={id}
          role="combobox"
          aria-expanded={isShown}
          aria-controls={`${id}-list`}
          aria-autocomplete="list"
          aria-invalid={(!isOpen && text.trim() !== '') || undefined}
          // biome-ignore lint/a11y/noAutofocus: whoever begins a letter goes on with whom it is for.
          autoFocus={autoFocus}
          autoComplete="off"
          value={text}
          onFocus={() => setOpen(true)}
          onChange={({ target }) => {
            setOpen(true)
            // The new value is handed over because text still holds that of the last render.
            if (/[,;\n]/.test(target.value)) take(target.value)
            else setText(target.value)
          }}
          onBlur={() => {
            setOpen(false)
            if (sought) take()
          }}
          onKeyDown={(event) => {
            // While an input method composes, Enter may just confirm a word and mustn't add
            // anybody.
            if (event.nativeEvent.isComposing) return
            if (event.key === 'Backspace' && !text) onChange(people.slice(0, -1))
            if (isShown && event.key === 'ArrowDown')
              setActive(Math.min(active + 1, found.length - 1))
            else if (isShown && event.key === 'ArrowUp') setActive(Math.max(active - 1, 0))
            else if (isShown && event.key === 'Escape') setOpen(false)
            else if ((event.key === 'Enter' || event.key === 'Tab') && sought) {
              // Whoever sends with the same press hasn't chosen what is offered.
              const isChoice = isShown && !event.ctrlKey && !event.metaKey
              const choice = isChoice && !parseAddresses(text).people[0] ? found[active] : undefined
              if (choice) add([{ email: choice.email, name: choice.name }])
              else take()
            } else return
            // Reached only by keys that were used here, so Tab in an empty field still moves on.
            // The event keeps bubbling, so a handler further up can still act on Ctrl+Enter.
            event.preventDefault()
          }}
          className={cn(
            'min-w-24 flex-1 bg-transparent py-1 outline-none',
            !isOpen && text && 'text-destructive',
          )}
        />
      </div>
      {isShown && (
        <div
          id={`${id}-list`}
          role="listbox"
          aria-label={label}
          className="absolute start-12 top-full z-20 w-80 rounded-md border bg-popover p-1 shadow-md"
        >
          {found.map((each, at) => (
            <div
              key={each.email}
              role="option"
              tabIndex={-1}
              aria-selected={at === active}
              onPointerMove={() => setActive(at)}
              // The field keeps the keyboard.
              onMouseDown={(event) => {
                // A blur would close the list and run take on the half-typed text.
                event.preventDefault()
                add([{ email: each.email, name: each.name }])
              }}
              className={cn('grid cursor-default rounded px-2 py-1', at === active && 'bg-accent')}
            >
              <span className="truncate">{each.name}</span>
              <span className="truncate text-muted-foreground text-xs">{each.email}</span>
            </div>
          ))}
        </div>
      )}
    </div>
  )
}
