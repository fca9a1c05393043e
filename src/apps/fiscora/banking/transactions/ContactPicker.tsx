import { X } from 'lucide-react'
import { type KeyboardEvent, useMemo } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'

/** More than anyone looks through; the search covers these. */
const mostShown = 500

interface ContactPickerProps {
  /** Empty where nobody is chosen. */
  value: string
  onChange: (id: string) => void
  contacts: readonly { id: string; name: string; contact_type: string | null }[]
  disabled?: boolean
  placeholder?: string
  allowClear?: boolean
  'aria-label'?: string
}

/** Whom money came from or went to: customers and vendors alike. */
export function ContactPicker({
  value,
  onChange,
  contacts,
  disabled,
  placeholder = 'No contact',
  allowClear = true,
  'aria-label': label = placeholder,
}: ContactPickerProps) {
  const options = useMemo(() => {
    const listed = contacts.slice(0, mostShown)
    const chosen = contacts.find(({ id }) => id === value)
    return (chosen && !listed.includes(chosen) ? [...listed, chosen] : listed).map(
      ({ id, name, contact_type }) => ({
        value: id,
        text: name,
        keywords: contact_type ?? '',
        detail: contact_type,
      }),
    )
  }, [contacts, value])
  const canClear = allowClear && value !== '' && !disabled
  const clearByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    onChange('')
  }
  return (
    <div className="relative">
      <Combobox
        options={options}
        value={value || null}
        onValueChange={onChange}
        placeholder={placeholder}
        searchPlaceholder="Search contacts…"
        emptyText="No contacts match."
        disabled={disabled}
        aria-label={label}
        className={canClear ? 'pr-8 [&>svg:last-child]:hidden' : undefined}
        popupClassName="w-[340px]"
      />
      {canClear && (
        <button
          type="button"
          aria-label="Clear contact"
          onClick={() => onChange('')}
          onKeyDown={clearByKey}
          className="absolute top-1 right-1 grid size-6 place-items-center rounded-sm text-muted-foreground hover:bg-accent hover:text-foreground"
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </div>
  )
}
