import { expect, it } from 'vitest'
import { matchColumns } from '#lib/tables/fields.ts'
import { readRecords } from '#lib/tables/records.ts'
import { contractImportFields as fields, importedContract } from './importContracts.ts'

const read = (headers: string[], rows: string[][]) =>
  readRecords([headers, ...rows], {
    fields,
    match: matchColumns(headers, fields),
    conventions: { decimal: ',', dayOrder: 'day-first' },
    headerRow: 0,
  })

it('takes a contract that says only its name, and one that says all in words', () => {
  const { records, problems } = read(
    [
      'Name',
      'Supplier',
      'Type',
      'State',
      'Amount',
      'Currency',
      'Start',
      'End',
      'Auto Renew',
      'Tags',
    ],
    [
      ['Cleaning', '', '', '', '', '', '', '', '', ''],
      [
        'Rent',
        'Halden Ltd',
        'Lease',
        'Signed',
        '1.234,56',
        'eur',
        '1.2.2026',
        '31.1.2028',
        'YES',
        'a, b,',
      ],
    ],
  )
  expect(problems).toEqual([])
  const [plain, whole] = records.map((record) => importedContract(record, 'USD'))
  expect(plain).toMatchObject({
    title: 'Cleaning',
    contract_type: 'custom',
    status: 'draft',
    priority: 'medium',
    currency: 'USD',
    value: null,
    auto_renew: false,
  })
  expect(whole).toMatchObject({
    counterparty: 'Halden Ltd',
    contract_type: 'lease',
    status: 'active',
    value: 1234.56,
    currency: 'EUR',
    effective_date: '2026-02-01',
    expiration_date: '2028-01-31',
    auto_renew: true,
    tags: ['a', 'b'],
  })
})

it('reads a German list, and takes no unknown word for “no”', () => {
  const headers = ['Bezeichnung', 'Vertragspartner', 'Betrag', 'Währung', 'Ende', 'Kündigungsfrist']
  const rows = ['ja', 'Nein', 'vielleicht'].map((renews) => [
    ...['Miete', 'Müller GmbH', '12.500,00 €', '', '31.12.2027', '90'],
    renews,
  ])
  const { records, problems } = read([...headers, 'Verlängert sich'], rows)
  expect(problems.map(({ reason }) => reason)).toEqual(['Neither yes nor no: vielleicht'])
  const [first, second] = records.map((record) => importedContract(record, 'USD'))
  expect(first).toMatchObject({
    ...{ title: 'Miete', counterparty: 'Müller GmbH', value: 12500, currency: 'EUR' },
    ...{ expiration_date: '2027-12-31', notice_period_days: 90, auto_renew: true },
  })
  expect(second?.auto_renew).toBe(false)
})

it('counts notice periods in months back from the end, and none too late', () => {
  const headers = ['Title', 'End', 'Notice period', 'Last day for notice']
  const notice = (...cells: string[]) => {
    const { records, problems } = read(headers, [['A', ...cells]])
    if (problems[0]) return problems[0].reason
    const contract = importedContract(records[0]!, 'USD')
    return contract.renewal_notice_date ?? contract.notice_period_days
  }
  expect(notice('28.2.2027', '3 months', '')).toBe('2026-11-30')
  expect(notice('29.2.2028', '3 Monate', '')).toBe('2027-11-30')
  expect(notice('31.12.2027', '1 year', '')).toBe('2026-12-31')
  expect(notice('31.12.2027', '3 months', '15.9.2027')).toBe('2027-09-15')
  expect(notice('31.12.2027', '6 weeks', '')).toBe(42)
  expect(notice('', '3 months', '')).toBe(93)
  expect(notice('31.12.2027', 'to the quarter', '')).toMatch(/^Neither/)
})

it('leaves out what can’t be read, with the reason', () => {
  const headers = ['Title', 'Type', 'Status', 'Value']
  const row = (...cells: string[]) => read(headers, [cells]).problems.map(({ reason }) => reason)
  expect(row('', 'nda', 'draft', '1')).toEqual(['Missing'])
  expect(row('A', 'Barter', 'Lost', '-10')).toEqual([
    'Invalid type: Barter',
    'Invalid status: Lost',
    'Invalid value',
  ])
})
