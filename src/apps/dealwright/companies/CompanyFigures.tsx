/*
 * Sums up the given companies in four figures: open pipeline, won revenue, average win rate and
 * those at risk. Everything is counted anew on each render from the rollups, and health comes from
 * the same classification that the cards use.
 */
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { type CompanyRollup, classifyCompanyHealth } from '#lib/deals/companies.ts'
import { halfUp } from '#lib/deals/deal.ts'
import { sum } from '#lib/number.ts'
import { MissingRates } from '../parts/MissingRates.tsx'
import { useMoney } from '../parts/money.ts'

/** Of all companies, whatever is searched for. */
export function CompanyFigures({ companies }: { companies: readonly CompanyRollup[] }) {
  const money = useMoney()
  // Comes after useMoney because hooks must run in the same order on each render, with or without
  // companies.
  if (companies.length === 0) return null
  const count = (test: (company: CompanyRollup) => boolean) => companies.filter(test).length
  // Companies with no closed deal are left out, as their win rate would pull the average down
  // without saying anything.
  const closed = companies.filter(({ wonCount, lostCount }) => wonCount + lostCount > 0)
  // Each company weighs the same, however many deals it closed: rates of 100 and 50 give 75, even
  // if the first closed one deal and the second twenty. With nothing closed the figure is 0.
  const rate = closed.length ? halfUp(sum(closed.map(({ winRate }) => winRate)) / closed.length) : 0
  const critical = count((company) => classifyCompanyHealth(company) === 'critical')
  return (
    <FigureRow>
      <Figure
        label="Open Pipeline"
        value={money(sum(companies.map(({ totalPipeline }) => totalPipeline)))}
        detail={
          <>
            {writeFigure(count(({ openCount }) => openCount > 0))} active <MissingRates />
          </>
        }
      />
      <Figure
        label="Won Revenue"
        value={money(sum(companies.map(({ wonValue }) => wonValue)))}
        detail={`${writeFigure(count(({ wonCount }) => wonCount > 0))} have bought`}
      />
      <Figure
        label="Avg Win Rate"
        value={`${rate}%`}
        detail={`${writeFigure(count((company) => classifyCompanyHealth(company) === 'healthy'))} healthy`}
      />
      <Figure
        label="At Risk"
        value={writeFigure(critical)}
        detail={critical ? `of ${writeFigure(companies.length)}` : 'All clear'}
      />
    </FigureRow>
  )
}
