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
  const holders = new Map<string, { company: string; ids: string[] }>()
  for (const { id, portfolioCompanies } of investors) {
    for (const company of new Set(portfolioCompanies)) {
      const key = nameKey(company)
      const known = holders.get(key) ?? { company, ids: [] }
      known.ids.push(id)
      holders.set(key, known)
    }
  }
  return [...holders.values()].flatMap(({ company, ids }) =>
    ids.flatMap((from, i) => ids.slice(i + 1).map((to) => ({ from, to, company }))),
  )
}
