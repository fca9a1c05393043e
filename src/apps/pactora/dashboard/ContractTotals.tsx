/*
 * Turns the contract figures into four tiles, two of them counts and two sums of money, with a
 * button for missing rates beneath the sums.
 */
import { RatesButton } from '#apps/dealwright/public.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { usePactora } from '../parts/usePactora.ts'
import type { ContractFigures } from '../records/figures.ts'

/** The sums leave out what is worth something in a currency without a rate, and say so. */
export function ContractTotals({ figures }: { figures: ContractFigures }) {
  const { figure, money, shortMoney } = useNotation()
  const { workspaceId, canEdit } = usePactora()
  const { currency, currencies, missing } = figures
  // Gives a Figure both spellings of one sum: 99,999 is written out, 100,000 takes the short form,
  // and `exact` carries the full amount in either case.
  const sum = (value: number) => ({
    value: value < 100_000 ? money(value, currency) : shortMoney(value, currency),
    exact: money(value, currency),
  })
  // Becomes `false` when no currency lacks a rate; otherwise both sums share this element.
  const without = missing.length > 0 && (
    <RatesButton
      workspaceId={workspaceId}
      canEdit={canEdit}
      base={currency}
      currencies={currencies}
      missing={missing}
    />
  )
  return (
    <FigureRow>
      <Figure
        label="Active contracts"
        value={figure(figures.active)}
        detail={`of ${figure(figures.count)}`}
      />
      <Figure label="Worth of active ones" {...sum(figures.active_value)} detail={without} />
      <Figure label="Ends within 30 days" value={figure(figures.expiring)} />
      <Figure label="Ends within three months" {...sum(figures.ending_value)} detail={without} />
    </FigureRow>
  )
}
