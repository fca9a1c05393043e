import { expect, it, test } from 'vitest'
import {
  canArchiveContact,
  describeArchiveCheck,
  planContactMerge,
  validateContact,
} from './contacts.ts'
import { type CreditContact, creditStatus } from './creditStatus.ts'
import { buildEinvoiceBlock, checkEinvoiceReadiness, encodeTlv } from './einvoice.ts'
import { parseDayList } from './parseDayList.ts'
import { validateRecurringSchedule } from './recurringSchedule.ts'

it('finds what is wrong with a contact, but not that it is itself', () => {
  const others = [{ id: 'a', name: 'acme ', email: 'Post@acme.example' }]
  const codes = (contact: object, id?: string) =>
    validateContact(contact, others, id).map(({ code }) => code)
  expect(codes({ name: 'ACME', email: 'post@acme.example' })).toEqual([
    'duplicate_name',
    'duplicate_email',
  ])
  expect(codes({ name: 'ACME', email: 'post@acme.example', payment_terms: 365 }, 'a')).toEqual([])
  expect(
    codes({
      name: 'x'.repeat(121),
      email: 'nobody',
      phone: 'call me',
      payment_terms: 366,
      credit_limit: -1,
      currency: 'EURO',
    }),
  ).toEqual([
    'name_too_long',
    'invalid_email',
    'invalid_phone',
    'invalid_payment_terms',
    'invalid_credit_limit',
    'invalid_currency',
  ])
})

it('keeps contacts who owe something, or have others below them', () => {
  const contact = {
    id: 'a',
    contact_type: 'customer',
    is_active: true,
    outstanding_balance: 0.004,
    parent_contact_id: null,
    credit_limit: null,
  }
  const child = { ...contact, id: 'b', parent_contact_id: 'a' }
  const say = (one: typeof contact, all: (typeof contact)[] = []) =>
    describeArchiveCheck(canArchiveContact(one, all))
  expect(say(contact, [{ ...child, is_active: false } as never])).toBe('Ready to archive')
  expect(say({ ...contact, outstanding_balance: -0.01 })).toMatch('Outstanding balance of -0.01')
  expect(say(contact, [child, { ...child, id: 'c' }] as never)).toMatch('Has 2 active sub-contact')
})

it('plans what becomes of two contacts, and merges no vendor into a customer', () => {
  const contact = {
    id: 'a',
    contact_type: 'vendor',
    is_active: true,
    outstanding_balance: -0.1,
    parent_contact_id: null,
    credit_limit: null,
    email: 'a@x.example',
    phone: ' ',
    company_name: null,
    tags: ['new', ''],
  }
  const all = [
    contact,
    { ...contact, id: 'b', outstanding_balance: -0.2, email: '', phone: '12345', tags: null },
    { ...contact, id: 'c', contact_type: 'customer' },
    { ...contact, id: 'd', contact_type: 'both' },
  ]
  expect(planContactMerge('a', 'b', all)).toEqual({
    ok: true,
    combinedBalance: -0.3,
    mergedTags: ['new'],
    keptFields: { email: 'a@x.example' },
  })
  expect(planContactMerge('d', 'a', all).ok).toBe(true)
  const refusal = (from: string, to: string) => planContactMerge(from, to, all)
  expect(refusal('a', 'c')).toEqual({ ok: false, reason: 'type_mismatch' })
  expect(refusal('a', 'a')).toEqual({ ok: false, reason: 'same_contact' })
  expect(refusal('x', 'a')).toEqual({ ok: false, reason: 'source_not_found' })
})

const account: CreditContact = {
  id: 'parent',
  name: 'Parent',
  display_name: null,
  parent_contact_id: null,
  billing_rollup_to_parent: false,
  credit_limit: 500,
  credit_limit_currency: 'USD',
  credit_limit_enforced: true,
  credit_limit_policy: null,
  credit_hold: false,
  credit_hold_reason: null,
}
test.each([
  [449.99, {}, 'ok', 'Within credit limit'],
  [450, {}, 'warning', 'Near limit (90%)'],
  [500, {}, 'warning', 'Near limit (100%)'],
  [500.01, {}, 'over', 'Over limit by 0.01'],
  [900, { credit_limit_enforced: false }, 'ok', 'Within credit limit'],
  [0, { credit_limit: 0 }, 'ok', 'Within credit limit'],
  [10, { credit_limit: 0 }, 'over', 'Over limit by 10.00'],
  [0, { credit_hold: true }, 'hold', 'Account on credit hold'],
])('judges %d owed against the limit', (owed, changes, level, message) => {
  const contact = { ...account, ...changes }
  expect(creditStatus(contact, [contact], { parent: owed })).toMatchObject({ level, message })
})
it("holds a family's balance against the parent's limit", () => {
  const child = {
    ...account,
    id: 'child',
    parent_contact_id: 'parent',
    billing_rollup_to_parent: true,
    credit_limit: null,
  }
  const owed = { parent: 300, child: 250 }
  expect(creditStatus(child, [account, child], owed)).toMatchObject({
    contactId: 'child',
    effectiveContactId: 'parent',
    outstanding: 550,
    level: 'over',
  })
})

const company = { legal_name: 'Al Mina', tax_id: '', settings: {} }
test.each([
  [{ regime: 'none', vatNumber: '' }, []],
  [{ regime: 'sa_zatca', vatNumber: '310122393500003' }, []],
  [
    { regime: 'sa_zatca', vatNumber: '410122393500003' },
    ['ZATCA VAT numbers are 15 digits, starting and ending with 3.'],
  ],
  [{ regime: 'sa_zatca', vatNumber: '' }, ['Missing VAT/TRN registration number.']],
])('says what an e-invoice lacks: %j', (settings, messages) => {
  expect(checkEinvoiceReadiness({ sellerName: '', ...settings }, company)).toEqual(messages)
})

it('writes the code of a Saudi invoice as its tax authority reads it', () => {
  const block = buildEinvoiceBlock(
    {
      name: 'Bobs Records',
      tax_id: '310122393500003',
      settings: { einvoicing: { regime: 'sa_zatca' } },
    },
    { issue_date: '2022-04-25', total: 1000, tax_total: 150 },
    new Date('2022-04-25T15:30:00Z'),
  )
  // The authority's own published example.
  expect(block?.qrPayload).toBe(
    'AQxCb2JzIFJlY29yZHMCDzMxMDEyMjM5MzUwMDAwMwMUMjAyMi0wNC0yNVQxNTozMDowMFoEBzEwMDAuMDAFBjE1MC4wMA==',
  )
  const lengths = [256, 300].map((count) => encodeTlv([[1, 'a'.repeat(count)]])[1])
  expect([...lengths, encodeTlv([[1, 'ش'.repeat(200)]])[1]]).toEqual([254, 255, 254])
})

it('reads schedules and lists of days as they are typed', () => {
  const template_data = { lines: [{ description: 'Support', amount: 0 }] }
  expect(
    validateRecurringSchedule({
      name: ' ',
      contact_id: 'a',
      next_date: '2027-01-31',
      end_date: '2027-01-31',
      interval_count: 1.5,
      template_data,
    }),
  ).toEqual([
    'Profile name is required',
    'Interval must be at least 1',
    'At least one invoice line with a positive amount is required',
  ])
  expect(['7,3,7', '0, -2, abc, 10', '3.5, 7d', ''].map(parseDayList)).toEqual([
    [7, 3, 7],
    [10],
    [3, 7],
    [],
  ])
})
