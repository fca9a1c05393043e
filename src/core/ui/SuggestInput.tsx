import { Autocomplete } from '@base-ui/react/autocomplete'
import type { ReactNode } from 'react'
import { useMemo, useRef, useState } from 'react'
import { cn } from './cn.ts'
import { controlClass } from './controlClass.ts'
import { optionClass, popupClass } from './popupClass.ts'
import { bestFirst, findsOption } from './searchOptions.ts'

export interface Suggestion {
  id: string
  text: string
  /** Its number: typed whole, it is what was meant. */
  code?: string | null
  /** Further words to find it by. */
  keywords?: string
  /** Stays below what is there already. */
  isNew?: boolean
  icon?: ReactNode
  detail?: ReactNode
}

interface SuggestInputProps {
  value: string
  /** Whatever is typed. */
  onValueChange: (text: string) => void
  /** Something of the list was taken, with Enter, Tab or a press. */
  onPick: (id: string) => void
  suggestions: readonly Suggestion[]
  placeholder?: string
  id?: string
  autoFocus?: boolean
  disabled?: boolean
  /** Where something new is as likely as something of the list: then Enter and Tab take what was typed. */
  isOftenNew?: boolean
  onBlur?: () => void
  className?: string
  'aria-label'?: string
}

/** A text that can be anything, with suggestions below it. Tab takes the marked one and goes on. */
export function SuggestInput({
  value,
  onValueChange,
  onPick,
  suggestions,
  placeholder,
  id,
  autoFocus,
  disabled,
  isOftenNew = false,
  onBlur,
  className,
  'aria-label': label,
}: SuggestInputProps) {
  const [isOpen, setIsOpen] = useState(false)
  const items = useMemo(() => {
    if (!isOpen) return suggestions
    const known = suggestions.filter(({ isNew }) => !isNew)
    return [...bestFirst(known, value), ...suggestions.filter(({ isNew }) => isNew)]
  }, [isOpen, suggestions, value])
  const marked = useRef<Suggestion | undefined>(undefined)
  return (
    <Autocomplete.Root
      items={items}
      filter={findsOption}
      value={value}
      onValueChange={(text, { reason }) => reason !== 'item-press' && onValueChange(text)}
      itemToStringValue={({ text, code, keywords = '' }: Suggestion) =>
        `${text} ${code ?? ''} ${keywords}`
      }
      open={isOpen}
      onOpenChange={setIsOpen}
      onItemHighlighted={(item) => {
        marked.current = item
      }}
      limit={50}
      autoHighlight={!isOftenNew}
      disabled={disabled}
    >
      <Autocomplete.Input
        id={id}
        autoFocus={autoFocus}
        aria-label={label}
        placeholder={placeholder}
        onBlur={onBlur}
        onKeyDown={({ key, shiftKey }) => {
          if (key !== 'Tab' || shiftKey || !isOpen || !marked.current) return
          onPick(marked.current.id)
          setIsOpen(false)
        }}
        className={cn(controlClass, 'h-8 truncate px-2.5', className)}
      />
      <Autocomplete.Portal>
        <Autocomplete.Positioner sideOffset={4} align="start" className="z-50">
          <Autocomplete.Popup
            data-overlay
            className={cn(
              popupClass,
              'max-h-[min(20rem,var(--available-height))] w-[max(var(--anchor-width),18rem)] max-w-(--available-width) overflow-y-auto p-1 data-empty:hidden',
            )}
          >
            <Autocomplete.List>
              {(item: Suggestion) => (
                <Autocomplete.Item
                  key={item.id}
                  value={item}
                  onClick={() => onPick(item.id)}
                  className={cn(optionClass, 'gap-2.5')}
                >
                  {item.icon}
                  <span className="min-w-0 flex-1 truncate">{item.text}</span>
                  <span className="pl-4 text-muted-foreground text-xs tabular-nums">
                    {item.detail}
                  </span>
                </Autocomplete.Item>
              )}
            </Autocomplete.List>
          </Autocomplete.Popup>
        </Autocomplete.Positioner>
      </Autocomplete.Portal>
    </Autocomplete.Root>
  )
}
