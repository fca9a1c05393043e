import { currencyDigits } from '#lib/currency.ts'
import type { Day } from '#lib/day.ts'
import type { Capital } from '#lib/equity/capital.ts'
import { capitalAfterRound, type RoundRights } from '#lib/equity/scenarios/capitalAfterRound.ts'
import type { RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { prepareExit } from '#lib/equity/scenarios/prepareExit.ts'
import { prepareOutcomes } from '#lib/equity/scenarios/prepareOutcomes.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import type { CompanyEquity } from '../../../sharewick/public.ts'

/** The company's cap table, ready to be asked what a round and a sale do to it. */
export interface RoundEquity extends CompanyEquity, ReturnType<typeof prepareOutcomes> {
  today: Day
  /** The company once a round has closed, and what a sale pays then; nothing where it can't close. */
  afterRound: (scenario: RoundScenario, rights?: RoundRights) => SoldCompany | undefined
}

export interface SoldCompany {
  capital: Capital
  payAt: ReturnType<typeof prepareExit>
}

/** Once for all the views that ask. */
export const roundEquityOf = rememberLast((company: CompanyEquity, today: Day): RoundEquity => {
  const { capital, poolInProfile, currency } = company
  const digits = currencyDigits(currency)
  return {
    ...company,
    ...prepareOutcomes(capital, { poolInProfile, today, digits }),
    today,
    afterRound(scenario, rights) {
      const after = capitalAfterRound(capital, scenario, { rights, poolInProfile, today })
      return after && { capital: after, payAt: prepareExit(after, today, digits) }
    },
  }
})
