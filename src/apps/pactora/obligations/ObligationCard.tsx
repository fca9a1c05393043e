/*
 * Shows one obligation with its type, priority, contract and due date, and a menu for those who
 * may change it. What can be done depends on the handlers passed in: the card saves nothing itself
 * and only reports the choice. The day decides its look, with a warning border and ink for what is
 * due soon and red text for what is late, while finished obligations get neither.
 */
import {
  CircleCheck,
  CircleSlash,
  Clock,
  Ellipsis,
  Pencil,
  Play,
  Sparkles,
  Trash2,
} from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { daysBetween, localToday } from '#lib/day.ts'
import { ContractPriorityBadge } from '../parts/looks.tsx'
import {
  isDone,
  isDueSoon,
  isPast,
  type ObligationStatus,
  obligationStatuses,
  obligationType,
} from './obligationStates.ts'
import type { ListedObligation } from './obligations.ts'

/**
 * The order is that of the menu. Overdue isn't offered, as it comes from the date passing and has
 * no verb to show.
 */
const targets = [
  ['upcoming', Clock],
  ['in_progress', Play],
  ['completed', CircleCheck],
  ['waived', CircleSlash],
] as const

interface ObligationCardProps {
  obligation: ListedObligation
  /** Missing for readers who may only look. */
  onMoveToStatus?: (id: string, status: ObligationStatus) => void
  /**
   * Reachable only through the menu, which needs onMoveToStatus to appear; the same goes for
   * onEdit.
   */
  onDelete?: (id: string) => void
  onEdit?: () => void
  /** Opens the contract. */
  onOpen?: () => void
}

export function ObligationCard({
  obligation,
  onMoveToStatus,
  onDelete,
  onEdit,
  onOpen,
}: ObligationCardProps) {
  const { day } = useNotation()
  // The contract's title shows only where the row carries its contract, and as a button only where
  // onOpen is given too.
  const { id, title, description, status, due_date, priority, ai_extracted, contract } = obligation
  const today = localToday()
  // Soon and late can't both hold, since one needs a due date from today on and the other a date
  // before today. Completed and waived obligations are neither, whatever their date.
  const isSoon = isDueSoon(obligation, today) && !isDone(obligation)
  // Goes by the date and not by the stored status, so an obligation in progress also turns late
  // once its day has passed.
  const isLate = isPast(obligation, today) && !isDone(obligation)
  // Shown only when the obligation is late, which makes it at least 1 there: due yesterday reads
  // "Overdue by 1 day", three days ago "Overdue by 3 days". The 0 for a missing date is never
  // seen, as the whole line is left out then.
  const late = due_date ? daysBetween(due_date, today) : 0
  // Types that aren't known get the icon and label of custom, so there is something to draw in any
  // case.
  const { icon: TypeIcon, label } = obligationType(obligation.obligation_type)
  return (
    <Card className={cn('flex h-full flex-col gap-2.5', isSoon && 'border-warning')}>
      <div className="flex items-start gap-2">
        <TypeIcon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium" title={title}>
            {title}
          </p>
          {contract &&
            (onOpen ? (
              <button
                type="button"
                onClick={onOpen}
                className="max-w-full truncate rounded-sm text-left text-muted-foreground text-xs hover:text-foreground hover:underline max-sm:min-h-6"
              >
                {contract.title}
              </button>
            ) : (
              <p className="truncate text-muted-foreground text-xs">{contract.title}</p>
            ))}
        </div>
        {onMoveToStatus && (
          <DropdownMenu
            align="end"
            trigger={<IconButton icon={Ellipsis} size="icon-sm" label={`More for ${title}`} />}
          >
            {targets
              .filter(([target]) => target !== status)
              .map(([target, TargetIcon]) => (
                <MenuItem key={target} icon={TargetIcon} onClick={() => onMoveToStatus(id, target)}>
                  {obligationStatuses[target].verb}
                </MenuItem>
              ))}
            <MenuSeparator />
            <MenuItem icon={Pencil} onClick={onEdit}>
              Edit
            </MenuItem>
            <MenuItem icon={Trash2} destructive onClick={() => onDelete?.(id)}>
              Delete
            </MenuItem>
          </DropdownMenu>
        )}
      </div>
      {description && (
        <p className="wrap-anywhere line-clamp-2 text-muted-foreground">{description}</p>
      )}
      <div className="flex flex-wrap gap-1.5">
        <ContractPriorityBadge priority={priority} />
        <Badge tone="outline">{label}</Badge>
        {ai_extracted && (
          <Badge tone="primary">
            <Sparkles aria-hidden className="size-3" /> AI
          </Badge>
        )}
      </div>
      {due_date && (
        <p
          className={cn(
            'mt-auto text-xs',
            isLate
              ? 'font-semibold text-destructive'
              : isSoon
                ? 'text-warning'
                : 'text-muted-foreground',
          )}
        >
          {isLate ? `Overdue by ${late} ${late === 1 ? 'day' : 'days'}` : day(due_date)}
        </p>
      )}
    </Card>
  )
}
