/*
 * Shows total earnings, purchases and their share of clicks, then earnings by month and by
 * campaign. Data and money format come from `ReturnsView`, so the figures follow the credit model
 * and currency picked there.
 */
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted } from '#core/ui/notation.ts'
import { percent } from '#lib/marketing/rates.ts'
import { BarList, count } from '../parts/pieces.tsx'
import { ReturnsView } from './ReturnsView.tsx'
import { sumReturns } from './returns.ts'

/**
 * Noon in the middle of the month keeps the date inside its month in any time zone. A bare
 * '2027-03' is read as UTC and would show as February west of it.
 */
const monthName = (month: string) =>
  new Date(`${month}-15T12:00:00`).toLocaleDateString('en-US', { month: 'short', year: '2-digit' })

/** What readers bought after your mails, month by month. */
export default function Revenue() {
  return (
    <ReturnsView>
      {({ campaigns, months, money }) => {
        // Its `purchases` add up `closed`, so a purchase credited to several campaigns counts
        // once.
        const all = sumReturns(campaigns)
        // Without clicks there is no share to give, and a dash is shown.
        const clicked = campaigns.reduce((sum, campaign) => sum + campaign.clicked, 0)
        // `filter` makes a new array, so the sorting below leaves the shared `campaigns` in their
        // order. The bars show the twelve highest earners.
        return (
          <>
            <FigureRow>
              <Figure label="Earned" value={money(all.revenue)} />
              <Figure label="Purchases" value={count(all.purchases)} />
              <Figure
                label="Of those who clicked"
                value={clicked ? `${percent(all.purchases, clicked)}%` : '—'}
              />
            </FigureRow>
            <ChartCard
              title="Earned, by month"
              kind="area"
              data={months.map((each) => ({ ...each, month: monthName(each.month) }))}
              xKey="month"
              series={[{ key: 'revenue', label: 'Earned', color: 'var(--success)' }]}
              hideLegend
            />
            <BarList
              title="By campaign"
              items={campaigns
                .filter(({ revenue }) => revenue > 0)
                .sort((a, b) => b.revenue - a.revenue)
                .slice(0, 12)
                .map(({ id, name, revenue, purchases }) => ({
                  id,
                  label: name,
                  value: revenue,
                  text: `${money(revenue)} · ${counted(purchases, 'purchase')}`,
                }))}
            />
          </>
        )
      }}
    </ReturnsView>
  )
}
