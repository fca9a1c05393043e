import { expect, it } from 'vitest'
import { readCsv } from '#lib/csv.ts'
import { mapContacts, newContacts, toImportSheet } from '#lib/ledger/listImport.ts'
import { settleConventions } from '#lib/tables/conventions.ts'
import { contactsCsv } from './contactFile.ts'

it('reads contacts back from their own file as they were', () => {
  const contact = {
    name: 'Übersee & Söhne',
    company_name: 'Übersee, Ltd',
    email: 'post@uebersee.example',
    phone: '+49 40 1234',
    tax_id: 'DE0123',
    contact_type: 'both',
    payment_terms: 0,
    currency: 'EUR',
    tags: ['a, b', 'vip'],
    notes: 'First line\nsecond "line"',
  }
  const plain = { ...contact, name: 'Plain', payment_terms: null, tags: [], contact_type: 'vendor' }
  const file = contactsCsv([contact, plain])
  const cells = readCsv(file)
  const { rows, errors } = mapContacts(toImportSheet(cells, settleConventions(cells)))
  expect(errors).toEqual([])
  const brought = newContacts(rows, [], 'customer')
  expect(brought).toEqual([contact, plain])
  expect(contactsCsv(brought)).toBe(file)
})
