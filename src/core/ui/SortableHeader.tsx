import { ArrowDown, ArrowUp, ChevronsUpDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from './cn.ts'
import type { SortDirection } from './sortRows.ts'

interface SortableHeaderProps<Key extends string> {
  label: string
  sortKey: Key
  currentSort: string | undefined
  currentDir: SortDirection
  onSort: (key: Key) => void
  icon?: ReactNode
  className?: string
}

export function SortableHeader<Key extends string>({
  label,
  sortKey,
  currentSort,
  currentDir,
  onSort,
  icon,
  className,
}: SortableHeaderProps<Key>) {
  const active = currentSort === sortKey
  const Arrow = active ? (currentDir === 'asc' ? ArrowUp : ArrowDown) : ChevronsUpDown
  return (
    <button
      type="button"
      onClick={() => onSort(sortKey)}
      className={cn(
        'group/sort inline-flex h-7 min-w-6 max-w-full align-middle items-center gap-1 rounded-sm font-medium text-2xs uppercase tracking-wide',
        active ? 'text-primary' : 'text-muted-foreground hover:text-foreground',
        className,
      )}
    >
      {icon}
      <span className="truncate">{label}</span>
      <Arrow
        aria-hidden
        className={cn(
          'size-3 shrink-0',
          !active && 'opacity-0 group-hover/sort:opacity-100 group-focus-visible/sort:opacity-100',
        )}
      />
    </button>
  )
}
