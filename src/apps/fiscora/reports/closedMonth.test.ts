import { expect, it } from 'vitest'
import { openTestCompany } from '../../../../tests/ground/financeCompany.ts'

it('says of a closed month what held then, whatever is paid, voided or sold since', async () => {
  const c = await openTestCompany('EUR')
  const ask = async <Answer = unknown>(name: string, args: object = {}) =>
    (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
  const bank = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Main', account_id: c.accounts['1010'], currency: 'EUR' },
  })
  const opening = { p_bank_account_id: bank, p_date: '2026-10-31', p_amount: 5000 }
  await c.call('ledgra_post_bank_opening', opening)
  const vat = await c.add('ledgra_tax_rates', { name: 'VAT 20%', rate: 20 })
  const aster = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const lumen = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  const warehouse = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  const lamp = await c.add('ledgra_items', { name: 'Desk lamp', track_inventory: true })
  await ask('ledgra_post_opening_stock', {
    p_opening: { posting_date: '2026-10-31' },
    p_lines: [{ item_id: lamp, warehouse_id: warehouse, quantity: 100, unit_cost: 10 }],
  })
  const paper = (kind: string, contact_id: string, issue_date: string, quantity: number) =>
    c.save(
      kind,
      { contact_id, issue_date, due_date: issue_date },
      [
        {
          ...{ description: 'Lamp', quantity, unit_price: 30, tax_rate_id: vat },
          ...(kind === 'invoice' && { item_id: lamp }),
        },
      ],
      kind === 'bill' ? 'awaiting_payment' : 'sent',
    )
  const [paid, voided] = [
    await paper('invoice', aster, '2026-11-10', 10),
    await paper('invoice', aster, '2026-11-12', 5),
  ]
  const bill = await paper('bill', lumen, '2026-11-15', 20)
  await c.call('ledgra_deliver_invoice', { p_invoice_id: paid.id })
  await c.add('ledgra_period_locks', { lock_through_date: '2026-11-30' })

  const november = { p_from: '2026-11-01', p_to: '2026-11-30' }
  const day = { p_today: '2026-11-30' }
  const told = async () => ({
    owedToUs: await ask('ledgra_aging', { p_kind: 'invoice', ...day }),
    owedByUs: await ask('ledgra_aging', { p_kind: 'bill', ...day }),
    open: (
      await ask<{ total: number }>('ledgra_report_documents', {
        ...{ p_kind: 'invoice', p_where: { open: true }, ...day },
      })
    ).total,
    stock: await ask('ledgra_inventory_valuation', { p_day: '2026-11-30' }),
    books: await ask('ledgra_check_books', { p_day: '2026-11-30' }),
    tax: await ask('ledgra_tax_by_rate', november),
    vendors: await ask('ledgra_billed_vendors', november),
    summary: await ask('ledgra_executive_summary', { p_year: 2026, p_month: 11 }),
    filing: await c.sql("select app.tax_return_totals($1, '2026-11-01', '2026-11-30') as totals", [
      c.companyId,
    ]),
  })
  const before = await told()
  expect(before).toMatchObject({
    owedToUs: [{ days30: 540, total: 540 }],
    owedByUs: [{ total: 720 }],
    open: 540,
    stock: [{ quantity: 90, unitCost: 10, valueCost: 900 }],
    tax: [{ outputBase: 450, outputTax: 90, inputBase: 600, inputTax: 120 }],
    summary: { current: { arOutstanding: 540, apOutstanding: 720, invoiceCount: 2 } },
  })

  await c.pay('invoice', paid.id, {
    amount: 360,
    payment_date: '2026-12-05',
    bank_account_id: bank,
  })
  await c.move('invoice', voided.id, 'void')
  await c.move('bill', bill.id, 'void')
  const later = await paper('invoice', aster, '2026-12-10', 1)
  await c.call('ledgra_deliver_invoice', { p_invoice_id: later.id })
  const { error } = await c.owner.client
    .from('ledgra_items')
    .update({ is_active: false })
    .eq('id', lamp)
  expect(error).toBeNull()
  expect(await told()).toEqual(before)

  // What was voided is taken off on the day on which that happened.
  const since = { p_from: '2027-01-01' }
  expect(await ask('ledgra_tax_by_rate', since)).toMatchObject([
    { outputBase: -150, outputTax: -30, inputBase: -600, inputTax: -120 },
  ])
  expect(await ask('ledgra_contact_revenue', { p_kind: 'income', ...since })).toMatchObject({
    rows: [{ count: 0, total: -180 }],
  })

  // The bank account began with nothing after all.
  const [entry] = await c.sql<{ id: string }>(
    "select id from ledgra_journal_entries where source_type = 'bank_opening'",
  )
  await c.call('ledgra_reverse_entry', { p_entry_id: entry!.id })
  expect(await c.sql('select balance::int from ledgra_bank_accounts')).toEqual([{ balance: 360 }])
  await c.backend.close()
})

it('keeps in a closed month the payment and the expense that were taken back after it', async () => {
  const c = await openTestCompany('EUR')
  const ask = async <Answer = unknown>(name: string, args: object = {}) =>
    (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
  const bank = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Main', account_id: c.accounts['1010'], currency: 'EUR' },
  })
  const aster = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const lumen = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  const days = { issue_date: '2026-11-10', due_date: '2026-11-10' }
  const work = [{ description: 'Work', quantity: 1, unit_price: 300 }]
  const invoice = await c.save('invoice', { contact_id: aster, ...days }, work, 'sent')
  await c.pay('invoice', invoice.id, {
    ...{ amount: 300, payment_date: '2026-11-20', bank_account_id: bank },
  })
  const project_id = await c.add('ledgra_projects', { name: 'Atrium' })
  const lunch = await ask<{ id: string }>('ledgra_save_expense', {
    p_expense: {
      ...{ date: '2026-11-12', description: 'Lunch', amount: 40, contact_id: lumen, project_id },
      category_account_id: c.accounts['6400'],
    },
  })
  await c.call('ledgra_approve_expense', { p_id: lunch.id })
  await c.add('ledgra_period_locks', { lock_through_date: '2026-11-30' })

  const told = async (period: object) => ({
    banks: await ask('ledgra_bank_summary', period),
    spending: await ask('ledgra_contact_revenue', { p_kind: 'spending', ...period }),
    projects: await ask('ledgra_project_profits', period),
  })
  const november = { p_from: '2026-11-01', p_to: '2026-11-30' }
  const before = await told(november)
  expect(before).toMatchObject({
    banks: [{ opening: 0, moneyIn: 300, closing: 300 }],
    spending: { grandTotal: 40, rows: [{ name: 'Lumen Works', count: 1, expenseTotal: 40 }] },
    projects: [{ cost: 40 }],
  })

  const [payment] = await c.sql<{ id: string }>('select id from ledgra_invoice_payments')
  await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: payment!.id })
  await c.call('ledgra_reject_expense', { p_id: lunch.id, p_reason: 'Private' })
  expect(await told(november)).toEqual(before)
  expect(await told({ p_from: '2026-12-01' })).toMatchObject({
    banks: [{ opening: 300, moneyOut: 300, closing: 0 }],
    spending: { grandTotal: -40, rows: [{ name: 'Lumen Works', count: 0 }] },
  })
  expect(await told({})).toMatchObject({ banks: [{ closing: 0 }], spending: { grandTotal: 0 } })

  // The bank won't tell of either, so nothing is matched with them.
  expect(await c.call('ledgra_reconciliation_desk', { p_bank_account_id: bank })).toMatchObject({
    postings: [],
  })
  const [line] = await c.sql<{ id: string }>(
    `insert into ledgra_bank_transactions (company_id, bank_account_id, date, amount, txn_type)
     values ($1, $2, '2026-12-02', 300, 'credit') returning id`,
    [c.companyId, bank],
  )
  const [posting] = await c.sql<{ id: string }>(
    "select id from ledgra_bank_transactions where from_books and txn_type = 'credit'",
  )
  await expect(
    c.call('ledgra_match_bank_lines', {
      p_line_id: line!.id,
      p_candidate_id: posting!.id,
    }),
  ).rejects.toThrow('taken back')
  await c.backend.close()
})

it('counts in a return what was booked to the accounts that a tax rate had then', async () => {
  const c = await openTestCompany()
  const city = { name: 'City tax', account_type: 'liability' }
  const account = await c.add('ledgra_accounts', { code: '2211', ...city })
  const rate = await c.add('ledgra_tax_rates', {
    name: 'City',
    rate: 10,
    output_account_id: account,
  })
  const aster = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const sell = (unit_price: number) =>
    c.save(
      'invoice',
      { contact_id: aster, issue_date: '2026-12-10', due_date: '2026-12-10' },
      [{ description: 'Advice', quantity: 1, unit_price, tax_rate_id: rate }],
      'sent',
    )
  const taxOf = async (from: string, to: string) => {
    const [found] = await c.sql<{ tax: number }>(
      "select (app.tax_return_totals($1, $2, $3) ->> 'output_tax')::float as tax",
      [c.companyId, from, to],
    )
    return found!.tax
  }
  const first = await sell(100)
  const { error } = await c.owner.client
    .from('ledgra_tax_rates')
    .update({ output_account_id: c.accounts['2200'] })
    .eq('id', rate)
  expect(error).toBeNull()
  await sell(200)
  await c.move('invoice', first.id, 'void', { date: '2027-01-02' })
  // Whatever else is booked to the former account is no tax.
  await c.call('ledgra_post_entry', {
    p_company_id: c.companyId,
    p_entry: { date: '2026-12-20' },
    p_lines: [
      { account_id: c.accounts['6400'], debit: 7 },
      { account_id: account, credit: 7 },
    ],
  })
  expect(await taxOf('2026-12-01', '2026-12-31')).toBe(30)
  expect(await taxOf('2027-01-01', '2027-01-31')).toBe(-10)
  await c.backend.close()
})
