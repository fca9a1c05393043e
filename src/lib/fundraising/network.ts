/*
 * Finds investors who hold the same companies, either as pairs across the whole list or as the
 * partners of one investor. Both ways compare companies by `nameKey` rather than by the text as
 * entered, and both keep an entered spelling for display.
 */
import { nameKey } from '#lib/text.ts'
import type { FundraiseInvestor } from './records.ts'

export interface Connection {
  from: string
  to: string
  /** The company that both hold. */
  company: string
}

/** Pairs of investors who hold a company together, one for each company. */
export function coInvestments(investors: readonly FundraiseInvestor[]): Connection[] {
  // Holders by company key, in the order of the investors.
  const holders = new Map<string, { company: string; ids: string[] }>()
  for (const { id, portfolioCompanies } of investors) {
    for (const company of new Set(portfolioCompanies)) {
      const key = nameKey(company)
      // The spelling met first is the one every connection of this company shows.
      const known = holders.get(key) ?? { company, ids: [] }
      known.ids.push(id)
      holders.set(key, known)
    }
  }
  // Pairs each holder with those after it: a, b and c give a–b, a–c and b–c, and a lone holder
  // gives nothing.
  return [...holders.values()].flatMap(({ company, ids }) =>
    ids.flatMap((from, i) => ids.slice(i + 1).map((to) => ({ from, to, company }))),
  )
}

/** With whom one investor holds companies, once for each company. */
export function partnersOf(
  investor: FundraiseInvestor,
  investors: readonly FundraiseInvestor[],
): { partner: FundraiseInvestor; company: string }[] {
  const own = new Set(investor.portfolioCompanies.map(nameKey))
  return investors.flatMap((partner) => {
    if (partner.id === investor.id) return []
    // Keyed by company, so two spellings in the partner's list give one entry, with the later
    // spelling.
    const shared = new Map(
      partner.portfolioCompanies.flatMap((company) =>
        own.has(nameKey(company)) ? [[nameKey(company), company]] : [],
      ),
    )
    return [...shared.values()].map((company) => ({ partner, company }))
  })
}
