/*
 * Puts five figures about the whole portfolio above the register of its holdings. The sums and the
 * yearly return come from the holdings in the shared state, while the table below reads its rows
 * through the register for the same workspace. Opening a row sets the shared `opened` state to
 * that holding. Without holdings the figures are left out and the register stands alone.
 */
import { useMemo } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted, useNotation } from '#core/ui/notation.ts'
import { useMillions } from '../parts/money.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import { holdings as register } from './holdings.tsx'
import { portfolioSums, yearlyReturn } from './worth.ts'

/** What the fund holds, and what that is worth. */
export default function Portfolio() {
  const { workspaceId, canEdit, open, holdings, today } = useDealFlowState()
  const { millions, whole } = useMillions()
  const { figure } = useNotation()
  // Exits count in the multiple but not in the worth: 3M paid, 4M held and 2M returned make (4 +
  // 2) / 3 = 2x.
  const { invested, worth, returned, multiple, atCost } = useMemo(
    () => portfolioSums(holdings),
    [holdings],
  )
  // Depends on the day as well, because what is still held counts as if it were paid out today.
  const yearly = useMemo(() => yearlyReturn(holdings, today), [holdings, today])
  const watched = holdings.filter(({ status }) => status === 'watch' || status === 'at_risk').length
  return (
    <>
      {holdings.length > 0 && (
        <FigureRow>
          <Figure
            label="Invested"
            value={millions(invested)}
            exact={whole(invested)}
            detail={counted(holdings.length, 'holding')}
          />
          <Figure
            label="Worth today"
            value={millions(worth)}
            exact={whole(worth)}
            detail={atCost > 0 ? `${counted(atCost, 'holding')} at cost` : 'All valued'}
          />
          <Figure
            label="Multiple"
            value={multiple === undefined ? '—' : `${figure(multiple, 1)}x`}
            detail={returned > 0 ? `With ${millions(returned)} from exits` : 'Of what was paid'}
          />
          <Figure
            label="IRR"
            value={yearly === undefined ? '—' : `${figure(yearly, 1)}%`}
            detail={yearly === undefined ? 'After a year, with all dates' : 'A year, before costs'}
          />
          <Figure label="To watch" value={figure(watched)} detail="On watch or at risk" />
        </FigureRow>
      )}
      <RegisterView
        register={register}
        scopeId={workspaceId}
        canEdit={canEdit}
        onOpen={({ id }) => open({ kind: 'holding', id })}
      />
    </>
  )
}
