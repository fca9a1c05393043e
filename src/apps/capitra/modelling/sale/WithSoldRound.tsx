/*
 * Hands its children the company as sold after the round, or explains why there is none.
 * WithEquity provides the equity first, and the inner component then lets useSoldRound add the
 * round, as that hook needs an equity to start from. Without a result, one of three empty states
 * appears: shares already issued, another currency, or a round that lacks its terms.
 */
import { BadgeDollarSign } from 'lucide-react'
import type { ReactNode } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useDesk } from '../../frame/desk.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { WithEquity } from '../equity/WithEquity.tsx'
import { isIssued } from './isIssued.ts'
import { useSoldRound } from './useSoldRound.ts'

type SoldRound = NonNullable<ReturnType<typeof useSoldRound>>

interface WithSoldRoundProps {
  children: (sold: SoldRound, equity: RoundEquity) => ReactNode
}

/** For what a sale brings after the round: it needs the round's money and valuation. */
export const WithSoldRound = ({ children }: WithSoldRoundProps) => (
  <WithEquity>{(equity) => <Sold equity={equity}>{children}</Sold>}</WithEquity>
)

function Sold({ equity, children }: WithSoldRoundProps & { equity: RoundEquity }) {
  const { activeRound, canEdit } = useFundraiseState()
  const { ask } = useDesk()
  const sold = useSoldRound(equity)
  const { open } = useFrame()
  if (sold) return children(sold, equity)
  // useSoldRound returns undefined without a reason, so its tests are repeated here in the same
  // order. A new condition there needs its own message here, or it ends in the request for a
  // valuation below.
  const reason = isIssued(activeRound, equity.capital)
    ? {
        title: 'This round is in your cap table',
        description: 'What a sale brings everybody now is worked out under Waterfall.',
      }
    : activeRound.currency !== equity.currency && {
        title: 'The round is in another currency',
        description: `This round is in ${activeRound.currency}, your cap table in ${equity.currency}. What a sale pays without the round stands under Waterfall.`,
      }
  if (reason) {
    return (
      <EmptyState
        icon={BadgeDollarSign}
        {...reason}
        actionLabel="Open the waterfall"
        onAction={() => open('simulator/waterfall')}
        className="m-auto"
      />
    )
  }
  // Reached when the target or the pre-money valuation isn't above zero, or when afterRound gives
  // nothing. Readers who can't edit get no label for the action.
  return (
    <EmptyState
      icon={BadgeDollarSign}
      title="The round needs a valuation"
      description="With its target and pre-money valuation, every return here is worked out."
      actionLabel={canEdit ? 'Enter the terms' : undefined}
      onAction={() => ask({ kind: 'round', round: activeRound })}
      className="m-auto"
    />
  )
}
