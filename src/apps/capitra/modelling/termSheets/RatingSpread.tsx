/*
 * Draws a card per offer that shows how many of its clauses fall under each rating, with a bar for
 * the share, above the same three figures as on the offer cards. The counts come from countRatings
 * and the words, colours and icons from TERM_SHEET_RATINGS, so the rows follow the order that
 * countRatings returns. Nothing is stored or edited here.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { useMoney } from '../../parts/money.ts'
import { ScoreTile } from '../../parts/ScoreTile.tsx'
import { OfferFigures } from './OfferCard.tsx'
import { countRatings, TERM_SHEET_RATINGS } from './ratings.ts'
import type { TermSheetOffer } from './useOffers.ts'

/** How each offer's clauses spread from kind to harsh. */
export function RatingSpread({ offers }: { offers: readonly TermSheetOffer[] }) {
  const { short, money } = useMoney()
  const { figure } = useNotation()
  // Each bar is measured against the offer's own number of clauses, not against the other offers:
  // 3 of 12 clauses fill 0.25 of the bar. An offer without clauses gets 0, since 0 / 0 would give
  // NaN.
  return (
    <Section title="How they treat you">
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
        {offers.map(({ id, firm, partner, founderScore, clauses, preMoney, amount, dilution }) => (
          <li key={id}>
            <Card className="flex h-full flex-col gap-3">
              <header className="flex items-center gap-3">
                <div className="min-w-0 flex-1">
                  <p className="truncate font-medium">{firm}</p>
                  <p className="truncate text-muted-foreground text-xs">{partner}</p>
                </div>
                <ScoreTile score={founderScore} />
              </header>
              <ul className="flex flex-col gap-2">
                {countRatings(clauses).map(({ rating, count }) => {
                  const { label, color, icon: Icon } = TERM_SHEET_RATINGS[rating]
                  // The rating's colour is set once on the row. The icon and label inherit it and
                  // the bar picks it up through currentColor, while the count goes back to the
                  // normal text colour.
                  return (
                    <li
                      key={rating}
                      className={cn('grid grid-cols-[8.5rem_1fr_1.5rem] items-center gap-2', color)}
                    >
                      <span className="flex items-center gap-1.5 text-xs">
                        <Icon aria-hidden className="size-3.5" />
                        {label}
                      </span>
                      <Bar
                        fraction={clauses.length ? count / clauses.length : 0}
                        color="currentColor"
                      />
                      <span className="text-right text-foreground tabular-nums">{count}</span>
                    </li>
                  )
                })}
              </ul>
              <OfferFigures
                figures={[
                  ['Pre-Money', short(preMoney), money(preMoney)],
                  ['Check', short(amount), money(amount)],
                  ['Dilution', `${figure(dilution, 1)}%`],
                ]}
              />
            </Card>
          </li>
        ))}
      </ul>
    </Section>
  )
}
