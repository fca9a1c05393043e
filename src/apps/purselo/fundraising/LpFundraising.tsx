/*
 * Sums up the commitments of the limited partners in figures and a bar, above the register in
 * which those partners are kept. The sums come from the partners in the deal-flow state and are
 * worked out again only when that list changes. Without partners the figures are left out and the
 * register stands alone.
 */
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { Legend, StackedBar } from '#core/ui/Bar.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted } from '#core/ui/notation.ts'
import { exactSum } from '#lib/number.ts'
import { useMillions } from '../parts/money.tsx'
import { partnerStages } from '../records/choices.ts'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { LimitedPartner } from '../records/records.ts'
import { partners as register } from './partners.tsx'

/**
 * Adds up what was promised, not what was hoped for. An empty list goes in for a stage that nobody
 * is in.
 */
const promised = (partners: readonly LimitedPartner[]) =>
  exactSum(partners.map(({ actualCommitment }) => actualCommitment))

/** The fund's own round: which partners have promised how much. */
export default function LpFundraising() {
  const { workspaceId, canEdit, partners } = useDealFlowState()
  const { millions, whole } = useMillions()
  // Partners are grouped by stage once, and both `signed` and `byStage` read from that map. `all`
  // counts every partner whatever the stage, so it includes what is signed.
  const { hoped, all, signed, byStage } = useMemo(() => {
    const stages = Map.groupBy(partners, ({ stage }) => stage)
    return {
      hoped: exactSum(partners.map(({ targetCommitment }) => targetCommitment)),
      all: promised(partners),
      signed: promised(stages.get('closed') ?? []),
      byStage: Object.entries(partnerStages).map(([id, { label }]) => {
        // `Map.groupBy` makes no entry for a stage without partners, hence the fallback to an
        // empty list.
        const value = promised(stages.get(id) ?? [])
        return { id, label, value }
      }),
    }
  }, [partners])
  // Stages with nothing promised are dropped, so the bar and its legend name the same parts.
  const parts = byStage
    .filter(({ value }) => value > 0)
    .map((part) => ({ ...part, text: millions(part.value) }))
  // The share is shown only when something was hoped for, which avoids dividing by zero: 10
  // promised of 40 hoped for gives 25%. The bar likewise needs a promised total above zero.
  return (
    <>
      {partners.length > 0 && (
        <>
          <FigureRow>
            <Figure
              label="Hoped for"
              value={millions(hoped)}
              exact={whole(hoped)}
              detail={counted(partners.length, 'limited partner')}
            />
            <Figure
              label="Promised"
              value={millions(all)}
              exact={whole(all)}
              detail={hoped > 0 ? `${Math.round((all / hoped) * 100)}% of what was hoped for` : ''}
            />
            <Figure label="Signed" value={millions(signed)} exact={whole(signed)} detail="Closed" />
          </FigureRow>
          {all > 0 && (
            <div className="flex flex-col gap-2">
              <StackedBar label="Promised by stage" parts={parts} />
              <Legend parts={parts} />
            </div>
          )}
        </>
      )}
      <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
    </>
  )
}
