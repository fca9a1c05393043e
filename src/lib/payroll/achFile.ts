import { roundTo, sum } from '../number.ts'
import type { BankFile, BankFileCompany, BankFileEmployee } from './bankFiles.ts'
import { plainLetters } from './plainText.ts'

const recordLength = 94
const recordsPerBlock = 10

const text = (value: string, width: number) => plainLetters(value).slice(0, width).padEnd(width)
const zeros = (value: number | string, width: number) => {
  const digits = String(value).padStart(width, '0')
  if (digits.length > width) throw new RangeError('An amount is too large for an ACH file.')
  return digits
}
const digitsOf = (value: string | null | undefined) => (value ?? '').replace(/\D/g, '')
const two = (value: number) => String(value % 100).padStart(2, '0')

/** One batch of payroll credits in the format of the American clearing house. */
export function writeAchFile(
  company: BankFileCompany,
  employees: readonly BankFileEmployee[],
  now: Date,
): BankFile {
  const routing = digitsOf(company.company_routing).padStart(9, '0')
  const bank = routing.slice(0, 8)
  const companyId = company.company_id_number.replace(/[^A-Za-z0-9]/g, '')
  const payDay = company.payment_date.replaceAll('-', '').slice(2)

  const entries = employees.map((employee, i) => {
    const receiving = digitsOf(employee.bank_routing).padStart(9, '0')
    return {
      receiving: receiving.slice(0, 8),
      cents: Math.round(roundTo(employee.net_pay * 100, 4)),
      checkDigit: receiving.slice(8, 9),
      employee,
      trace: bank + zeros(i + 1, 7),
    }
  })
  const hash = sum(entries.map(({ receiving }) => Number(receiving))) % 10 ** 10
  const total = sum(entries.map(({ cents }) => cents))
  const control = [zeros(hash, 10), zeros(0, 12), zeros(total, 12)].join('')

  const records = [
    [
      '101',
      // The number's ninth digit has its place here, after one blank.
      ` ${routing}`,
      zeros(companyId.slice(-10), 10),
      two(now.getFullYear()) + two(now.getMonth() + 1) + two(now.getDate()),
      two(now.getHours()) + two(now.getMinutes()),
      'A094101',
      text(company.company_name, 23),
      text('FISCORA PAYROLL', 23),
      text('', 8),
    ],
    [
      '5220',
      text(company.company_name, 16),
      text('', 20),
      text(companyId, 10),
      'PPD',
      text('PAYROLL', 10),
      payDay,
      payDay,
      text('', 3),
      '1',
      bank,
      zeros(1, 7),
    ],
    ...entries.map(({ receiving, checkDigit, cents, employee, trace }) => [
      '622',
      receiving,
      checkDigit,
      text((employee.bank_account ?? '').replace(/\W/g, ''), 17),
      zeros(cents, 10),
      text(employee.employee_id.replaceAll('-', ''), 15),
      text(employee.employee_name, 22),
      text('', 2),
      '0',
      trace,
    ]),
    [
      '8220',
      zeros(entries.length, 6),
      control,
      text(companyId, 10),
      text('', 25),
      bank,
      zeros(1, 7),
    ],
  ].map((fields) => fields.join(''))
  const blocks = Math.ceil((records.length + 1) / recordsPerBlock)
  records.push(
    ['9', zeros(1, 6), zeros(blocks, 6), zeros(entries.length, 8), control, text('', 39)].join(''),
  )
  while (records.length < blocks * recordsPerBlock) records.push('9'.repeat(recordLength))
  return { content: records.join('\n'), total: total / 100, count: entries.length }
}
