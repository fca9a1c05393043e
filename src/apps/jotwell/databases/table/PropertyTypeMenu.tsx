import { Check } from 'lucide-react'
import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Input } from '#core/ui/Input.tsx'
import { iconOfType } from '#core/ui/propertyIcons.ts'
import { propertyTypes } from '#lib/databases/propertyTypes.ts'

interface PropertyTypeMenuProps {
  selectedType?: string
  onSelect: (type: string) => void
  showSearch?: boolean
  autoFocus?: boolean
}

/** The types that a person can give a column, in the order of the menu. */
export const choosableTypes = Object.entries(propertyTypes).filter(([type]) => type !== 'title')

export function PropertyTypeMenu({
  selectedType,
  onSelect,
  showSearch = true,
  autoFocus = true,
}: PropertyTypeMenuProps) {
  const [search, setSearch] = useState('')
  const wanted = search.trim().toLowerCase()
  const found = choosableTypes.filter(([, { label }]) => label.toLowerCase().includes(wanted))
  return (
    <div className="w-52">
      {showSearch && (
        <Input
          autoFocus={autoFocus}
          aria-label="Search for a property type"
          placeholder="Search for a property type..."
          value={search}
          onValueChange={setSearch}
          onKeyDown={(event) => {
            // The menu around it would take letters and arrows for itself.
            if (event.key !== 'Escape' && event.key !== 'Tab') event.stopPropagation()
            if (event.key === 'Enter' && found[0]) onSelect(found[0][0])
          }}
          className="mb-1 w-full"
        />
      )}
      <ul aria-label="Property types">
        {found.map(([type, { label }]) => {
          const Icon = iconOfType(type)
          const isSelected = type === selectedType
          return (
            <li key={type}>
              <button
                type="button"
                aria-pressed={isSelected}
                onClick={() => onSelect(type)}
                className={cn(
                  'flex h-7.5 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-accent',
                  isSelected && 'font-medium',
                )}
              >
                <Icon aria-hidden className="size-4 text-muted-foreground" />
                <span className="flex-1">{label}</span>
                {isSelected && <Check aria-hidden className="size-4 text-primary" />}
              </button>
            </li>
          )
        })}
      </ul>
      {found.length === 0 && (
        <p className="px-2 py-1.5 text-muted-foreground">No property types found</p>
      )}
    </div>
  )
}
