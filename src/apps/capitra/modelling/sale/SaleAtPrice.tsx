/*
 * Lets the reader choose a sale price and shows how it is split, as a bar of all payouts and a
 * card per holder. The price goes to payAt of the company as it stands or as it would be after the
 * round; the switch between them appears only when useSoldRound gives a company. Promises are read
 * from the capital of the one chosen, so they belong to the payouts beside them.
 */
import { useMemo, useState } from 'react'
import { StackedBar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { sum } from '#lib/number.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { PayoutCard } from './PayoutCard.tsx'
import { promisesIn } from './promises.ts'
import { useSoldRound } from './useSoldRound.ts'

/**
 * Parts into which the slider's range is cut, however long it is: up to 40 million, one step is
 * 200,000.
 */
const steps = 200

export function SaleAtPrice({ equity }: { equity: RoundEquity }) {
  const after = useSoldRound(equity)
  const { money } = useNotation()
  const [isAfter, setIsAfter] = useState(false)
  // Falls back to the present company if the round drops out while isAfter is still set.
  const sold = isAfter && after ? after : equity
  const paidIn = sum(equity.capital.shareholders.map((row) => Number(row.invested_amount ?? 0)))
  // Rounds the money paid in up to whole millions and takes five times that, but at least 10
  // million: 3.2 million gives 4 times 5, so 20 million, while 1 million gives 10 million. It runs
  // on mounting alone; LiquidationWaterfall keys this component by the equity's id, so another
  // equity starts afresh.
  const [price, setPrice] = useState(() => Math.max(10_000_000, Math.ceil(paidIn / 1e6) * 5e6))
  // The slider starts at a quarter of its range.
  const [most, setMost] = useState(price * 4)
  // The largest first; of hundreds nobody reads the last ones unasked.
  const [shown, setShown] = useState(12)
  const promises = useMemo(() => promisesIn(sold.capital), [sold.capital])
  // There may be no result for a price; a hint to enter one then replaces bar and cards.
  const result = useMemo(() => sold.payAt(price), [sold, price])
  return (
    <>
      <div className="flex flex-wrap items-end gap-x-6 gap-y-3">
        <Field label="Sold for" className="w-56">
          <NumericInput
            currency={equity.currency}
            suffix={equity.currency}
            value={String(price || '')}
            onChange={(text) => {
              // An emptied field counts as 0, which is handed back to it as an empty text, so no
              // zero gets in the way of typing.
              setPrice(Number(text))
              // The range grows but doesn't shrink: from 40 million, typing 100 million widens it
              // to 100 million, and typing 5 million after that leaves it there.
              setMost(Math.max(most, Number(text)))
            }}
          />
        </Field>
        <Slider
          aria-label="Sold for"
          className="min-w-48 flex-1 basis-48"
          showsValue={false}
          min={0}
          max={most}
          step={most / steps}
          value={price}
          onValueChange={(value) => setPrice(Math.round(value))}
        />
        {after && (
          <SegmentedControl
            label="When"
            options={[
              { value: 'now', label: 'As it stands' },
              { value: 'after', label: 'After this round' },
            ]}
            value={isAfter ? 'after' : 'now'}
            onValueChange={(when) => setIsAfter(when === 'after')}
          />
        )}
      </div>
      {result ? (
        <>
          <StackedBar
            label="What everybody gets"
            parts={result.payouts.map(({ id, name, payout }) => ({
              id,
              label: name,
              value: payout,
              text: money(payout, equity.currency),
            }))}
          />
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,16rem),1fr))] gap-3">
            {result.payouts.slice(0, shown).map((payout, i) => (
              <PayoutCard
                key={payout.id}
                payout={payout}
                position={i}
                exitValue={price}
                currency={equity.currency}
                promises={promises.get(payout.id)}
              />
            ))}
          </ul>
          {result.payouts.length > shown && (
            <Button
              variant="outline"
              size="sm"
              className="self-center"
              onClick={() => setShown(Infinity)}
            >
              Show all {result.payouts.length}
            </Button>
          )}
        </>
      ) : (
        <p className="text-muted-foreground">Enter a price to see what everybody gets.</p>
      )}
    </>
  )
}
