import { cn } from '#core/ui/cn.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import type { FundingRound } from '../records/rounds.ts'

const dots: Record<string, string> = {
  closed: 'bg-success',
  open: 'bg-primary',
  closing: 'bg-warning',
}

interface RoundsTimelineProps {
  rounds: FundingRound[]
  onOpen: (round: FundingRound) => void
}

/** The rounds in the order given, as a line through time. */
export function RoundsTimeline({ rounds, onOpen }: RoundsTimelineProps) {
  const { format } = useEquity()
  const { shortenMoney } = useFigures()

  const figureOf = (round: FundingRound) => {
    if (!isConvertibleRound(round.notes)) {
      return round.post_money_valuation > 0 ? shortenMoney(round.post_money_valuation) : ''
    }
    if (!(round.raised_amount > 0)) return ''
    const cap = round.valuation_cap ? ` · ${shortenMoney(round.valuation_cap)} cap` : ''
    return shortenMoney(round.raised_amount) + cap
  }

  return (
    <ol className="flex overflow-x-auto">
      {rounds.map((round) => (
        <li key={round.id} className="group/round min-w-36 flex-1">
          <button
            type="button"
            onClick={() => onOpen(round)}
            className="block w-full rounded-md pb-2 text-left hover:bg-accent"
          >
            <span className="flex h-6 items-center px-2">
              <span
                title={round.status}
                className={cn('relative size-2.5 rounded-full', dots[round.status] ?? 'bg-input')}
              >
                {round.status === 'open' && (
                  <span className="absolute inset-0 animate-ping rounded-full bg-primary/50" />
                )}
              </span>
              <span className="-mr-2 ml-2 h-px flex-1 bg-border group-last/round:hidden" />
            </span>
            <span className="block truncate px-2 font-medium">
              {round.name} <span className="sr-only">({round.status})</span>
            </span>
            <span className="block truncate px-2 text-xs tabular-nums">{figureOf(round)}</span>
            <span className="block truncate px-2 text-muted-foreground text-xs">
              {round.round_date && format.formatDate(round.round_date)}
            </span>
          </button>
        </li>
      ))}
    </ol>
  )
}
