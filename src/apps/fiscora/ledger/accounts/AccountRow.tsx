import { useDraggable, useDroppable } from '@dnd-kit/core'
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { type AccountNode, subTypeLabel } from '#lib/ledger/accounts.ts'

interface AccountRowProps {
  account: AccountNode
  balance: ReactNode
  isEmpty: boolean
  canMove: boolean
  onOpen?: () => void
  commands: Command[]
}

/** An account in its tree. Dropped on another one of its type, it moves below that. */
export function AccountRow({
  account,
  balance,
  isEmpty,
  canMove,
  onOpen,
  commands,
}: AccountRowProps) {
  const { id, code, name, sub_type, is_active, depth } = account
  const draggable = useDraggable({ id, disabled: !canMove })
  const droppable = useDroppable({ id, disabled: !canMove, data: { kind: 'account' } })
  return (
    <li
      ref={(element) => {
        draggable.setNodeRef(element)
        droppable.setNodeRef(element)
      }}
      {...draggable.listeners}
      className={cn(
        'group/row flex h-9 items-center gap-3 border-t pr-1.5 pl-3 max-sm:gap-2 transition-colors hover:bg-muted has-[>button:focus-visible]:bg-muted',
        draggable.isDragging && 'opacity-50',
        droppable.isOver && !draggable.isDragging && 'bg-primary-tint',
      )}
    >
      <span className="w-14 shrink-0 pl-1 max-sm:w-12 text-muted-foreground text-xs tabular-nums">
        {code}
      </span>
      <button
        type="button"
        disabled={!onOpen}
        onClick={onOpen}
        style={{ paddingLeft: depth * 20 }}
        className="flex h-full min-w-0 flex-1 items-center gap-2 text-left"
      >
        <span className={cn('truncate', !is_active && 'text-muted-foreground')}>{name}</span>
        {!is_active && <Badge tone="outline">Archived</Badge>}
      </button>
      <span className="w-44 shrink-0 truncate text-muted-foreground max-[56rem]:hidden">
        {subTypeLabel(sub_type)}
      </span>
      <span
        className={cn(
          'w-36 shrink-0 text-right tabular-nums max-sm:w-auto',
          isEmpty && 'text-muted-foreground',
        )}
      >
        {balance}
      </span>
      <span className="w-8 shrink-0">
        <CommandMenu label={`Actions for ${name}`} side="left" commands={commands} />
      </span>
    </li>
  )
}
