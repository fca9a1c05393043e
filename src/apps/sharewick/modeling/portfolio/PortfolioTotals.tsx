import { Banknote, Building2, Landmark, Rocket } from 'lucide-react'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { plural } from '#lib/text.ts'
import type { Amount, PortfolioSummary } from './portfolioStats.ts'

interface PortfolioTotalsProps {
  summary: PortfolioSummary
  companyCount: number
  /** An amount in short, in a currency. */
  shorten: (amount: number, currency: string) => string
}

export function PortfolioTotals({ summary, companyCount, shorten }: PortfolioTotalsProps) {
  const { raisingCompanyNames: raising, jurisdictions, companiesWithValuation } = summary
  const write = ({ amount, currency }: Amount) => shorten(amount, currency)
  /** Amounts in other currencies stand beside the first and are never added to it. */
  const money = ([first, ...others]: Amount[], note: string) => ({
    value: first?.amount ?? 0,
    formattedValue: first && write(first),
    exact: true,
    subtitle: others.length > 0 ? `and ${others.map(write).join(', ')}` : note,
  })
  return (
    <div className="grid shrink-0 grid-cols-4 max-sm:grid-cols-2 gap-3">
      <KpiCard
        label="Companies"
        icon={Building2}
        value={companyCount}
        formattedValue={String(companyCount)}
        exact
        subtitle={jurisdictions.length > 0 && `in ${plural(jurisdictions.length, 'jurisdiction')}`}
      />
      <KpiCard
        label="Raised in priced rounds"
        icon={Banknote}
        emptyHint="No priced round yet"
        {...money(summary.totalRaised, 'without SAFEs and notes')}
      />
      <KpiCard
        label="Combined valuation"
        icon={Landmark}
        emptyHint="No priced round yet"
        {...money(
          summary.combinedValuation,
          `of ${plural(companiesWithValuation, 'company', 'companies')}`,
        )}
      />
      <KpiCard
        label="Open rounds"
        icon={Rocket}
        value={summary.openRoundCount}
        formattedValue={String(summary.openRoundCount)}
        exact
        emptyHint="Nobody is raising"
        subtitle={<span title={raising.join(', ')}>{raising.slice(0, 2).join(', ')}</span>}
      />
    </div>
  )
}
