/*
 * Shows one holder's part of a sale: the amount, its part of the price, the return multiple and
 * the preferences behind it. The payout comes ready-made; the card itself derives just the
 * percentage and whether to show the note on converting. SaleAtPrice renders one per payout and
 * passes the promises found under the same id.
 */
import { Check, Crown } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { useNotation } from '#core/ui/notation.ts'
import type { PersonPayout } from '#lib/equity/scenarios/prepareExit.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { sum } from '#lib/number.ts'
import type { SalePromise } from './promises.ts'

interface PayoutCardProps {
  payout: PersonPayout
  /** Gives its colour. */
  position: number
  /**
   * The whole price, of which the percentage is taken: 15 million of 60 million shows as 25. At a
   * price of zero the card shows 0 instead of dividing.
   */
  exitValue: number
  currency: string
  /**
   * Left undefined for a holder without preferred shares; the empty default then drops the lower
   * part of the card.
   */
  promises?: readonly SalePromise[]
}

/** What one holder gets of a sale, and why. */
export function PayoutCard({
  payout,
  position,
  exitValue,
  currency,
  promises = [],
}: PayoutCardProps) {
  const { figure, money } = useNotation()
  // A multiple of null hides the badge. From exactly 1 upward it has the tone of success, so
  // getting the money back counts as no loss.
  const { name, type, payout: paid, returnMultiple: multiple } = payout
  const promised = sum(promises.map(({ amount }) => amount))
  // Compares the payout with the preferences of all classes together: 8 million paid on a promise
  // of 5 million shows the note, 5 million paid doesn't. One participating class rules it out,
  // since there the surplus may come on top of the preference. The length is tested because
  // every() is true for an empty list.
  const converts =
    promises.length > 0 && promises.every((one) => !one.isParticipating) && paid > promised
  return (
    <li>
      <Card className="flex h-full flex-col gap-2">
        <h2 className="flex items-center gap-2">
          <span
            aria-hidden
            className="size-2 shrink-0 rounded-full"
            style={{ background: chartColor(position) }}
          />
          <span className="truncate font-medium">{name}</span>
          {type.toLowerCase() === 'founder' && (
            <Crown aria-label="Founder" className="size-3.5 shrink-0 text-warning" />
          )}
        </h2>
        <p className="wrap-anywhere font-semibold text-xl tabular-nums">
          {withoutEmptyDecimals(money(paid, currency))}
        </p>
        <p className="flex flex-wrap items-center gap-2 text-muted-foreground text-xs">
          {figure(exitValue > 0 ? (paid / exitValue) * 100 : 0, 1)}% of exit
          {multiple !== null && (
            <Badge tone={multiple >= 1 ? 'success' : 'destructive'}>
              {figure(multiple, 1)}x return
            </Badge>
          )}
        </p>
        {promises.length > 0 && (
          <div className="mt-auto flex flex-col gap-1 border-t pt-2 text-xs">
            {promises.map((one) => (
              <dl key={one.className} className="grid grid-cols-[1fr_auto] gap-x-3 gap-y-0.5">
                <dt className="truncate text-muted-foreground">
                  {promises.length > 1 ? `${one.className}: ` : 'Preference: '}
                  {figure(one.multiple)}x
                </dt>
                <dd className="tabular-nums">
                  {withoutEmptyDecimals(money(one.amount, currency))}
                </dd>
                <dt className="text-muted-foreground">Participation</dt>
                <dd className="text-right">{one.participation}</dd>
              </dl>
            ))}
            {converts && (
              <p className="flex items-center gap-1 text-success">
                <Check aria-hidden className="size-3.5" />
                Converts to common (better return)
              </p>
            )}
          </div>
        )}
      </Card>
    </li>
  )
}
