import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { EarlierPays } from '#lib/payroll/earlierPay.ts'
import type { PayPeriod } from '#lib/payroll/payLine.ts'
import { taxYearDays, taxYearOf } from '#lib/payroll/taxTables.ts'

/** What everyone was paid in the tax year of a pay run, before its period. */
export const earlierPays = (
  companyId: string | null,
  period: Pick<PayPeriod, 'country' | 'pay_period_start' | 'payment_date'> | undefined,
) => {
  const { country = 'US', pay_period_start = '', payment_date = '' } = period ?? {}
  const [from, to] = payment_date
    ? taxYearDays(country, taxYearOf(country, payment_date))
    : ['', '']
  return tableQuery({
    key: ['fiscora-earlier-pays', companyId, country, from, pay_period_start],
    tables: ['ledgra_pay_runs', 'ledgra_pay_run_lines'],
    enabled: Boolean(companyId && period),
    read: async () =>
      (await callDatabase('ledgra_earlier_pays', {
        p_company_id: companyId!,
        p_country: country,
        p_from: from,
        p_to: to,
        p_before: pay_period_start,
      })) as unknown as EarlierPays,
  })
}
