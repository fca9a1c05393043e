import { exactSum, roundTo } from '../number.ts'
import type { BankFile, BankFileCompany, BankFileEmployee } from './bankFiles.ts'
import { daysIn } from './leave.ts'
import { plainLetters } from './plainText.ts'

const digitsOf = (value: string | null | undefined) => (value ?? '').replace(/\D/g, '')
const two = (value: number) => String(value).padStart(2, '0')

/** The salary information file of the Emirates: a record for each employee, and their sum at the end. */
export function writeWageFile(
  company: BankFileCompany,
  employees: readonly BankFileEmployee[],
  now: Date,
): BankFile {
  const { period_start: start, period_end: end } = company
  const details = employees.map((employee) => {
    // Both parts are paid out, so together they are the net pay.
    const variable = Math.min(employee.variable_pay ?? 0, employee.net_pay)
    return [
      'EDR',
      digitsOf(employee.labour_card).padStart(14, '0'),
      digitsOf(employee.bank_routing),
      (employee.iban ?? '').replace(/\s/g, '').toUpperCase(),
      start,
      end,
      daysIn(start, end),
      roundTo(employee.net_pay - variable, 2).toFixed(2),
      variable.toFixed(2),
      Math.round(employee.leave_days ?? 0),
    ]
  })
  const total = roundTo(exactSum(employees.map(({ net_pay }) => net_pay)), 2)
  const control = [
    'SCR',
    digitsOf(company.company_id_number).padStart(13, '0'),
    digitsOf(company.company_routing),
    `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`,
    two(now.getHours()) + two(now.getMinutes()),
    end.slice(5, 7) + end.slice(0, 4),
    employees.length,
    total.toFixed(2),
    company.currency,
    plainLetters(company.company_name).replaceAll(',', '').slice(0, 35),
  ]
  return {
    content: [...details, control].map((fields) => fields.join(',')).join('\n'),
    total,
    count: employees.length,
  }
}
