import type { Column } from '#core/ui/DataTable.tsx'
import { exactSum } from '#lib/number.ts'
import type { PayRunLine } from './payRuns.ts'

/** Everything that is taken off somebody's pay. */
export const deductedFrom = (line: Record<'gross_pay' | 'untaxed_pay' | 'net_pay', number>) =>
  exactSum([line.gross_pay, line.untaxed_pay, -line.net_pay])

/** The columns of a pay run's list, with the state of the written payslips once there can be any. */
export function payslipColumns(
  money: (amount: number) => string,
  lines: readonly PayRunLine[],
  slips?: ReadonlyMap<string, { sent_at: string | null }>,
): Column<PayRunLine>[] {
  const amount = (
    id: string,
    header: string,
    of: (line: PayRunLine) => number,
    hidden = false,
  ): Column<PayRunLine> => ({
    id,
    header,
    // The sum below the column is the longest.
    width: Math.max(105, 28 + 8 * money(exactSum(lines.map(of))).length),
    align: 'right',
    hidden,
    sort: of,
    cell: (line) => (of(line) === 0 ? '—' : money(of(line))),
    total: (all) => money(exactSum(all.map(of))),
  })
  // Where everyone gets their plain salary, the gross pay says it all.
  const hasUnpaid = lines.some(({ unpaid_pay }) => unpaid_pay > 0)
  const hasExtras = lines.some(({ bonus, overtime_pay }) => bonus + overtime_pay > 0)
  const hasUntaxed = lines.some(({ untaxed_pay }) => untaxed_pay > 0)
  const columns: Column<PayRunLine>[] = [
    {
      id: 'name',
      header: 'Employee',
      sort: ({ employee_name }) => employee_name,
      cell: ({ employee_name }) => employee_name,
    },
    {
      id: 'department',
      header: 'Department',
      hidden: true,
      sort: ({ department }) => department,
      cell: ({ department }) => department ?? '—',
    },
    amount('salary', 'Salary', ({ base_salary }) => base_salary, !hasUnpaid && !hasExtras),
    amount('unpaid', 'Unpaid', ({ unpaid_pay }) => -unpaid_pay, !hasUnpaid),
    amount(
      'extras',
      'Extras',
      ({ bonus, overtime_pay }) => exactSum([bonus, overtime_pay]),
      !hasExtras,
    ),
    amount('gross', 'Gross pay', ({ gross_pay }) => gross_pay),
    amount('deductions', 'Deducted', deductedFrom, !lines.some(deductedFrom)),
    amount('untaxed', 'Untaxed', ({ untaxed_pay }) => untaxed_pay, !hasUntaxed),
    amount(
      'employer',
      'Company’s share',
      (line) => exactSum([line.pf_employer, line.esi_employer, line.gosi_employer]),
      true,
    ),
    amount('net', 'Net pay', ({ net_pay }) => net_pay),
  ]
  if (slips?.size) {
    columns.push({
      id: 'payslip',
      header: 'Payslip',
      width: 84,
      cell: ({ employee_id }) => {
        const slip = slips.get(employee_id)
        return slip ? (slip.sent_at ? 'Sent' : 'Written') : '—'
      },
    })
  }
  return columns
}
