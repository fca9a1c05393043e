import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { MoneyInput } from '../parts/MoneyInput.tsx'
import { priceSources, safeTerms } from '../safes/safeWords.ts'
import type { ClosingForm, ConversionLine } from './closingProposal.ts'

interface ConversionListProps {
  lines: ConversionLine[]
  entered: ClosingForm['safes']
  onChange: (entered: ClosingForm['safes']) => void
}

/** What each SAFE and note turns into, as its terms say unless someone enters other figures. */
export function ConversionList({ lines, entered, onChange }: ConversionListProps) {
  const { format } = useEquity()
  const isAdjusted = Object.values(entered).some(({ shares, price }) => shares ?? price)

  return (
    <section aria-labelledby="conversions">
      <div className="flex h-8 items-center justify-between">
        <h3 id="conversions" className="font-semibold">
          SAFEs and notes
        </h3>
        {isAdjusted && (
          <Button variant="ghost" size="sm" onClick={() => onChange({})}>
            Use their terms
          </Button>
        )}
      </div>
      <ul className="divide-y border-y">
        {lines.map(({ safe, amount, source, converts, shares, price }) => {
          const change = (values: ClosingForm['safes'][string]) =>
            onChange({ ...entered, [safe.id]: { ...entered[safe.id], ...values } })
          return (
            <li key={safe.id} className="flex items-center gap-3 py-2 max-sm:flex-wrap">
              <div className="min-w-0 flex-1 max-sm:basis-full">
                <Checkbox
                  label={safe.investor_name}
                  description={`${format.formatCurrency(amount, safe.currency)} · ${safeTerms(safe, format)}`}
                  checked={converts}
                  onCheckedChange={(checked) => change({ converts: checked })}
                />
              </div>
              {converts ? (
                <>
                  <span className="text-muted-foreground text-xs">
                    {source && `at ${priceSources[source]}`}
                  </span>
                  <NumericInput
                    aria-label={`Shares for ${safe.investor_name}`}
                    suffix="shares"
                    className="w-40"
                    value={shares}
                    onChange={(text) => change({ shares: text, seen: safe.updated_at })}
                  />
                  <MoneyInput
                    perShare
                    aria-label={`Price per share for ${safe.investor_name}`}
                    className="w-28"
                    value={price}
                    onChange={(text) => change({ price: text, seen: safe.updated_at })}
                  />
                </>
              ) : (
                <span className="text-muted-foreground">Stays outstanding</span>
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
