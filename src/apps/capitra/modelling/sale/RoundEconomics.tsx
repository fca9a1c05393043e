/*
 * Lists the exit cases as rows that open: the head gives the multiple and the founders' amount,
 * the body adds the yearly return and the amounts in full. WithSoldRound supplies the sold
 * company, OpenEntries goes through the exitCases register by price, and returnsOf gives the
 * figures for each row.
 */
import { useNotation } from '#core/ui/notation.ts'
import { useMoney } from '../../parts/money.ts'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { annualizedIrr } from '../annualizedIrr.ts'
import { byPrice, exitCases, returnsOf } from './exitCases.ts'
import { WithSoldRound } from './WithSoldRound.tsx'

/** Each exit in one line: what the investors make of it, and what it is worth to the founders. */
export default function RoundEconomics() {
  const { money, short } = useMoney()
  const { figure } = useNotation()
  return (
    <WithSoldRound>
      {(sold) => (
        <OpenEntries
          register={exitCases}
          arrange={byPrice}
          head={(row) => {
            // Calls payAt for this row's price. The body asks returnsOf again with the same two
            // arguments, so both parts show the same multiple and founder value.
            const { moic, founderValue } = returnsOf(row, sold)
            return (
              <RowHead
                lead={
                  <span className="w-14 shrink-0 rounded-sm bg-success-tint py-1 text-center font-semibold text-success tabular-nums">
                    {figure(moic, 1)}x
                  </span>
                }
                title={row.label}
                detail={<>Exit: {short(row.exitValuation)}</>}
              >
                <span className="@max-lg/view:text-left text-right tabular-nums">
                  {short(founderValue)}
                  <span className="block font-normal text-muted-foreground text-xs">
                    Founder value
                  </span>
                </span>
              </RowHead>
            )
          }}
          body={(row) => {
            const { moic, founderValue, proceeds } = returnsOf(row, sold)
            // Counts five years for each case, whatever its timeline says, as the label below
            // tells. The irr that returnsOf gives isn't used here, because it goes by the case's
            // own years: an exit in '2 years' is reckoned over two years on its card in
            // ExitModelling and over five here.
            const irr = annualizedIrr(sold.invested, proceeds, 5)
            // Label, value and, for some, a class for the colour; where that is missing, an empty
            // text takes its place. The labels serve as keys as well, so they have to differ.
            const figures = [
              ['Exit Valuation', money(row.exitValuation)],
              ['Investor Return', `${figure(moic, 1)}x`, 'text-success'],
              ['Founder Value', money(founderValue)],
              [
                'IRR (5yr)',
                irr === undefined ? '—' : `${figure(Math.round(irr))}%`,
                'text-primary',
              ],
            ]
            return (
              <dl className="grid grid-cols-2 gap-4 @2xl/view:grid-cols-4">
                {figures.map(([label, value, look]) => (
                  <div key={label}>
                    <dt className="text-2xs text-muted-foreground uppercase tracking-wide">
                      {label}
                    </dt>
                    <dd className={`font-semibold tabular-nums ${look ?? ''}`}>{value}</dd>
                  </div>
                ))}
              </dl>
            )
          }}
        />
      )}
    </WithSoldRound>
  )
}
