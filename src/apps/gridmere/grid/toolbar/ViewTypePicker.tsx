import { Check, ChevronDown, Table2 } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Icon } from '#core/ui/icon.ts'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { sheetParts } from '../../workbook/sheetParts.ts'

interface ViewTypeEntry {
  type: string
  icon: Icon
  label: string
  description: string
}

export const viewTypes = (): ViewTypeEntry[] => [
  { type: 'table', icon: Table2, label: 'Table', description: 'Rows and columns' },
  ...sheetParts.views,
]

interface ViewTypePickerProps {
  value: string
  onChange: (type: string) => void
  compact?: boolean
}

/** How the rows are looked at: as a table, a board, a calendar. */
export function ViewTypePicker({ value, onChange, compact }: ViewTypePickerProps) {
  const entries = viewTypes()
  const current = entries.find(({ type }) => type === value) ?? entries[0]!
  if (!compact) {
    return (
      <div className="grid grid-cols-5 gap-2">
        {entries.map(({ type, icon: Icon, label }) => (
          <button
            key={type}
            type="button"
            aria-pressed={type === current.type}
            onClick={() => onChange(type)}
            className={cn(
              'grid justify-items-center gap-1 rounded-md border p-2 text-xs hover:bg-accent',
              type === current.type && 'border-primary bg-selected',
            )}
          >
            <Icon aria-hidden className="size-4" /> {label}
          </button>
        ))}
      </div>
    )
  }
  return (
    <DropdownMenu
      trigger={
        <Button variant="ghost" size="sm" aria-label={`View as ${current.label}`}>
          <current.icon aria-hidden /> {current.label} <ChevronDown aria-hidden />
        </Button>
      }
    >
      {entries.map(({ type, icon: Icon, label, description }) => (
        <MenuItem key={type} icon={Icon} onClick={() => onChange(type)}>
          <span className="flex items-center gap-2">
            <span>
              {label}
              <span className="block text-muted-foreground text-xs">{description}</span>
            </span>
            {type === current.type && <Check aria-hidden className="ml-auto size-4" />}
          </span>
        </MenuItem>
      ))}
    </DropdownMenu>
  )
}
