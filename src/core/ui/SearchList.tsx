import { Command } from 'cmdk'
import { Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { optionClass, optionLabelClass } from '#core/ui/popupClass.ts'

interface SearchListItem {
  key: string
  onChoose: () => void
  children: ReactNode
}

interface SearchListProps {
  search: string
  onSearch: (text: string) => void
  placeholder: string
  groups: { label?: string; items: SearchListItem[] }[]
  empty: ReactNode
}

/** What a popover offers to choose from, with a search above it. Whoever shows it does the finding. */
export function SearchList({ search, onSearch, placeholder, groups, empty }: SearchListProps) {
  const isEmpty = groups.every(({ items }) => items.length === 0)
  return (
    <Command shouldFilter={false} label={placeholder} loop>
      <div className="flex h-9 items-center gap-2 border-b px-3">
        <Search aria-hidden className="size-4 shrink-0 text-muted-foreground" />
        <Command.Input
          autoFocus
          value={search}
          onValueChange={onSearch}
          placeholder={placeholder}
          className="min-w-0 flex-1 bg-transparent outline-none"
        />
      </div>
      <Command.List className="max-h-72 overflow-y-auto overscroll-contain p-1">
        {isEmpty && <p className="px-3 py-6 text-center text-muted-foreground">{empty}</p>}
        {groups.map(
          ({ label, items }, i) =>
            items.length > 0 && (
              <Command.Group
                key={label ?? i}
                heading={label && <div className={cn(optionLabelClass, 'uppercase')}>{label}</div>}
              >
                {items.map(({ key, onChoose, children }) => (
                  <Command.Item
                    key={key}
                    value={key}
                    onSelect={onChoose}
                    // Its items always carry `data-disabled`, also as "false".
                    className={cn(optionClass, 'opacity-100! data-[selected=true]:bg-accent')}
                  >
                    {children}
                  </Command.Item>
                ))}
              </Command.Group>
            ),
        )}
      </Command.List>
    </Command>
  )
}
