import { Combobox as BaseCombobox } from '@base-ui/react/combobox'
import { Check, ChevronsUpDown, Search } from 'lucide-react'
import { type ComponentProps, type ReactElement, type ReactNode, useMemo, useState } from 'react'
import { matchesSearch, nameKey } from '#lib/text.ts'
import { cn } from './cn.ts'
import { controlClass } from './controlClass.ts'
import { optionClass, optionLabelClass, popupClass } from './popupClass.ts'
import { bestFirst, findsOption, meantOption } from './searchOptions.ts'

export interface SearchOption {
  value: string
  /** What the control shows and the search looks through. */
  text: string
  /** Its number: typed whole, it is what was meant. */
  code?: string | null
  /** Further words to find it by. */
  keywords?: string
  icon?: ReactNode
  detail?: ReactNode
  /** The row in the list, where the text alone is too plain. */
  row?: ReactNode
}

interface OptionGroup {
  label: string
  /** What stands above the group, where its label alone is too plain. */
  heading?: ReactNode
  options: SearchOption[]
}

interface ComboboxProps {
  options: SearchOption[] | OptionGroup[]
  value: string | null
  onValueChange: (value: string) => void
  placeholder?: ReactNode
  searchPlaceholder?: string
  emptyText?: string
  /** Of thousands, no more than these are listed; a search finds the others. */
  most?: number
  /** With `most`: offers what was typed as a new entry, where none is called so. */
  onAdd?: (name: string) => void
  /** A button of its own in place of the usual field. */
  trigger?: ReactElement
  name?: string
  id?: string
  required?: boolean
  disabled?: boolean
  className?: string
  popupClassName?: string
  'aria-label'?: string
}

/** More than anybody scrolls through. Of ten thousand deals, all at once would take seconds to draw. */
const mostShown = 500

const newEntry = 'new entry'

const searchedText = ({ text, keywords = '' }: SearchOption) => `${text} ${keywords}`

/** A choice from a long list, with a search over it. */
export function Combobox({
  options,
  value,
  onValueChange,
  placeholder = 'Select…',
  searchPlaceholder = 'Search…',
  emptyText = 'Nothing found.',
  most,
  onAdd,
  trigger,
  id,
  className,
  popupClassName,
  'aria-label': label,
  ...props
}: ComboboxProps) {
  const [search, setSearch] = useState('')
  const canAdd = onAdd !== undefined
  const all = useMemo(
    () => options.flatMap((entry) => ('options' in entry ? entry.options : [entry])),
    [options],
  )
  const groups = useMemo(() => {
    const isGrouped = (entries: ComboboxProps['options']): entries is OptionGroup[] =>
      entries[0] !== undefined && 'options' in entries[0]
    if (isGrouped(options)) {
      return options.map((group) => ({
        value: group.label,
        heading: group.heading,
        items: bestFirst(group.options, search),
      }))
    }
    if (!most) return bestFirst(options, search)
    const found = options.filter((option) => matchesSearch(search, [option.text, option.keywords]))
    const shown = bestFirst(found, search).slice(0, most)
    const name = search.trim()
    if (!canAdd || !name || found.some(({ text }) => nameKey(text) === nameKey(name))) return shown
    return [...shown, { value: newEntry, text: name, row: `Add “${name}”` }]
  }, [options, search, most, canAdd])
  const chosen = useMemo(() => all.find((option) => option.value === value) ?? null, [all, value])

  const [isOpen, setIsOpen] = useState(false)
  const close = (taken?: SearchOption) => {
    setIsOpen(false)
    setSearch('')
    if (taken) take(taken)
  }
  const take = (option: SearchOption) => {
    if (option.value === newEntry) onAdd?.(option.text)
    else if (option.value !== value) onValueChange(option.value)
  }
  /** What Enter takes, also where it comes before the list has marked it. */
  const firstFound = () =>
    search.trim()
      ? groups
          .flatMap((entry) => ('items' in entry ? entry.items : [entry]))
          .find((option) => findsOption(option, search, searchedText))
      : undefined
  // Typing on the closed control searches, as it would in the list. More may follow before that has the focus.
  const searchByTyping: ComponentProps<typeof BaseCombobox.Trigger>['onKeyDown'] = (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return
    const isTaken = search !== '' && event.key === 'Enter'
    if (!isTaken && (event.key.length > 1 || (event.key === ' ' && !search))) return
    event.preventDefault()
    event.preventBaseUIHandler()
    if (isTaken) return close(firstFound())
    setIsOpen(true)
    setSearch((before) => before + event.key)
  }

  return (
    <BaseCombobox.Root
      {...props}
      open={isOpen}
      onOpenChange={(opens, { reason }) => {
        if (opens) setIsOpen(true)
        // Whoever types and presses the form's button at once has chosen, too.
        else if (reason === 'outside-press' || reason === 'focus-out')
          close(meantOption(all, search))
        else close(reason === 'none' ? firstFound() : undefined)
      }}
      inputValue={search}
      onInputValueChange={setSearch}
      items={groups}
      filter={findsOption}
      value={chosen}
      onValueChange={(option: SearchOption | null) => {
        if (option) take(option)
      }}
      itemToStringLabel={searchedText}
      itemToStringValue={(option: SearchOption) => option.value}
      isItemEqualToValue={(a: SearchOption, b: SearchOption) => a.value === b.value}
      autoHighlight
      limit={mostShown}
    >
      {trigger ? (
        <BaseCombobox.Trigger render={trigger} aria-label={label} onKeyDown={searchByTyping} />
      ) : (
        <BaseCombobox.Trigger
          id={id}
          aria-label={label}
          onKeyDown={searchByTyping}
          className={cn(
            controlClass,
            'flex h-8 select-none items-center gap-2 pr-2 pl-2.5 text-left data-popup-open:border-ring [&_svg]:size-4 [&_svg]:shrink-0',
            className,
          )}
        >
          {chosen?.icon}
          <span className={cn('min-w-0 flex-1 truncate', !chosen && 'text-muted-foreground')}>
            {chosen?.text ?? placeholder}
          </span>
          {chosen?.detail && (
            <span className="max-w-2/5 shrink-0 truncate text-muted-foreground">
              {chosen.detail}
            </span>
          )}
          <ChevronsUpDown aria-hidden className="text-muted-foreground" />
        </BaseCombobox.Trigger>
      )}
      <BaseCombobox.Portal>
        <BaseCombobox.Positioner sideOffset={4} align="start" className="z-50">
          <BaseCombobox.Popup
            data-overlay
            aria-label={label ?? 'Options'}
            className={cn(
              popupClass,
              'flex max-h-[min(22rem,var(--available-height))] min-w-(--anchor-width) max-w-(--available-width) flex-col',
              popupClassName,
            )}
          >
            <div className="flex h-9 shrink-0 items-center gap-2 border-b px-3">
              <Search aria-hidden className="size-4 text-muted-foreground" />
              <BaseCombobox.Input
                placeholder={searchPlaceholder}
                aria-label={searchPlaceholder}
                className="min-w-0 flex-1 bg-transparent outline-none"
              />
            </div>
            <BaseCombobox.Empty className="px-3 py-6 text-center text-muted-foreground empty:hidden">
              {emptyText}
            </BaseCombobox.Empty>
            <BaseCombobox.List className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-1 data-empty:hidden">
              {(
                entry: SearchOption | { value: string; heading?: ReactNode; items: SearchOption[] },
              ) =>
                'items' in entry ? (
                  <BaseCombobox.Group key={entry.value} items={entry.items}>
                    <BaseCombobox.GroupLabel className={optionLabelClass}>
                      {entry.heading ?? entry.value}
                    </BaseCombobox.GroupLabel>
                    <BaseCombobox.Collection>
                      {(option: SearchOption) => <Row key={option.value} option={option} />}
                    </BaseCombobox.Collection>
                  </BaseCombobox.Group>
                ) : (
                  <Row key={entry.value} option={entry} />
                )
              }
            </BaseCombobox.List>
          </BaseCombobox.Popup>
        </BaseCombobox.Positioner>
      </BaseCombobox.Portal>
    </BaseCombobox.Root>
  )
}

function Row({ option }: { option: SearchOption }) {
  return (
    <BaseCombobox.Item value={option} className={cn(optionClass, 'pr-8')}>
      {option.row ?? (
        <>
          {option.icon}
          <span className="min-w-0 flex-1 truncate">{option.text}</span>
          {option.detail && <span className="text-muted-foreground">{option.detail}</span>}
        </>
      )}
      <BaseCombobox.ItemIndicator className="absolute right-2">
        <Check aria-hidden className="size-4 text-primary" />
      </BaseCombobox.ItemIndicator>
    </BaseCombobox.Item>
  )
}
