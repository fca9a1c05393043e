import { findCountry } from '#lib/ledger/countries.ts'
import { companyPayrollCountry, findPayrollCountry } from '#lib/payroll/countries.ts'
import type { Person } from '../records/people.ts'
import { useCrew } from '../records/useCrew.ts'

/** The country for which payroll can't work out somebody's taxes, so that no pay run will have them. */
export function usePayrollGap(person?: Pick<Person, 'pay_country'>): string | undefined {
  const { me } = useCrew()
  const home = companyPayrollCountry(me.company_country, me.currency)
  if (!me.has_finance || (findPayrollCountry(person?.pay_country) ?? home)) return undefined
  const country = person?.pay_country ?? me.company_country
  return country ? (findCountry(country)?.name ?? country) : 'this country'
}
