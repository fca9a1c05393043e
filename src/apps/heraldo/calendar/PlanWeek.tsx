import { Ellipsis, TriangleAlert } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { writeTime } from '#core/ui/notation.ts'
import type { PlannedSend } from './plannedSends.ts'

interface PlanWeekProps {
  week: readonly Date[]
  plans: readonly PlannedSend[]
  commandsOf?: (plan: PlannedSend) => Command[]
}

/** Seven days by the reader's own clock, side by side where there is room. */
export function PlanWeek({ week, plans, commandsOf }: PlanWeekProps) {
  const today = new Date().toDateString()
  return (
    <div className="@container min-h-0 flex-1 overflow-y-auto">
      <div className="grid grid-cols-1 @3xl:min-h-full @3xl:grid-cols-7 gap-2">
        {week.map((day) => {
          const own = plans.filter(
            (plan) => new Date(plan.scheduled_at).toDateString() === day.toDateString(),
          )
          return (
            <section
              key={day.toISOString()}
              aria-label={day.toDateString()}
              className={cn(
                'flex min-w-0 flex-col gap-2 rounded-lg border p-2',
                day.toDateString() === today && 'bg-primary-tint',
              )}
            >
              <h2 className="text-muted-foreground text-xs">
                {day.toLocaleDateString('en-US', { weekday: 'short' })} {day.getDate()}
              </h2>
              {own.length === 0 && <p className="text-muted-foreground text-xs">No sends</p>}
              {own.map((plan) => (
                <PlanChip key={plan.id} plan={plan} commands={commandsOf?.(plan)} />
              ))}
            </section>
          )
        })}
      </div>
    </div>
  )
}

function PlanChip({ plan, commands }: { plan: PlannedSend; commands: Command[] | undefined }) {
  const { open } = useFrame()
  const { campaign_id, campaign_name, conflict, scheduled_at, status } = plan
  return (
    <div
      title={conflict ?? undefined}
      className={cn(
        'rounded-md border bg-card p-2 text-xs',
        conflict && 'border-warning',
        status === 'cancelled' && 'opacity-50',
      )}
    >
      <div className="flex items-start justify-between gap-1">
        <button
          type="button"
          disabled={!campaign_id}
          className="min-w-0 truncate text-left font-medium enabled:hover:underline"
          onClick={() => open(`campaign/${campaign_id}`)}
        >
          {campaign_name}
        </button>
        {commands && (
          <DropdownMenu
            align="end"
            trigger={
              <IconButton
                icon={Ellipsis}
                label={`Actions for ${campaign_name}`}
                variant="ghost"
                size="icon-sm"
                className="-mt-1.5 -mr-1.5"
              />
            }
          >
            {commands.map((command) => (
              <CommandItem key={command.id} command={command} />
            ))}
          </DropdownMenu>
        )}
      </div>
      <p className="text-muted-foreground">{writeTime(scheduled_at)}</p>
      {conflict && (
        <Badge tone="warning">
          <TriangleAlert aria-hidden className="size-3" /> Conflict
        </Badge>
      )}
    </div>
  )
}
