/*
 * Draws one routing rule as a card: its name and strategy, its channels and priorities, and the
 * people who answer. It keeps no state and changes nothing itself; the switch and the buttons call
 * back to the parent, which does the work. Stored values that have no match any more still show,
 * through fallbacks.
 */
import { Pencil, Trash2, Users } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { capitalize } from '#lib/text.ts'
import { useHelpdeskAgents } from '../records/agents.ts'
import type { RoutingRule } from '../records/rules.ts'
import { conditionsOf, strategies } from './routing.ts'

interface RoutingRuleItemProps {
  rule: RoutingRule
  canManage: boolean
  /**
   * May return a promise. The card doesn't wait for it, so the parent has to deal with its result.
   */
  onToggle: (isActive: boolean) => unknown
  onEdit: () => void
  onDelete: () => unknown
}

export function RoutingRuleItem({
  rule,
  canManage,
  onToggle,
  onEdit,
  onDelete,
}: RoutingRuleItemProps) {
  const { agentOf } = useHelpdeskAgents()
  const { name, conditions, strategy, agent_ids, is_active } = rule
  const { channel, priority } = conditionsOf(conditions)
  // The strategy is plain text in the record, so the lookup can find nothing. The badge then shows
  // the raw text in the primary tone and without an icon.
  const look = strategies[strategy]
  const Icon = look?.icon
  // Names the first three agents in their stored order. An id without a known agent becomes
  // "Unknown" and isn't dropped, so the count of the rest stays right.
  const names = agent_ids.slice(0, 3).map((id) => agentOf(id)?.display_name ?? 'Unknown')
  // Five agents give three names and "+2 more". Two agents give -1, which the check for more than
  // 0 below hides.
  const more = agent_ids.length - 3
  return (
    <Card className="flex items-center gap-4">
      <div className={cn('flex min-w-0 flex-1 flex-col gap-1.5', !is_active && 'opacity-60')}>
        <p className="flex flex-wrap items-center gap-2">
          <span className="wrap-anywhere font-medium">{name}</span>
          <Badge tone={look?.tone ?? 'primary'}>
            {Icon && <Icon aria-hidden className="size-3" />}
            {look?.label ?? strategy}
          </Badge>
          {!is_active && <Badge>Disabled</Badge>}
        </p>
        <p className="flex flex-wrap gap-1">
          {[...channel, ...priority].map((value) => (
            <Badge key={value} tone="outline">
              {capitalize(value)}
            </Badge>
          ))}
          {channel.length + priority.length === 0 && (
            <span className="text-muted-foreground text-xs">All tickets (no conditions)</span>
          )}
        </p>
        <p className="flex items-center gap-1.5 text-muted-foreground text-xs">
          <Users aria-hidden className="size-3.5 shrink-0" />
          <bdi className="min-w-0 truncate">{names.join(', ') || 'Nobody'}</bdi>
          {more > 0 && <span className="shrink-0">+{more} more</span>}
        </p>
      </div>
      {canManage && (
        <>
          <Switch
            aria-label={`${name} is active`}
            checked={is_active}
            onCheckedChange={(next) => void onToggle(next)}
          />
          <IconButton icon={Pencil} label={`Edit ${name}`} variant="ghost" onClick={onEdit} />
          <IconButton icon={Trash2} label={`Delete ${name}`} variant="ghost" onClick={onDelete} />
        </>
      )}
    </Card>
  )
}
