import { exactSum } from '../number.ts'
import type { EarlierPay } from './computePayrollDeductions.ts'
import { lastDayOf } from './leave.ts'
import type { PayPeriod, TaxFacts } from './payLine.ts'
import type { PayrollEmployee } from './people.ts'

/** By the id under which each payslip names its person. */
export type EarlierPays = Readonly<Record<string, EarlierPay>>

type Person = Pick<
  PayrollEmployee,
  'id' | 'details_id' | 'national_id' | 'hire_date' | 'termination_date'
>

/** What counts for someone's taxes in a pay run. Payslips from before HR knew them have the id they had here. */
export function taxFactsOf(
  id: string,
  person: Person | undefined,
  { country, pay_period_start }: Pick<PayPeriod, 'country' | 'pay_period_start'>,
  earlier: EarlierPays,
): TaxFacts {
  const last = person && lastDayOf(person)
  // After somebody's last day in the United Kingdom, the year's tax is no longer evened out: with their expenses they
  // would get back taxes of the months in which they earned more.
  const isByItself = country === 'UK' && last != null && last < pay_period_start
  const ids = new Set([id, person?.id, person?.details_id])
  const paid = [...ids].flatMap((each) => earlier[each ?? ''] ?? [])
  const total = (key: keyof EarlierPay) => exactSum(paid.map((pay) => pay[key]))
  return {
    ...(!isByItself && {
      earlier: {
        gross_pay: total('gross_pay'),
        federal_tax: total('federal_tax'),
        share_of_year: total('share_of_year'),
      },
    }),
    hire_date: person?.hire_date,
    last_day: last,
    // An Iqama, the residence permit of foreigners, has a number that begins with 2.
    ...(country === 'SA' && { is_citizen: !person?.national_id?.trim().startsWith('2') }),
  }
}
