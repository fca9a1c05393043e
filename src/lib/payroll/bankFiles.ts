import type { Day } from '../day.ts'
import { writeAchFile } from './achFile.ts'
import { writeCreditTransfer } from './creditTransfer.ts'
import { readBankCode, readIban, readRoutingNumber } from './iban.ts'
import { plainLetters } from './plainText.ts'
import { writeWageFile } from './wageFile.ts'

export type BankFileFormat = 'ACH' | 'SEPA' | 'WPS'

export const bankFileFormats: Record<BankFileFormat, { label: string; extension: string }> = {
  ACH: { label: 'ACH credits (NACHA)', extension: 'ach' },
  SEPA: { label: 'Credit transfer (ISO 20022)', extension: 'xml' },
  WPS: { label: 'Wage Protection System (SIF)', extension: 'sif' },
}

/** The company and the account that pays. */
export interface BankFileCompany {
  company_name: string
  /** The tax number; for the Wage Protection System the number of the establishment. */
  company_id_number: string
  company_routing?: string | null
  company_account?: string | null
  company_iban?: string | null
  company_bic?: string | null
  /** Under which clearing code a plain account's routing number is known, as "GBDSC". */
  clearing_code?: string
  payment_date: Day
  period_start: Day
  period_end: Day
  currency: string
}

export interface BankFileEmployee {
  employee_id: string
  employee_name: string
  bank_account?: string | null
  bank_routing?: string | null
  iban?: string | null
  labour_card?: string | null
  net_pay: number
  /** The part of the net pay that changes from month to month. */
  variable_pay?: number
  /** Days of leave without pay. */
  leave_days?: number
}

export interface BankFile {
  content: string
  total: number
  count: number
}

const writers = { ACH: writeAchFile, SEPA: writeCreditTransfer, WPS: writeWageFile }

/** The file with which a bank is told whom to pay. Ask `missingBankData` first. */
export const buildPayrollBankFile = (
  format: BankFileFormat,
  company: BankFileCompany,
  employees: readonly BankFileEmployee[],
  now = new Date(),
): BankFile => writers[format](company, employees, now)

const digitsOf = (text: string | null | undefined) => (text ?? '').replace(/\D/g, '')

/** What someone lacks to be paid by a file, or nothing. */
export function missingOf(
  format: BankFileFormat,
  clearingCode: string | undefined,
  employee: Omit<BankFileEmployee, 'employee_id' | 'employee_name' | 'net_pay'>,
): string | undefined {
  const { iban, bank_account, bank_routing, labour_card } = employee
  // What doesn't fit would be cut, and another account might be paid.
  const room = format === 'ACH' ? 17 : 34
  const account = (bank_account ?? '').replace(/\W/g, '')
  const isTooLong = account.length > room && `account number of at most ${room} signs`
  const hasPlainAccount = account && readBankCode(clearingCode, bank_routing)
  const missing: Record<BankFileFormat, (string | false)[]> = {
    ACH: [
      !account && 'account number',
      isTooLong,
      !readRoutingNumber(bank_routing) && 'routing number',
    ],
    WPS: [
      !readIban(iban) && 'IBAN',
      digitsOf(bank_routing).length !== 9 && 'bank’s 9-digit routing code',
      !digitsOf(labour_card) && 'labour card number',
    ],
    SEPA: [
      // One that was mistyped is mended, never passed over.
      !readIban(iban) &&
        (iban?.trim() || !hasPlainAccount) &&
        (clearingCode ? 'IBAN, or account number and bank code' : 'IBAN'),
      !readIban(iban) && isTooLong,
    ],
  }
  return missing[format].filter(Boolean).join(', ') || undefined
}

/** What the bank would send the file back for, in words that say where to enter it. */
export function missingBankData(
  format: BankFileFormat,
  company: BankFileCompany,
  employees: readonly BankFileEmployee[],
): { company: string[]; employees: { name: string; lacks: string }[] } {
  const { clearing_code } = company
  // These formats know no other letters, and a name written in none of them would stay blank.
  const lacksName = (name: string) => format !== 'SEPA' && !plainLetters(name)
  const own: (string | false)[] =
    format === 'ACH'
      ? [
          company.currency !== 'USD' && 'ACH files pay US dollars only',
          !readRoutingNumber(company.company_routing) && 'the bank account’s routing number',
          !/\d/.test(company.company_id_number) && 'the company’s tax number',
        ]
      : format === 'WPS'
        ? [
            company.currency !== 'AED' && 'the Wage Protection System pays dirhams only',
            digitsOf(company.company_routing).length !== 9 &&
              'the bank account’s 9-digit routing code',
            !/^\d{1,13}$/.test(digitsOf(company.company_id_number)) &&
              'the establishment’s number at the Ministry of Human Resources (up to 13 digits)',
          ]
        : [
            !readIban(company.company_iban) &&
              !(company.company_account && readBankCode(clearing_code, company.company_routing)) &&
              'the bank account’s IBAN',
          ]
  return {
    company: [
      lacksName(company.company_name) && 'the company’s name in Latin letters',
      ...own,
    ].filter((text) => text !== false),
    employees: employees.flatMap((employee) => {
      const { employee_name: name } = employee
      const lacks = [
        format === 'ACH' && lacksName(name) && 'name in Latin letters',
        missingOf(format, clearing_code, employee),
      ].filter(Boolean)
      return lacks.length > 0 ? [{ name, lacks: lacks.join(', ') }] : []
    }),
  }
}

/** The name under which the file is handed over; the Wage Protection System asks for one of its own. */
export function bankFileName(
  format: BankFileFormat,
  { company_id_number, payment_date }: BankFileCompany,
  now = new Date(),
): string {
  const { extension } = bankFileFormats[format]
  if (format !== 'WPS') return `payroll-${format}-${payment_date}.${extension}`
  const two = (value: number) => String(value % 100).padStart(2, '0')
  const moment = [
    now.getFullYear(),
    now.getMonth() + 1,
    now.getDate(),
    now.getHours(),
    now.getMinutes(),
    now.getSeconds(),
  ]
  return `${digitsOf(company_id_number).padStart(13, '0')}${moment.map(two).join('')}.SIF`
}
