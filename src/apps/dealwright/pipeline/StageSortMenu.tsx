/*
 * Puts a button in a stage's head that opens the sort orders and reports the pick through
 * `onSort`, while the order itself stays with the caller.
 */
import { ArrowDownWideNarrow } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuChoice } from '#core/ui/Menu.tsx'
import { type StageSort, stageSorts } from '#lib/deals/board.ts'

interface StageSortMenuProps {
  stage: string
  sort: StageSort
  onSort: (sort: StageSort) => void
}

/** In a stage's head: in which order its deals stand. It stays in sight where somebody chose one. */
export function StageSortMenu({ stage, sort, onSort }: StageSortMenuProps) {
  // In the default order the button is transparent, not removed, so the keyboard still reaches it.
  // Focus, hovering over the column or an open menu brings it back.
  const isSorted = sort !== 'default'
  return (
    <DropdownMenu
      align="end"
      trigger={
        <IconButton
          icon={ArrowDownWideNarrow}
          size="icon-sm"
          label={`Sort ${stage}`}
          className={cn(
            isSorted
              ? 'text-primary'
              : 'text-muted-foreground opacity-0 focus-visible:opacity-100 group-hover/column:opacity-100 data-popup-open:opacity-100',
          )}
        />
      }
    >
      <MenuChoice value={sort} onValueChange={onSort} options={[...stageSorts]} />
    </DropdownMenu>
  )
}
