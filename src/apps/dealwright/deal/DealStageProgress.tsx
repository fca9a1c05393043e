/*
 * Draws a deal's stages as a row of buttons, each with a coloured bar and a name. A press hands
 * the deal and the pressed stage's id to the move function; without the right to edit, the buttons
 * are disabled and just name their stages.
 */
import { cn } from '#core/ui/cn.ts'
import type { Deal, Stage } from '#lib/deals/deal.ts'
import { useStageMove } from '../parts/useStageMove.ts'
import { useCrm } from '../records/crm.ts'

interface DealStageProgressProps {
  deal: Deal
  stages: readonly Stage[]
}

/** How far a deal is; a press on a stage moves it there. */
export function DealStageProgress({ deal, stages }: DealStageProgressProps) {
  const { canEdit } = useCrm()
  const move = useStageMove()
  // Its `order` decides which bars are faded: with orders 0 to 3 and the deal at 1, stages 2 and 3
  // are faded while 0 and 1 stay full. If no stage matches, 0 is used instead, and every stage
  // from order 0 up is faded.
  const current = stages.find(({ id }) => id === deal.stageId)
  return (
    <div className="flex gap-1">
      {stages.map(({ id, name, color, order }) => {
        const isCurrent = id === deal.stageId
        return (
          <button
            key={id}
            type="button"
            disabled={!canEdit}
            title={canEdit ? `Move to ${name}` : name}
            aria-label={canEdit ? `Move to ${name}` : name}
            aria-current={isCurrent ? 'step' : undefined}
            onClick={() => move(deal, id)}
            className="group flex min-w-0 flex-1 flex-col gap-1 py-1 text-left"
          >
            <span
              className={cn(
                'h-1.5 rounded-full transition-[height] group-enabled:group-hover:h-2',
                !isCurrent && order >= (current?.order ?? 0) && 'opacity-25',
              )}
              style={{ background: color }}
            />
            <span
              className={cn(
                'truncate text-2xs text-muted-foreground',
                isCurrent && 'font-semibold text-foreground',
              )}
            >
              {name}
            </span>
          </button>
        )
      })}
    </div>
  )
}
