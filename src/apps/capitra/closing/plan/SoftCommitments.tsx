/*
 * Lists the investors who are near a commitment, each with the next action to take. They come from
 * two stages of the shared fundraise state, and whoever has a committed amount is left out. Each
 * one shown goes through computeRelationshipHealth for its nextAction, and nothing is written
 * back.
 */
import { Handshake } from 'lucide-react'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { InvestorRow } from '../../parts/InvestorRow.tsx'
import { StageBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { computeRelationshipHealth } from '../../relations/health/computeRelationshipHealth.ts'

/** Who is close to a promise, and what to do next about each. */
export function SoftCommitments() {
  const { investorsByStage, now } = useFundraiseState()
  const { short } = useMoney()
  const { shortDay } = useNotation()
  // Term sheets go first, so they keep their place when the list is cut at ten: eight term sheets
  // and five in diligence show all eight and two of the five. A committed amount of 0 counts as
  // none.
  const close = [...investorsByStage.term_sheet, ...investorsByStage.due_diligence].filter(
    ({ committedAmount }) => !committedAmount,
  )
  return (
    <Panel title="Close to a promise">
      {close.length === 0 ? (
        <EmptyHint
          icon={Handshake}
          title="Nobody is in between"
          hint="Investors in diligence or with a term sheet stand here until they commit."
        />
      ) : (
        <ul className="flex flex-col">
          {close.slice(0, 10).map((investor) => {
            // One known end is enough for a range: with just a maximum, the lower end is written
            // as zero.
            const { checkSizeMin, checkSizeMax, nextFollowUpDate } = investor
            const { nextAction } = computeRelationshipHealth(investor, now)
            return (
              <InvestorRow
                key={investor.id}
                investor={investor}
                detail={[nextAction, nextFollowUpDate && shortDay(nextFollowUpDate)]
                  .filter(Boolean)
                  .join(' · ')}
              >
                <span className="text-xs tabular-nums">
                  {(checkSizeMin || checkSizeMax) &&
                    `${short(checkSizeMin ?? 0)}-${short(checkSizeMax ?? 0)}`}
                </span>
                <StageBadge stage={investor.stage} />
              </InvestorRow>
            )
          })}
        </ul>
      )}
    </Panel>
  )
}
