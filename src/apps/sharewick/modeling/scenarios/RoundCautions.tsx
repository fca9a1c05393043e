import { Notice } from '#core/ui/Notice.tsx'
import { loweredPrices } from '#lib/equity/antiDilution.ts'
import { isOutstanding } from '#lib/equity/conversion.ts'
import type { RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import type { Capital } from '../../parts/useCapTable.ts'

interface RoundCautionsProps {
  capital: Capital
  result: RoundScenario
}

/** What the model leaves out of these rounds. */
export function RoundCautions({ capital, result }: RoundCautionsProps) {
  const { format } = useEquity()
  const { table, shareClasses, safes } = capital
  const isLeftOut = safes.some(isOutstanding) && result.convertedShares === 0
  const protectedClasses = new Set(
    result.roundResults.flatMap(({ pricePerShare, newShares }) =>
      loweredPrices(
        shareClasses,
        { newRoundPrice: pricePerShare, newRoundShares: newShares },
        table,
      ).map(({ className }) => className),
    ),
  )
  return (
    <>
      {isLeftOut && (
        <Notice tone="warning">
          {format.terms('safe')} and notes are not counted: at these terms they cannot convert.
        </Notice>
      )}
      {protectedClasses.size > 0 && (
        <Notice tone="warning">
          {[...protectedClasses].join(', ')} {protectedClasses.size > 1 ? 'are' : 'is'} protected
          against rounds this cheap. The further shares that this brings their holders are not
          counted here.
        </Notice>
      )}
    </>
  )
}
