import { Combobox } from '@base-ui/react/combobox'
import { Building2, Check, ChevronsUpDown, Search, User, UserPlus } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'
import { optionClass, optionLabelClass, popupClass } from '#core/ui/popupClass.ts'
import { nameKey } from '#lib/text.ts'

interface StakeholderOption {
  id: string
  name: string
  email?: string | null
  type: string
}

const mostShown = 50
const newHolder = { id: '', name: '', type: '' }

/** Those whose name or address holds the text, in the order given. */
function findStakeholders<Option extends StakeholderOption>(
  options: readonly Option[],
  text: string,
): Option[] {
  const wanted = nameKey(text)
  return options
    .filter(({ name, email }) =>
      [name, email ?? ''].some((each) => each.toLowerCase().includes(wanted)),
    )
    .slice(0, mostShown)
}

const Icon = ({ type }: { type: string }) => {
  const Sign = type === 'entity' ? Building2 : User
  return <Sign aria-hidden className="size-4 shrink-0 text-muted-foreground" />
}

interface StakeholderComboboxProps<Option extends StakeholderOption> {
  value: string
  onChange: (name: string) => void
  options: readonly Option[]
  selectedId?: string
  onPickExisting: (option: Option) => void
  onClearExisting: () => void
  id?: string
  placeholder?: string
  autoFocus?: boolean
}

/** A holder's name: a new one, or someone who is listed already. */
export function StakeholderCombobox<Option extends StakeholderOption>({
  value,
  onChange,
  options,
  selectedId,
  onPickExisting,
  onClearExisting,
  id,
  placeholder = 'Type a name or pick someone…',
  autoFocus,
}: StakeholderComboboxProps<Option>) {
  const [open, setOpen] = useState(false)
  const selected = options.find((option) => option.id === selectedId)
  const text = value.trim()
  const isNew = text !== '' && !options.some(({ name }) => nameKey(name) === nameKey(text))
  const found = findStakeholders(options, text)
  const items: StakeholderOption[] = [...(isNew ? [newHolder] : []), ...found]

  const name = (typed: string) => {
    onChange(typed)
    if (selectedId) onClearExisting()
  }
  // The form opens on this control, and whoever types at once names the holder, before the list has the focus, too.
  const nameByTyping: ComponentProps<typeof Combobox.Trigger>['onKeyDown'] = (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.key.length > 1) return
    if (event.key === ' ' && !open) return
    event.preventDefault()
    event.preventBaseUIHandler()
    setOpen(true)
    name(open ? value + event.key : event.key)
  }

  return (
    <Combobox.Root
      modal
      open={open}
      onOpenChange={setOpen}
      items={items}
      filter={null}
      value={selected ?? null}
      inputValue={value}
      onInputValueChange={(typed, { reason }) => {
        // Opening and picking set the text too; only typing names someone else.
        if (reason === 'input-change') name(typed)
      }}
      onValueChange={(option: StakeholderOption | null) => {
        if (!option) return
        const known = found.find((each) => each.id === option.id)
        if (known) onPickExisting(known)
        else onClearExisting()
      }}
      itemToStringLabel={({ name }: StakeholderOption) => name}
      isItemEqualToValue={(a: StakeholderOption, b: StakeholderOption) => a.id === b.id}
      autoHighlight
    >
      <Combobox.Trigger
        id={id}
        autoFocus={autoFocus}
        onKeyDown={nameByTyping}
        className={cn(
          controlClass,
          'flex h-8 select-none items-center gap-2 pr-2 pl-2.5 text-left data-popup-open:border-ring',
        )}
      >
        {selected && <Icon type={selected.type} />}
        <span className={cn('min-w-0 flex-1 truncate', !value && 'text-muted-foreground')}>
          {value || placeholder}
        </span>
        {selected && <Badge>existing</Badge>}
        <ChevronsUpDown aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      </Combobox.Trigger>
      <Combobox.Portal>
        <Combobox.Positioner sideOffset={4} align="start" className="z-50">
          <Combobox.Popup
            data-overlay
            aria-label="Stakeholders"
            className={cn(
              popupClass,
              'flex max-h-[min(22rem,var(--available-height))] w-(--anchor-width) min-w-72 flex-col',
            )}
          >
            <div className="flex h-9 shrink-0 items-center gap-2 border-b px-3">
              <Search aria-hidden className="size-4 text-muted-foreground" />
              <Combobox.Input
                placeholder="Search or type a new name…"
                aria-label="Search or type a new name"
                className="min-w-0 flex-1 bg-transparent outline-none"
              />
            </div>
            <Combobox.List className="min-h-0 flex-1 overflow-y-auto overscroll-contain p-1">
              {isNew && (
                <Combobox.Item value={newHolder} className={optionClass}>
                  <UserPlus aria-hidden className="text-muted-foreground" />
                  <span className="min-w-0 flex-1 truncate">Add “{text}” as a new stakeholder</span>
                </Combobox.Item>
              )}
              {found.length > 0 ? (
                <Combobox.Group>
                  <Combobox.GroupLabel className={optionLabelClass}>
                    Existing stakeholders
                  </Combobox.GroupLabel>
                  {found.map((option) => (
                    <Combobox.Item key={option.id} value={option} className={optionClass}>
                      <Icon type={option.type} />
                      <span className="min-w-0 flex-1">
                        <span className="block truncate">{option.name}</span>
                        {option.email && (
                          <span className="block truncate text-muted-foreground text-xs">
                            {option.email}
                          </span>
                        )}
                      </span>
                      {option.id === selectedId && (
                        <Check aria-hidden className="size-4 text-primary" />
                      )}
                    </Combobox.Item>
                  ))}
                </Combobox.Group>
              ) : (
                <p className="px-3 py-4 text-center text-muted-foreground">
                  No existing stakeholder matches.
                </p>
              )}
            </Combobox.List>
          </Combobox.Popup>
        </Combobox.Positioner>
      </Combobox.Portal>
    </Combobox.Root>
  )
}
