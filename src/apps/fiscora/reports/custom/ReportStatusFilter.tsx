import { ChevronDown } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { DropdownMenu, MenuCheckItem } from '#core/ui/Menu.tsx'

interface ReportStatusFilterProps {
  options: readonly { value: string; label: string }[]
  selected: readonly string[]
  onChange: (selected: string[]) => void
}

export function ReportStatusFilter({ options, selected, onChange }: ReportStatusFilterProps) {
  const chosen = options.filter(({ value }) => selected.includes(value))
  const caption =
    chosen.length === 0 || chosen.length === options.length
      ? 'All statuses'
      : chosen.length <= 2
        ? chosen.map(({ label }) => label).join(', ')
        : `${chosen.length} statuses`
  return (
    <DropdownMenu
      trigger={
        <Button variant="outline" aria-label="Filter statuses" className="justify-between">
          <span className="truncate">{caption}</span>
          <ChevronDown aria-hidden />
        </Button>
      }
    >
      {options.map(({ value, label }) => (
        <MenuCheckItem
          key={value}
          checked={selected.includes(value)}
          onCheckedChange={(isOn) =>
            onChange(isOn ? [...selected, value] : selected.filter((each) => each !== value))
          }
        >
          {label}
        </MenuCheckItem>
      ))}
    </DropdownMenu>
  )
}
