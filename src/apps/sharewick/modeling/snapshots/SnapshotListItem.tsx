/*
 * Draws one entry of the snapshot list: an icon and badge for the trigger, the label, the
 * description, a line of figures and the command buttons. It keeps no state; the parent decides
 * what is highlighted and supplies the commands, and the entry hands its element back through
 * register so that the parent can scroll to it.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { CapTableSnapshot } from '../../records/snapshots.ts'
import { dataOf } from './compareSnapshots.ts'
import { captureTime, triggerLook } from './snapshotWords.ts'

interface SnapshotListItemProps {
  snapshot: CapTableSnapshot
  /**
   * Last among the entries shown, which depends on the filter. The others draw a line down towards
   * the next entry.
   */
  isLast: boolean
  /** One side of the comparison. */
  isCompared: boolean
  /** The one that the user was just led to. */
  isFocused: boolean
  /**
   * Drawn in this order as icon buttons. Their ids serve as React keys, so they must differ within
   * one entry.
   */
  commands: Command[]
  /** Lets the screen scroll to the entry. */
  register: (id: string, element: HTMLElement | null) => void
}

export function SnapshotListItem({
  snapshot,
  isLast,
  isCompared,
  isFocused,
  commands,
  register,
}: SnapshotListItemProps) {
  const { format } = useEquity()
  const { id, label, description, trigger_type: trigger, created_at: takenAt } = snapshot
  // Stored data may lack either field; the entry then reads as zero holders and zero shares.
  const { shareholders = [], totalShares = 0 } = dataOf(snapshot)
  // Whoever has sold everything stays on record with none.
  const holders = shareholders.filter(({ shares }) => shares > 0).length
  // Shares of 600, 400 and 0 give two holders above, while the shares figure is the stored total
  // and is not added up from the list.
  const { icon: Icon, tile, label: why } = triggerLook(trigger)
  return (
    <li
      ref={(element) => register(id, element)}
      className={cn(
        'group/entry relative flex gap-3 rounded-lg p-2',
        isCompared && 'bg-primary-tint',
        isFocused && 'animate-pulse ring-2 ring-ring',
      )}
    >
      {!isLast && <span aria-hidden className="absolute top-10 -bottom-2 left-6 w-px bg-border" />}
      <span
        title={why}
        className={cn(
          'relative flex size-8 shrink-0 items-center justify-center rounded-full',
          tile,
        )}
      >
        <Icon aria-hidden className="size-4" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex min-h-7 items-center gap-2">
          <span title={label} className="truncate font-medium">
            {label}
          </span>
          <Badge tone="outline">{why}</Badge>
        </p>
        {description && <p className="line-clamp-2">{description}</p>}
        <p className="text-muted-foreground text-xs">
          {captureTime(takenAt)} · {format.formatNumber(holders)} holders ·{' '}
          {format.formatNumber(totalShares)} shares
        </p>
        <span className="absolute top-2 right-2 flex rounded-md bg-popover not-group-hover/entry:out-of-sight pointer-coarse:static pointer-coarse:-ml-1.5 pointer-coarse:bg-transparent pointer-coarse:shadow-none shadow-raised transition-opacity">
          {commands.map((command) => (
            <CommandButton key={command.id} command={command} size="icon-sm" />
          ))}
        </span>
      </div>
    </li>
  )
}
