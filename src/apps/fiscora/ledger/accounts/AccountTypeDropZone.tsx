import { useDroppable } from '@dnd-kit/core'
import { ChevronRight } from 'lucide-react'
import { cn } from '#core/ui/cn.ts'
import type { AccountType } from '#lib/ledger/accounts.ts'
import type { accountTypeLooks } from './accountTypeLooks.ts'

interface AccountTypeDropZoneProps {
  type: AccountType
  look: (typeof accountTypeLooks)[AccountType]
  count: number
  isExpanded: boolean
  onToggle: () => void
  totalLabel: string
}

/** The heading of a type's accounts. One that is dropped here moves to the top of its type. */
export function AccountTypeDropZone({
  type,
  look: { label, icon: Icon, iconColor, textColor, tileColor },
  count,
  isExpanded,
  onToggle,
  totalLabel,
}: AccountTypeDropZoneProps) {
  const { setNodeRef, isOver, active } = useDroppable({
    id: `drop-root-${type}`,
    data: { kind: 'root', account_type: type },
  })
  return (
    <button
      ref={setNodeRef}
      type="button"
      aria-expanded={isExpanded}
      onClick={onToggle}
      className={cn(
        'flex h-11 w-full items-center gap-2.5 px-3 text-left transition-colors hover:bg-muted',
        isOver && active && 'bg-primary-tint ring-2 ring-primary ring-inset',
      )}
    >
      <ChevronRight
        aria-hidden
        className={cn(
          'size-4 text-muted-foreground transition-transform duration-160',
          isExpanded && 'rotate-90',
        )}
      />
      <span className={cn('grid size-6 place-items-center rounded-md', tileColor)}>
        <Icon aria-hidden className={cn('size-3.5', iconColor)} />
      </span>
      <span className="font-semibold text-xs uppercase tracking-wide">{label}</span>
      <span className="text-muted-foreground text-xs">({count})</span>
      <span className={cn('ml-auto pr-[2.375rem] font-semibold tabular-nums', textColor)}>
        {totalLabel}
      </span>
    </button>
  )
}
