/*
 * Turns a worked-out pay line into the rows and totals of a payslip, and that payslip into a
 * one-page document. `payslipOf` does the arithmetic and drops rows without an amount;
 * `buildPayslipPaper` only formats what it is given, with the company's own way of writing days
 * and money. The label tables link the two: their keys pick the figures and their order is the
 * order of the rows.
 */
import type { Day } from '../day.ts'
import { exactSum, roundTo } from '../number.ts'
import type { Block, Paper, Words } from '../papers/paper.ts'
import { counted } from '../text.ts'
import type { PayrollFigures } from './computePayrollDeductions.ts'
import { findPayrollCountry, payrollCountries } from './countries.ts'

type PayslipRow = [label: string, amount: number]

/** Everything that stands on a payslip. */
export interface Payslip {
  /**
   * The currency heads the amount columns and is used for each amount on the slip.
   */
  company: { name: string; tax_id: string | null; currency: string }
  employee: {
    name: string
    id: string
    email: string
    department: string
    role: string
    national_id: string | null
    bank_account: string | null
  }
  period: { start: Day; end: Day; payment_date: Day; country: string }
  earnings: PayslipRow[]
  deductions: PayslipRow[]
  employer: PayslipRow[]
  /** On top of the pay, and not taxed. */
  untaxed: PayslipRow[]
  totals: { gross: number; deductions: number; net: number }
}

/**
 * A line as it is after pay was worked out: gross pay is already less unpaid leave, and net pay
 * already holds the untaxed pay and lacks the deductions.
 */
interface PayslipLine extends PayrollFigures {
  gross_pay: number
  /** Taken off the salary already. */
  unpaid_days?: number
  bonus: number
  overtime_pay: number
  untaxed_pay: number
  other_deductions: number
  net_pay: number
}

/**
 * A deduction without a label here would get no row, yet still count in the total, which is
 * derived from the net pay.
 */
export const deductionLabels = {
  federal_tax: 'Federal/Income Tax',
  state_tax: 'State Tax',
  social_security: 'Social Security',
  medicare: 'Medicare',
  pf_employee: 'PF (Employee)',
  esi_employee: 'ESI (Employee)',
  professional_tax: 'Professional Tax',
  gosi_employee: 'GOSI (Employee)',
  other_deductions: 'Other',
} as const

export const untaxedLabel = 'Reimbursements and untaxed pay'

export const employerLabels = {
  pf_employer: 'PF Employer',
  esi_employer: 'ESI Employer',
  gosi_employer: 'GOSI Employer',
} as const

/** The rows of a group that have an amount. Below 0, tax comes back. */
const rowsOf = <Key extends Exclude<keyof PayslipLine, 'unpaid_days'>>(
  labels: Record<Key, string>,
  line: PayslipLine,
): PayslipRow[] =>
  (Object.keys(labels) as Key[])
    .map((key): PayslipRow => [labels[key], line[key]])
    .filter(([, amount]) => amount !== 0)

/**
 * The leave is only named here, not taken off again, because the base amount beside it is already
 * reduced.
 */
const baseLabel = (unpaidDays: number): string =>
  unpaidDays > 0 ? `Base, less ${counted(unpaidDays, 'unpaid day')}` : 'Base'

export function payslipOf(
  who: Pick<Payslip, 'company' | 'employee' | 'period'>,
  line: PayslipLine,
): Payslip {
  // Worked back from the gross, so that the earnings add up to it: 3,250 less a bonus of 250 is
  // 3,000.
  const base = roundTo(exactSum([line.gross_pay, -line.bonus, -line.overtime_pay]), 2)
  // Shown only above 0, unlike deductions, where a negative tax has to stay visible. The base row
  // is there even when it is 0.
  const extras: PayslipRow[] = [
    ['Bonus', line.bonus],
    ['Overtime', line.overtime_pay],
  ]
  // Total deductions are what lies between the pay and the net. Untaxed pay is added first because
  // the net includes it: 3,250 + 20 − 2,927.50 = 342.50, the sum of the rows. The employer's share
  // is in neither total.
  return {
    ...who,
    earnings: [
      [baseLabel(line.unpaid_days ?? 0), base],
      ...extras.filter(([, amount]) => amount > 0),
    ],
    deductions: rowsOf(deductionLabels, line),
    employer: rowsOf(employerLabels, line),
    untaxed: line.untaxed_pay > 0 ? [[untaxedLabel, line.untaxed_pay]] : [],
    totals: {
      gross: line.gross_pay,
      deductions: roundTo(exactSum([line.gross_pay, line.untaxed_pay, -line.net_pay]), 2),
      net: line.net_pay,
    },
  }
}

/** How the company writes days and amounts. */
export interface PayrollFormats {
  day: (day: Day) => string
  money: (amount: number, currency: string) => string
}

/** A payslip on one page. */
export function buildPayslipPaper(slip: Payslip, { day, money: write }: PayrollFormats): Paper {
  const { company, employee, period, totals } = slip
  const money = (amount: number) => write(amount, company.currency)
  // Without a total the table gets no `totals` at all, as with untaxed pay and the employer's
  // share.
  const table = (title: string, rows: PayslipRow[], total?: PayslipRow): Block => ({
    kind: 'table',
    columns: [{ title }, { title: company.currency, align: 'end', width: 45 }],
    rows: rows.map(([label, amount]) => [label, money(amount)]),
    ...(total && { totals: [[total[0], money(total[1])]] }),
  })
  // Finds the country's full name; one that payroll has no entry for is printed as it was given.
  const country = findPayrollCountry(period.country)
  // A value that is null or empty loses its row below. Role and department are filtered before
  // joining, so that one without the other leaves no stray comma.
  const facts: [string, string | null][] = [
    ['Employee', employee.name],
    ['Role', [employee.role, employee.department].filter(Boolean).join(', ')],
    ['Identity number', employee.national_id],
    ['Pay period', `${day(period.start)} – ${day(period.end)}`],
    ['Paid on', day(period.payment_date)],
    ['Paid to', employee.bank_account],
    ['Country', country ? payrollCountries[country].name : period.country],
  ]
  const heading: Words = [
    { text: company.name, bold: true },
    ...(company.tax_id ? [`, tax number ${company.tax_id}`] : []),
  ]
  // Deductions, untaxed pay and the employer's share appear only if they have rows. Net pay is a
  // table with nothing but a total, set after whatever changes it and before the employer's share,
  // which doesn't.
  return {
    title: `Payslip ${employee.name} ${period.end}`,
    author: company.name,
    face: 'sans',
    blocks: [
      { kind: 'heading', level: 1, text: 'Payslip' },
      { kind: 'paragraph', text: heading },
      {
        kind: 'table',
        columns: [{ width: 45 }, {}],
        rows: facts.flatMap(([label, value]) => (value ? [[label, value]] : [])),
      },
      table('Earnings', slip.earnings, ['Gross pay', totals.gross]),
      ...(slip.deductions.length > 0
        ? [table('Deductions', slip.deductions, ['Total deductions', totals.deductions])]
        : []),
      ...(slip.untaxed.length > 0 ? [table('Not taxed', slip.untaxed)] : []),
      {
        kind: 'table',
        columns: [{}, { align: 'end', width: 45 }],
        rows: [],
        totals: [['Net pay', money(totals.net)]],
      },
      ...(slip.employer.length > 0 ? [table('Paid by the employer on top', slip.employer)] : []),
    ],
  }
}
