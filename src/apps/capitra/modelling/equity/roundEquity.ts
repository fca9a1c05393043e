import { currencyDigits } from '#lib/currency.ts'
import type { Day } from '#lib/day.ts'
import { capitalAfterRound, type RoundRights } from '#lib/equity/scenarios/capitalAfterRound.ts'
import type { RoundScenario } from '#lib/equity/scenarios/computeRoundScenario.ts'
import { prepareExit } from '#lib/equity/scenarios/prepareExit.ts'
import { prepareOutcomes } from '#lib/equity/scenarios/prepareOutcomes.ts'
import { rememberLast } from '#lib/rememberLast.ts'
import type { CompanyEquity } from '../../../sharewick/public.ts'

/** The company's cap table, ready to be asked what a round and a sale do to it. */
export interface RoundEquity extends CompanyEquity, ReturnType<typeof prepareOutcomes> {
  today: Day
  /** What a sale pays once a round has closed; nothing where it can't close. */
  afterRound: (
    scenario: RoundScenario,
    rights?: RoundRights,
  ) => ReturnType<typeof prepareExit> | undefined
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
      return after && prepareExit(after, today, digits)
    },
  }
})
