import { useFixed } from '#core/ui/numberLocale.ts'
import type { ExitResult } from '#lib/equity/scenarios/prepareExit.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useFigures } from '../../parts/useFigures.ts'
import { founders } from './useOutcomes.ts'

const Strong = ({ children }: { children: string }) => <b className="font-semibold">{children}</b>

export function ExitSummary({ result }: { result: ExitResult }) {
  const { format } = useEquity()
  const fixed = useFixed()
  const { formatPercent } = useFigures()
  const { exitVal, payouts, totalLiqPref } = result
  const money = format.formatCurrency
  const forFounders = sum(founders(payouts).map(({ payout }) => payout))
  const [largest] = payouts
  return (
    <p>
      At a <Strong>{money(exitVal)}</Strong> exit, founders receive{' '}
      <Strong>{money(forFounders)}</Strong> ({formatPercent((forFounders / exitVal) * 100)} of
      proceeds).
      {largest && (
        <>
          {' '}
          Largest payout goes to <Strong>{largest.name}</Strong>: {money(largest.payout)}
          {largest.returnMultiple !== null && ` (${fixed(largest.returnMultiple)}x return)`}.
        </>
      )}
      {totalLiqPref > 0 && (
        <>
          {' '}
          Liquidation preferences consume <Strong>{money(totalLiqPref)}</Strong> before common
          holders receive proceeds.
        </>
      )}
    </p>
  )
}
