/*
 * Enters two past months out of order and with mistakes, then checks that the corrections leave
 * the right figures on the right dates. The first test goes through sales, a return, bills, pay,
 * an expense and a stock count, then closes November and deletes a payment behind the lock. The
 * second changes names, an address and a tax rate under existing invoices, and rejects one of two
 * expenses repaid together. Both use one company kept in euros, so the second depends on the
 * first: it takes over its bank account and measures its postings from a trial balance taken at
 * the start.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'
import { keepOwnLedger } from '../../../tests/ground/ownLedger.ts'

let c: TestCompany
beforeAll(async () => {
  c = await openTestCompany('EUR')
})
afterAll(() => c.backend.close())

type Row = Record<string, unknown> & { id: string }
const today = new Date().toISOString().slice(0, 10)

/**
 * A bookkeeper writes up November and December in January: everything is late, much of it wrong at first. The figures
 * beside it are those of a ledger kept by hand, and hold on 30 November, on 31 December and today.
 */
it('gives every month its own figures when they are written up in January', async () => {
  const { expectBookedAndOwed: expectBooked } = keepOwnLedger(c)
  const ask = async <Answer = Row>(name: string, args: object = {}) =>
    (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
  // Table and column names can't be bound as parameters, so they are put into the text and only
  // the id is bound.
  const read = (table: string, where: string, id: string) =>
    c.sql<Row>(`select * from ${table} where ${where} = $1`, [id])
  const bank = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Main', account_id: c.accounts['1010'], currency: 'EUR' },
  })
  const vat = await c.add('ledgra_tax_rates', { name: 'VAT 20%', rate: 20, is_default: true })
  const aster = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const lumen = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  const warehouse = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  const lamp = await c.add('ledgra_items', { name: 'Desk lamp', track_inventory: true })
  await ask('ledgra_post_opening_stock', {
    p_opening: { posting_date: '2026-10-31', reference: 'Opening' },
    p_lines: [{ item_id: lamp, warehouse_id: warehouse, quantity: 100, unit_cost: 10 }],
  })
  await expectBooked('opening', ['2026-10-31', { 1300: 1000, 3800: -1000 }])

  // ---- 20 lamps sold on 10 November are delivered in the program today, and five came back on the 20th
  const sale = (issue_date: string, quantity: number) =>
    c.save(
      'invoice',
      { contact_id: aster, issue_date, due_date: issue_date },
      [{ description: 'Lamp', item_id: lamp, quantity, unit_price: 30, tax_rate_id: vat }],
      'sent',
    )
  // 20 × 30 = 600 with 120 tax. The goods go out in the program only now, but their cost of 20 ×
  // 10 = 200 is expected on the invoice's date.
  const november = await sale('2026-11-10', 20)
  await c.call('ledgra_deliver_invoice', { p_invoice_id: november.id })
  await expectBooked(
    'sold',
    ['2026-11-10', { 1200: 720, 4000: -600, 2200: -120 }],
    ['2026-11-10', { 5000: 200, 1300: -200 }],
  )
  const [sold] = await read('ledgra_invoice_lines', 'invoice_id', november.id)
  const back = await c.save(
    'sales_return',
    {
      ...{ contact_id: aster, original_invoice_id: november.id, refund_method: 'bank_transfer' },
      return_date: '2026-11-20',
    },
    [
      {
        ...{ original_invoice_line_id: sold!.id, item_id: lamp, quantity: 5 },
        ...{ unit_price: 30, tax_amount: 30 },
      },
    ],
    'received',
  )
  // A function, since the refund is made, taken back and made again. Only one may remain in the
  // books: 150 + 30 = 180 from the bank, beside five lamps back in stock at 10 each.
  const refund = () =>
    c.move('sales_return', back.id, 'refunded', { bank_account_id: bank, date: '2026-11-22' })
  await refund()
  await c.call('ledgra_take_back_refund', { p_return_id: back.id })
  await refund()
  await expectBooked(
    'returned',
    ['2026-11-20', { 1300: 50, 5000: -50 }],
    ['2026-11-22', { 4000: 150, 2200: 30, 1010: -180 }],
  )

  // ---- a bill with a nought too many is voided and entered anew, and was paid before its day
  const bought = (unit_price: number) =>
    c.save(
      'bill',
      { contact_id: lumen, issue_date: '2026-12-03', due_date: '2026-12-31' },
      [{ description: 'Advice', quantity: 1, unit_price, tax_rate_id: vat }],
      'awaiting_payment',
    )
  // The voided bill must leave nothing among the postings expected below. The payment of the right
  // one keeps its own date, five days before the bill's.
  await c.move('bill', (await bought(4000)).id, 'void')
  const bill = await bought(400)
  await c.pay('bill', bill.id, { amount: 100, payment_date: '2026-11-28', bank_account_id: bank })
  await expectBooked(
    'bought',
    ['2026-12-03', { 5100: 400, 1410: 80, 2000: -480 }],
    ['2026-11-28', { 2000: 100, 1010: -100 }],
  )

  // ---- December's pay is approved and paid with the wrong bonus, taken back, and paid as it should be
  const ida = await c.add('ledgra_employees', { name: 'Ida Holm' })
  // Saves a run and takes it through approval to payment. Its `move` is handed back too, so that
  // the wrong run can be led back afterwards.
  const payOf = async (gross_pay: number, federal_tax: number) => {
    const run = await ask('ledgra_save_pay_run', {
      p_run: {
        ...{ country: 'US', currency: 'EUR', pay_frequency: 'monthly' },
        ...{ pay_period_start: '2026-12-01', pay_period_end: '2026-12-31' },
        payment_date: '2026-12-30',
      },
      p_lines: [
        {
          ...{ employee_id: ida, employee_name: 'Ida Holm', base_salary: 3000, gross_pay },
          ...{ federal_tax, net_pay: gross_pay - federal_tax },
        },
      ],
    })
    const move = (p_status: string) =>
      c.call('ledgra_move_pay_run', {
        ...{ p_id: run.id, p_status, p_details: { bank_account_id: bank } },
      })
    await move('approved')
    await move('paid')
    return { ...run, move }
  }
  const wrong = await payOf(5000, 1000)
  // Back from paid to approved and then to draft, one status at a time, before the run is deleted.
  // Only the second run may remain: 3000 gross, of which 600 stay on 2310 and 2400 are paid.
  await wrong.move('approved')
  await wrong.move('draft')
  expect((await c.owner.client.from('ledgra_pay_runs').delete().eq('id', wrong.id)).error).toBe(
    null,
  )
  await payOf(3000, 600)
  await expectBooked('pay', ['2026-12-30', { 6100: 3000, 2310: -600, 1010: -2400 }])

  // ---- a fare is approved, repaid, and neither was right
  const fare = await ask('ledgra_save_expense', {
    p_expense: {
      ...{ date: '2026-11-12', description: 'Train', amount: 72, tax_amount: 12 },
      category_account_id: c.accounts['6400'],
    },
  })
  await c.call('ledgra_approve_expense', { p_id: fare.id })
  const repaid = await ask('ledgra_save_reimbursement_run', {
    p_run: { payment_date: '2026-12-01', currency: 'EUR', bank_account_id: bank },
    p_expense_ids: [fare.id],
  })
  const moveRun = (p_status: string) =>
    c.call('ledgra_move_reimbursement_run', { p_id: repaid.id, p_status })
  await moveRun('approved')
  await c.call('ledgra_process_reimbursement_run', { p_id: repaid.id })
  // Cancelling the processed run and rejecting the expense must undo both postings, which is why
  // the next check names none.
  await moveRun('cancelled')
  await c.call('ledgra_reject_expense', { p_id: fare.id, p_reason: 'Private' })
  await expectBooked('expenses')

  // ---- 83 lamps were counted on paper on 31 December. Ten were sold since, before anyone types that in.
  await c.call('ledgra_deliver_invoice', { p_invoice_id: (await sale(today, 10)).id })
  // On 31 December there should have been 100 - 20 + 5 = 85 lamps. The ten sold today bring the
  // stock to 75, but must not count against a paper dated the 31st.
  const count = await ask('ledgra_create_stock_count', {
    p_header: { warehouse_id: warehouse, count_date: '2026-12-31' },
    p_item_ids: [lamp],
  })
  const p_count_id = count.id
  await c.call('ledgra_freeze_stock_count', { p_count_id })
  const [line] = await read('ledgra_stock_count_lines', 'count_id', count.id)
  await c.call('ledgra_save_count_entries', {
    ...{ p_count_id, p_counted_on: '2026-12-31' },
    p_entries: [{ line_id: line!.id, counted_quantity: 83 }],
  })
  const moveCount = (p_from: string, p_to: string) =>
    c.call('ledgra_move_stock_count', { p_count_id, p_from, p_to })
  await moveCount('in_progress', 'counted')
  await moveCount('counted', 'approved')
  // One more had left on the 29th, which somebody remembers only now.
  const late = await sale('2026-12-29', 1)
  await c.call('ledgra_deliver_invoice', { p_invoice_id: late.id })
  // The approval compared 83 with 85. With one lamp less on the 29th it is 84, so posting would
  // book two missing instead of one. The count goes back to `counted` and is approved on the new
  // figure.
  await expect(c.call('ledgra_post_stock_count', { p_count_id })).rejects.toThrow(
    'approve it again',
  )
  await moveCount('approved', 'counted')
  await moveCount('counted', 'approved')
  await c.call('ledgra_post_stock_count', { p_count_id })
  await expectBooked(
    'counted',
    [today, { 1200: 360, 4000: -300, 2200: -60, 5000: 100, 1300: -100 }],
    ['2026-12-29', { 1200: 36, 4000: -30, 2200: -6, 5000: 10, 1300: -10 }],
    // Of 100 - 20 + 5 - 1 lamps, one is missing.
    ['2026-12-31', { 5300: 10, 1300: -10 }],
  )
  // A sale dated the 30th meets the count of the 31st. Its lamp isn't delivered, so the check
  // after it expects the sale alone, with no cost and no stock moved.
  expect(
    await c.call('ledgra_counted_since', {
      ...{ p_kind: 'invoice', p_id: (await sale('2026-12-30', 1)).id, p_date: '2026-12-30' },
    }),
  ).toMatchObject([{ counted_on: '2026-12-31' }])
  await expectBooked('sold, and still here', ['2026-12-30', { 1200: 36, 4000: -30, 2200: -6 }])

  // ---- November is filed and closed. What is corrected after that is booked today, and owed as it was until then.
  const paid = await c.pay('invoice', november.id, {
    ...{ amount: 200, payment_date: '2026-11-25', bank_account_id: bank },
  })
  // 720 - 200. The refund for the five lamps was paid by the bank and takes nothing off the
  // invoice.
  expect(paid).toMatchObject({ amount_due: 520 })
  const returnOf = async (period_start: string, period_end: string) => {
    const p_id = await c.add('ledgra_tax_returns', { period_start, period_end })
    await c.call('ledgra_move_tax_return', { p_id, p_status: 'filed' })
    const [filed] = await read('ledgra_tax_returns', 'id', p_id)
    return filed!.totals
  }
  // 120 on the sale less 30 on the return. The rejected fare must not bring in its 12 of input
  // tax.
  expect(await returnOf('2026-11-01', '2026-11-30')).toMatchObject({ output_tax: 90, input_tax: 0 })
  await c.add('ledgra_period_locks', { lock_through_date: '2026-11-30' })
  const [payment] = await read('ledgra_invoice_payments', 'invoice_id', november.id)
  // November is locked by now, so the payment's posting stays on the 25th and its reversal is
  // dated today.
  await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: payment!.id })
  await expectBooked(
    'taken back',
    ['2026-11-25', { 1010: 200, 1200: -200 }],
    [today, { 1010: -200, 1200: 200 }],
  )
  // The single lamps of the 29th and 30th carry 6 each, and the 80 come from the bill. All 80 are
  // then set off, though only 12 were charged.
  expect(await returnOf('2026-12-01', '2026-12-31')).toMatchObject({
    output_tax: 12,
    input_tax: 80,
  })
  await expectBooked('filed', [today, { 2200: 80, 1410: -80 }])
})

it('keeps papers and tax rates as they were, and refuses one expense of many that were paid', async () => {
  // The first test's postings are still in the books, so later balances are taken as differences
  // from this one.
  const before = await c.trialBalance()
  const reduced = await c.add('ledgra_tax_rates', { name: 'VAT 10%', rate: 10 })
  const rive = await c.add('ledgra_contacts', {
    ...{ name: 'Rive Gauche', billing_address: { line1: '1 Quay' } },
  })
  const lamp = await c.add('ledgra_items', { name: 'Book', tax_rate_id: reduced })
  const lines = [{ description: 'Book', quantity: 1, unit_price: 1000, tax_rate_id: reduced }]
  const dates = { contact_id: rive, issue_date: today, due_date: today }
  const sent = await c.save('invoice', dates, lines, 'sent')
  // The same invoice, left as a draft: it follows later changes, while the sent one keeps its
  // names and address.
  const draft = await c.save('invoice', dates, lines)

  // ---- the company gets another name, the customer another address, and the tax another percentage
  const change = async (table: string, id: string, values: object) => {
    const { error } = await c.owner.client
      .from(table as 'ledgra_contacts')
      .update(values as never)
      .eq('id', id)
    expect(error).toBeNull()
  }
  await change('ledgra_companies', c.companyId, { name: 'Southwind' })
  await change('ledgra_contacts', rive, { billing_address: { line1: '2 Hill' } })
  // A new percentage leaves two rates behind: 10%, now inactive, and 13%, to which the item is
  // moved. Existing lines can so keep the rate they were made with.
  await change('ledgra_tax_rates', reduced, { name: 'VAT 13%', rate: 13 })
  const paper = (p_id: string) => c.call('ledgra_paper', { p_kind: 'invoice', p_id })
  expect(await paper(sent.id)).toMatchObject({
    company: { name: 'Northwind' },
    contact: { billing_address: { line1: '1 Quay' } },
  })
  expect(await paper(draft.id)).toMatchObject({
    company: { name: 'Southwind' },
    contact: { billing_address: { line1: '2 Hill' } },
  })
  // Saved again, the draft is what it was; a new line has the new rate.
  const [line] = await c.sql('select * from ledgra_invoice_lines where invoice_id = $1', [draft.id])
  // 1000 with 10% is 1100; at 13% it would be 1130.
  expect(await c.save('invoice', { id: draft.id }, [line!])).toMatchObject({ total: 1100 })
  // What is copied today is taxed as of today, what is written up late as it was, and a credit as its invoice.
  const earlier = { ...dates, issue_date: '2026-12-01' }
  expect(await c.save('invoice', dates, lines)).toMatchObject({ total: 1130 })
  expect(await c.save('invoice', earlier, lines)).toMatchObject({ total: 1100 })
  const credit = { contact_id: rive, issue_date: today }
  expect(await c.save('credit_note', credit, lines)).toMatchObject({ total: 1100 })
  expect(
    await c.sql(
      `select r.name, r.rate::int, r.is_active from ledgra_tax_rates r
       where company_id = $1 and name in ('VAT 10%', 'VAT 13%') order by rate`,
      [c.companyId],
    ),
  ).toEqual([
    { name: 'VAT 10%', rate: 10, is_active: false },
    { name: 'VAT 13%', rate: 13, is_active: true },
  ])
  expect(
    await c.sql(
      'select rate::int from ledgra_tax_rates r join ledgra_items i on i.tax_rate_id = r.id where i.id = $1',
      [lamp],
    ),
  ).toEqual([{ rate: 13 }])

  // ---- two fares were repaid together, and one of them was private
  const bank = (await c.sql<Row>('select id from ledgra_bank_accounts'))[0]!.id
  // In the order of the amounts, so `fares[0]` below is the taxi for 30.
  const fares: string[] = []
  for (const amount of [30, 50]) {
    const { id } = await c.call('ledgra_save_expense', {
      p_company_id: c.companyId,
      p_expense: {
        ...{ date: '2026-12-10', description: `Taxi ${amount}`, amount },
        category_account_id: c.accounts['6400'],
      },
    })
    await c.call('ledgra_approve_expense', { p_id: id })
    fares.push(id)
  }
  const run = await c.call('ledgra_save_reimbursement_run', {
    p_company_id: c.companyId,
    p_run: { payment_date: '2026-12-20', currency: 'EUR', bank_account_id: bank },
    p_expense_ids: fares,
  })
  await c.call('ledgra_move_reimbursement_run', { p_id: run.id, p_status: 'approved' })
  await c.call('ledgra_process_reimbursement_run', { p_id: run.id })
  const refused = { p_id: fares[0], p_reason: 'Private' }
  expect(await c.call('ledgra_reject_expense', refused)).toMatchObject({ status: 'rejected' })
  // Common to both checks: the one invoice sent, 1000 with 100 tax, and 30 + 50 = 80 paid by the
  // bank. The invoices and the credit note saved without a status add nothing.
  const paidOut = { '1200': 1100, '2200': -100, '4000': -1000, '1010': -80 }
  // The bank paid both, so 30 are owed by whoever got them.
  expect(await c.trialBalance(before)).toEqual({ ...paidOut, '6400': 50, '2300': 30 })
  // A fare that was paid out can be rejected, but not deleted.
  await expect(c.call('ledgra_delete_expense', { p_id: fares[0] })).rejects.toThrow('paid out')
  // It was right after all, and isn't paid twice.
  expect(await c.call('ledgra_approve_expense', { p_id: fares[0] })).toMatchObject({
    status: 'reimbursed',
  })
  // The 30 go from 2300 back to cost, so 50 become 80 again, and the bank still shows one payment
  // of 80.
  expect(await c.trialBalance(before)).toEqual({ ...paidOut, '6400': 80 })
})
