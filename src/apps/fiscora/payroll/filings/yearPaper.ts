/*
 * Turns one employee's yearly sums into a printable paper: a heading, who and when, the figures,
 * and a note. It only arranges what it is given and formats amounts through the function passed
 * in, so it fetches nothing.
 */
import type { Paper } from '#lib/papers/paper.ts'
import {
  deductionLabels,
  employerLabels,
  type PayrollFormats,
  untaxedLabel,
} from '#lib/payroll/payslip.ts'
import type { PaySums } from './filings.ts'

interface PaperWords extends Pick<PayrollFormats, 'money'> {
  company: string
  period: string
}

/** The figures of someone's year, as they go into the authority's form. */
export function yearPaper(
  sums: PaySums,
  form: string,
  year: string,
  { company, period, money: write }: PaperWords,
): Paper {
  // Ties the formatter to the currency of the sums, whatever the page shows.
  const money = (amount: number) => write(amount, sums.currency)
  const labels = { ...deductionLabels, ...employerLabels }
  // The label objects decide both which figures appear and their order, deductions before the
  // employer's part. A figure of 0 gets no row, while gross and net pay are printed even at 0.
  const figures = (Object.keys(labels) as (keyof typeof labels)[]).filter((key) => sums[key] > 0)
  return {
    title: `${form} ${year} ${sums.employee_name}`,
    author: company,
    face: 'sans',
    blocks: [
      { kind: 'heading', level: 1, text: `Figures for ${form}, ${year}` },
      {
        kind: 'table',
        columns: [{ width: 45 }, {}],
        rows: [
          ['Employer', company],
          ['Employee', sums.employee_name],
          ['Tax year', period],
        ],
      },
      {
        kind: 'table',
        columns: [{ title: 'Paid in the year' }, { title: sums.currency, align: 'end', width: 45 }],
        rows: [
          ['Gross pay', money(sums.gross_pay)],
          ...figures.map((key) => [labels[key], money(sums[key])]),
          ...(sums.untaxed_pay > 0 ? [[untaxedLabel, money(sums.untaxed_pay)]] : []),
          ...(sums.benefits > 0 ? [['Benefits in kind', money(sums.benefits)]] : []),
        ],
        totals: [['Net pay', money(sums.net_pay)]],
      },
      {
        kind: 'paragraph',
        small: true,
        text: 'The sums of all payslips that were paid in the tax year. Enter them in the official form.',
      },
    ],
  }
}
