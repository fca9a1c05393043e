import type { Column } from '#core/ui/DataTable.tsx'
import { exactSum } from '#lib/number.ts'
import type { PayRunLine } from './payRuns.ts'

/** The columns of a pay run's list, with the state of the written payslips once there can be any. */
export function payslipColumns(
  money: (amount: number) => string,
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
    width: 120,
    align: 'right',
    hidden,
    sort: of,
    cell: (line) => (of(line) === 0 ? '—' : money(of(line))),
    total: (all) => money(exactSum(all.map(of))),
  })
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
    amount('salary', 'Salary', ({ base_salary }) => base_salary),
    amount('unpaid', 'Unpaid', ({ unpaid_pay }) => -unpaid_pay),
    amount('extras', 'Extras', ({ bonus, overtime_pay }) => exactSum([bonus, overtime_pay])),
    amount('gross', 'Gross pay', ({ gross_pay }) => gross_pay),
    amount('deductions', 'Deductions', ({ gross_pay, net_pay }) => exactSum([gross_pay, -net_pay])),
    amount(
      'employer',
      'Company’s share',
      (line) => exactSum([line.pf_employer, line.esi_employer, line.gosi_employer]),
      true,
    ),
    amount('net', 'Net pay', ({ net_pay }) => net_pay),
  ]
  if (slips) {
    columns.push({
      id: 'payslip',
      header: 'Payslip',
      width: 100,
      cell: ({ employee_id }) => {
        const slip = slips.get(employee_id)
        return slip ? (slip.sent_at ? 'Sent' : 'Written') : '—'
      },
    })
  }
  return columns
}
