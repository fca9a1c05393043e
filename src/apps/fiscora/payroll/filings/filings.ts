/*
 * Connects payroll filings and year-end forms to their tables. The sums of a tax year come from a
 * database function through paySums, and createYearEndForms takes such rows and stores each whole
 * in a form's payload. The forms record supplies the name for each country, both to the page's
 * column and to the stored form.
 */
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import type { PayrollFigures } from '#lib/payroll/computePayrollDeductions.ts'
import type { PayrollCountryCode } from '#lib/payroll/countries.ts'

export type Filing = Row<'ledgra_statutory_filings'>

export const filings = defineRecords({
  table: 'ledgra_statutory_filings',
  key: 'fiscora-statutory-filings',
  scope: 'company_id',
  order: [['period_end', 'desc']],
  messages: { added: 'Filing saved', updated: 'Filing saved', removed: 'Deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

/**
 * The order matters to readers of this list: created_at comes last and descending, so the newest
 * of several forms for one person and year stands first.
 */
export const yearEndForms = defineRecords({
  table: 'ledgra_year_end_forms',
  key: 'fiscora-year-end-forms',
  scope: 'company_id',
  order: [
    ['year', 'desc'],
    ['employee_name', 'asc'],
    ['created_at', 'desc'],
  ],
})

/** What an employer reports of pay in each country, and what people get at the end of the tax year. */
export const forms: Record<PayrollCountryCode, { filings: readonly string[]; yearEnd: string }> = {
  US: { filings: ['Form 941', 'Form 940', 'Form W-3', 'State withholding'], yearEnd: 'Form W-2' },
  IN: {
    filings: ['Form 24Q', 'PF return (ECR)', 'ESI return', 'Professional tax'],
    yearEnd: 'Form 16',
  },
  UK: { filings: ['FPS', 'EPS', 'PAYE payment'], yearEnd: 'P60' },
  AE: { filings: ['Wage Protection System'], yearEnd: 'Salary certificate' },
  SA: { filings: ['GOSI', 'Mudad wage file'], yearEnd: 'Salary certificate' },
}

/**
 * Both the result of the database function and the content of a stored form's payload. Renaming a
 * field here leaves forms that were kept earlier with the old name.
 */
export interface PaySums extends PayrollFigures {
  employee_id: string
  employee_name: string
  payslips: number
  currency: string
  gross_pay: number
  other_deductions: number
  untaxed_pay: number
  benefits: number
  net_pay: number
}

/** What everyone got in the pay runs that were paid between two days. */
export const paySums = (
  companyId: string | null,
  country: string,
  from: Day | null,
  to: Day | null,
) =>
  tableQuery({
    key: ['fiscora-pay-sums', companyId, country, from, to],
    tables: ['ledgra_pay_runs', 'ledgra_pay_run_lines'],
    enabled: Boolean(companyId && from && to && from <= to),
    // The non-null assertions rest on the enabled condition above, which asks for a company and
    // both days, in order. The result is cast and not checked, so the function's columns must
    // match PaySums.
    read: async () =>
      (await callDatabase('ledgra_pay_sums', {
        p_company_id: companyId!,
        p_country: country,
        p_from: from!,
        p_to: to!,
      })) as unknown as PaySums[],
  })

/**
 * Stamps the present moment as the filing time. A reference of only spaces is stored as null.
 */
export const markFiled = (id: string, reference: string) =>
  filings.update({
    id,
    status: 'filed',
    filed_at: new Date().toISOString(),
    reference_no: reference.trim() || null,
  })

/** Keeps a year's form for each of these people. */
export const createYearEndForms = (
  companyId: string,
  country: PayrollCountryCode,
  year: number,
  sums: readonly PaySums[],
) =>
  write({
    // One insert carries all the people, so either every form is kept or none. It never replaces
    // earlier forms; a second run for the same year adds a second set.
    run: async () =>
      dataOf(
        await supabase
          .from('ledgra_year_end_forms')
          .insert(
            sums.map((sum) => ({
              company_id: companyId,
              country,
              year,
              form_name: forms[country].yearEnd,
              employee_id: sum.employee_id,
              employee_name: sum.employee_name,
              payload: sum as unknown as Json,
            })),
          )
          .select('id'),
      ),
    changes: ['ledgra_year_end_forms'],
    success: sums.length === 1 ? 'Year-end form generated' : 'Year-end forms generated',
  })
