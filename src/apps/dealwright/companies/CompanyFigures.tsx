import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { type CompanyRollup, classifyCompanyHealth } from '#lib/deals/companies.ts'
import { halfUp } from '#lib/deals/deal.ts'
import { sum } from '#lib/number.ts'
import { MissingRates } from '../parts/MissingRates.tsx'
import { useMoney } from '../parts/money.ts'

/** Of all companies, whatever is searched for. */
export function CompanyFigures({ companies }: { companies: readonly CompanyRollup[] }) {
  const money = useMoney()
  if (companies.length === 0) return null
  const count = (test: (company: CompanyRollup) => boolean) => companies.filter(test).length
  const closed = companies.filter(({ wonCount, lostCount }) => wonCount + lostCount > 0)
  const rate = closed.length ? halfUp(sum(closed.map(({ winRate }) => winRate)) / closed.length) : 0
  const critical = count((company) => classifyCompanyHealth(company) === 'critical')
  return (
    <FigureRow>
      <Figure
        label="Open Pipeline"
        value={money(sum(companies.map(({ totalPipeline }) => totalPipeline)))}
        detail={
          <>
            {count(({ openCount }) => openCount > 0).toLocaleString()} active <MissingRates />
          </>
        }
      />
      <Figure
        label="Won Revenue"
        value={money(sum(companies.map(({ wonValue }) => wonValue)))}
        detail={`${count(({ wonCount }) => wonCount > 0).toLocaleString()} have bought`}
      />
      <Figure
        label="Avg Win Rate"
        value={`${rate}%`}
        detail={`${count((company) => classifyCompanyHealth(company) === 'healthy').toLocaleString()} healthy`}
      />
      <Figure
        label="At Risk"
        value={critical.toLocaleString()}
        detail={critical ? `of ${companies.length.toLocaleString()}` : 'All clear'}
      />
    </FigureRow>
  )
}
