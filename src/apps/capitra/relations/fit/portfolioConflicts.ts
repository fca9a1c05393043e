/*
 * Matches the names in investors' portfolios against a list of competitors and yields one entry
 * for each hit. Both sides pass through nameKey, so names meet by their keys and not by their
 * exact spelling. The competitor's category picks severity and advice from one table, and the
 * entries are then sorted by severity.
 */
import type { FundraiseInvestor } from '#lib/fundraising/records.ts'
import { nameKey } from '#lib/text.ts'
import type { Competitor } from '../market/competitors.ts'

export interface PortfolioConflict {
  investor: FundraiseInvestor
  severity: 'high' | 'medium' | 'low'
  conflictCompany: string
  analysis: string
}

const severities: Record<string, [PortfolioConflict['severity'], string]> = {
  direct: ['high', 'They may have to choose between the two of you. Ask before you send figures.'],
  adjacent: ['medium', 'Their plans may come close to yours. Leave out what a rival could use.'],
  potential: ['low', 'No conflict today. Ask how they would handle one.'],
}

/** Investors who hold one of the company's competitors, the most serious first. */
export function portfolioConflicts(
  investors: readonly FundraiseInvestor[],
  competitors: readonly Pick<Competitor, 'name' | 'category'>[],
): PortfolioConflict[] {
  // Of two competitors with the same key the later one stays, since a Map keeps the last value
  // set.
  const known = new Map(competitors.map((one) => [nameKey(one.name), one]))
  return investors
    .flatMap((investor) =>
      investor.portfolioCompanies.flatMap((company): PortfolioConflict[] => {
        const competitor = known.get(nameKey(company))
        if (!competitor) return []
        // A category without a row of its own counts as low.
        const [severity, analysis] = severities[competitor.category] ?? severities.potential!
        return [{ investor, severity, conflictCompany: competitor.name, analysis }]
      }),
    )
    .sort(
      (a, b) =>
        ['high', 'medium', 'low'].indexOf(a.severity) -
        ['high', 'medium', 'low'].indexOf(b.severity),
    )
}
