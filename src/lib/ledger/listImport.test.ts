import { expect, it } from 'vitest'
import { mapBills, mapContacts, mapInvoices, newContacts, toImportSheet } from './listImport.ts'

const sheet = (text: string) =>
  toImportSheet(
    text
      .trim()
      .split('\n')
      .map((line) => line.split('|')),
    { dayOrder: 'month-first' },
  )

it('reads contacts, and stops at rows without a name', () => {
  const read = mapContacts(
    sheet(`
Name|E-mail|Terms|Tags|Type
Aster Studio|a@aster.example|30 days|vip; wholesale, ,export|Customer
|nobody@example.com|||
Bell|b@bell.example|Net 30||
Cobalt||0||`),
  )
  expect(read.errors).toEqual(['Row 3: Missing required "Name" field'])
  expect(read.rows.map(({ payment_terms, tags }) => [payment_terms, tags])).toEqual([
    [30, ['vip', 'wholesale', 'export']],
    [null, []],
    [0, []],
  ])
  expect(mapContacts(sheet('Name|Email')).errors).toEqual(['No data rows found in file'])
})

it('reads the days of documents, and numbers bills by their place', () => {
  const invoices = mapInvoices(
    sheet(`
Invoice #|Date|Due|Status
A-1|03/04/2026|2026-04-01|
|03/04/2026|04/01/2026|
A-3||04/01/2026|
A-4|03/04/2026|soon|`),
    'EUR',
  )
  expect(invoices.rows).toEqual([
    {
      invoice_number: 'A-1',
      status: 'draft',
      issue_date: '2026-03-04',
      due_date: '2026-04-01',
      currency: 'EUR',
      notes: '',
    },
  ])
  expect(invoices.errors).toEqual([
    'Row 3: Missing "Invoice #"',
    'Row 4: Missing "Issue Date"',
    'Row 5: "soon" in "Due Date" is no date',
  ])
  const bills = mapBills(
    sheet(`
Bill Date|Due Date
|01/31/2026
01/01/2026|01/31/2026`),
  )
  expect(bills.rows.map(({ bill_number }) => bill_number)).toEqual(['BILL-0002'])
  expect(mapBills(sheet('Bill #|Date'))).toMatchObject({ rows: [], errors: [], warnings: [] })
})

it('adds each contact of a file once, however often the file comes', () => {
  const { rows } = mapContacts(
    sheet('Name|Type|Terms|Currency\nOak Inn||900|eur\noak inn|||\nPine|Supplier|30|€\nElm|||'),
  )
  const added = newContacts(rows, [{ name: 'ELM' }], 'customer')
  expect(added).toMatchObject([
    { name: 'Oak Inn', contact_type: 'customer', payment_terms: null, currency: 'EUR' },
    { name: 'Pine', contact_type: 'vendor', payment_terms: 30, currency: null },
  ])
  expect(newContacts(rows, [...added, { name: 'Elm' }], 'customer')).toEqual([])
})
