import { ChevronDown, X } from 'lucide-react'
import type { BlockSection } from '#core/blockLibrary/blockConfig.ts'
import { Button } from '#core/ui/Button.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'

interface BulkActionBarProps {
  selectedCount: number
  sections: readonly BlockSection[]
  onClearSelection: () => void
  onEnableAll: () => void
  onDisableAll: () => void
  onMoveToSection: (sectionId: string) => void
  onResetToDefaults: () => void
}

/** What can be done with all selected blocks at once. */
export function BulkActionBar({
  selectedCount,
  sections,
  onClearSelection,
  onEnableAll,
  onDisableAll,
  onMoveToSection,
  onResetToDefaults,
}: BulkActionBarProps) {
  if (selectedCount === 0) return null
  return (
    <div
      role="toolbar"
      aria-label="Selected blocks"
      className="sticky bottom-0 z-10 mx-auto mt-auto flex w-fit animate-appear items-center gap-1 rounded-lg border bg-popover p-1.5 shadow-popover"
    >
      <span aria-live="polite" className="whitespace-nowrap px-2 tabular-nums">
        <strong>{selectedCount}</strong> selected
      </span>
      <Button size="sm" variant="ghost" onClick={onEnableAll}>
        Enable
      </Button>
      <Button size="sm" variant="ghost" onClick={onDisableAll}>
        Disable
      </Button>
      <DropdownMenu
        side="top"
        trigger={
          <Button size="sm" variant="ghost">
            Move to... <ChevronDown aria-hidden />
          </Button>
        }
      >
        {sections.map(({ id, label }) => (
          <MenuItem key={id} onClick={() => onMoveToSection(id)}>
            {label}
          </MenuItem>
        ))}
      </DropdownMenu>
      <Button size="sm" variant="ghost" onClick={onResetToDefaults}>
        Reset
      </Button>
      <IconButton icon={X} size="icon-sm" label="Clear selection" onClick={onClearSelection} />
    </div>
  )
}
