/*
 * Lists deals as buttons with title, value, stage, state and expected closing day. The deals come
 * from the caller in the order they are shown; useCrm adds the stages, useMoney writes the amounts
 * and useDesk opens the pressed one.
 */
import { writeShortDay } from '#core/ui/notation.ts'
import type { Deal } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { useDesk } from './desk.ts'
import { useMoney } from './money.ts'
import { StageMark } from './StageMark.tsx'

/**
 * The text in empty replaces the whole list when there are no deals.
 */
interface DealRowsProps {
  deals: readonly Deal[]
  empty: string
  /** Makes room for the deal. */
  onOpen?: () => void
}

/** Some deals below each other; a press opens one. */
export function DealRows({ deals, empty, onOpen }: DealRowsProps) {
  // Searches allStages and not just the active pipeline's stages, since a listed deal may belong
  // to another pipeline.
  const { allStages } = useCrm()
  const { openDeal } = useDesk()
  const money = useMoney()
  if (deals.length === 0) return <p className="text-muted-foreground">{empty}</p>
  // An open deal shows its probability, a closed one its result instead. An outcome that is
  // neither open nor won is written as Lost.
  return (
    <ul className="flex flex-col gap-1">
      {deals.map((deal) => (
        <li key={deal.id}>
          <button
            type="button"
            onClick={() => {
              // Comes first, so the caller can close what it shows before the deal appears.
              onOpen?.()
              openDeal(deal.id)
            }}
            className="flex min-h-11 w-full flex-col justify-center rounded-md border px-2.5 py-1.5 text-left hover:bg-accent"
          >
            <span className="flex items-baseline gap-2">
              <span className="min-w-0 flex-1 truncate font-medium">{deal.title}</span>
              <span className="tabular-nums">{money(deal.value, deal.currency)}</span>
            </span>
            <span className="flex items-center gap-3 text-muted-foreground text-xs">
              <StageMark stage={allStages.find(({ id }) => id === deal.stageId)} />
              {deal.outcome === 'open' ? (
                <span>{deal.probability}%</span>
              ) : (
                <span className={deal.outcome === 'won' ? 'text-success' : 'text-destructive'}>
                  {deal.outcome === 'won' ? 'Won' : 'Lost'}
                </span>
              )}
              <span className="ml-auto">{writeShortDay(deal.expectedCloseDate)}</span>
            </span>
          </button>
        </li>
      ))}
    </ul>
  )
}
