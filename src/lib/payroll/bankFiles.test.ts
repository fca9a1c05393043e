import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { validateXML } from 'xmllint-wasm'
import {
  type BankFileCompany,
  type BankFileEmployee,
  bankFileName,
  buildPayrollBankFile,
  missingBankData,
} from './bankFiles.ts'

const company: BankFileCompany = {
  company_name: 'Lumière & Sons',
  company_id_number: '12-3456789',
  company_routing: '021000021',
  company_account: '998877',
  company_iban: 'GB33 BUKB 2020 1555 5555 55',
  payment_date: '2027-01-29',
  period_start: '2027-01-01',
  period_end: '2027-01-31',
  currency: 'USD',
}
const employee: BankFileEmployee = {
  employee_id: 'hr-0f6f1d6e-2f0b-4b57-9a9c-111122223333',
  employee_name: 'Zoë\nO’Hara',
  bank_account: '12-345 678',
  bank_routing: '011401533',
  iban: 'AE070331234567890123456',
  labour_card: '915012345663',
  net_pay: 12.5,
}
const now = new Date(2027, 0, 28, 9, 5)
const write = (
  format: 'ACH' | 'SEPA' | 'WPS',
  more: Partial<BankFileCompany> = {},
  people = [employee],
) => buildPayrollBankFile(format, { ...company, ...more }, people, now)

it('writes ACH records to the letter, in whole blocks of ten', () => {
  const { content, total, count } = write('ACH')
  expect(content.split('\n')).toEqual([
    '101 02100002101234567892701280905A094101Lumiere & Sons         FISCORA PAYROLL                ',
    '5220Lumiere & Sons                      123456789 PPDPAYROLL   270129270129   1021000020000001',
    // The check digit is the routing number's ninth.
    '62201140153312345678         0000001250hr0f6f1d6e2f0b4Zoe OHara               0021000020000001',
    '82200000010001140153000000000000000000001250123456789                          021000020000001',
    `9000001000001000000010001140153000000000000000000001250${' '.repeat(39)}`,
    ...Array(5).fill('9'.repeat(94)),
  ])
  expect([total, count]).toEqual([12.5, 1])
  const blocks = [0, 6, 7].map((size) => {
    const records = write('ACH', {}, Array(size).fill(employee)).content.split('\n')
    expect(new Set(records.map(({ length }) => length))).toEqual(new Set([94]))
    return records.length
  })
  expect(blocks).toEqual([10, 10, 20])
})

it('writes a record for each wage, and their sum at the end', () => {
  const people = [
    { ...employee, variable_pay: 2.5, leave_days: 1 },
    { ...employee, net_pay: 4000.1 },
  ]
  const own = { currency: 'AED', company_id_number: '123456', company_routing: '802420101' }
  expect(write('WPS', own, people).content.split('\n')).toEqual([
    'EDR,00915012345663,011401533,AE070331234567890123456,2027-01-01,2027-01-31,31,10.00,2.50,1',
    'EDR,00915012345663,011401533,AE070331234567890123456,2027-01-01,2027-01-31,31,4000.10,0.00,0',
    'SCR,0000000123456,802420101,2027-01-28,0905,012027,2,4012.60,AED,Lumiere & Sons',
  ])
  expect(bankFileName('WPS', { ...company, ...own }, now)).toBe('0000000123456270128090500.SIF')
  expect(bankFileName('ACH', company, now)).toBe('payroll-ACH-2027-01-29.ach')
})

it('writes credit transfers that fit the published message, with and without an IBAN', async () => {
  const indian = {
    ...employee,
    iban: '',
    bank_routing: 'HDFC0000123',
    employee_name: 'Ravi <R&D>\uffff',
  }
  const files = [
    write('SEPA', { company_bic: 'BUKBGB22' }, Array(120).fill(employee)),
    write(
      'SEPA',
      {
        company_iban: null,
        company_routing: 'HDFC0000999',
        clearing_code: 'INFSC',
        currency: 'INR',
      },
      [indian],
    ),
  ]
  const schema = await readFile(new URL('./creditTransfer.xsd', import.meta.url), 'utf8')
  const xml = files.map(({ content }, i) => ({ fileName: `${i}.xml`, contents: content }))
  expect((await validateXML({ xml, schema })).errors).toEqual([])
  expect(files.map(({ content }) => content.includes('<CdtrAgt>'))).toEqual([false, true])
  expect(files[0]!.content).toContain('<CtrlSum>1500.00</CtrlSum>')
  expect(files[1]!.content).toContain('<Nm>Ravi &lt;R&amp;D&gt; </Nm>')
})

it('names what a bank would send a file back for', () => {
  const bare = { employee_id: 'a', employee_name: 'Ida', net_pay: 1 }
  const mistakes = [
    { ...employee, bank_routing: '011401534' },
    bare,
    { ...employee, bank_account: '1'.repeat(25) },
  ]
  expect(missingBankData('ACH', company, [employee, ...mistakes])).toEqual({
    company: [],
    employees: [
      { name: employee.employee_name, lacks: 'routing number' },
      { name: 'Ida', lacks: 'account number, routing number' },
      { name: employee.employee_name, lacks: 'account number of at most 17 signs' },
    ],
  })
  // A file of plain letters has room for "Soren", and none for a name without any.
  const names = ['Søren Łuk', '王芳'].map((employee_name) => ({ ...employee, employee_name }))
  expect(missingBankData('ACH', company, names).employees).toEqual([
    { name: '王芳', lacks: 'name in Latin letters' },
  ])
  expect(write('ACH', {}, names).content).toContain('Soren Luk ')
  // One wrong digit in an IBAN.
  const mistyped = { ...employee, iban: 'AE070331234567890123465' }
  expect(missingBankData('SEPA', company, [employee, mistyped]).employees).toHaveLength(1)
  expect(
    missingBankData('WPS', { ...company, company_routing: null }, [employee]).company,
  ).toHaveLength(2)
})
