import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'
import { keepOwnLedger } from '../../../tests/ground/ownLedger.ts'

let c: TestCompany
beforeAll(async () => {
  c = await openTestCompany()
})
afterAll(() => c.backend.close())

type Row = Record<string, unknown> & { id: string }

it('comes to the same figures when things are written late, twice, or taken back', async () => {
  const { expectBookedAndOwed: expectBooked } = keepOwnLedger(c)
  const ask = async <Answer = Row>(name: string, args: object = {}) =>
    (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
  const idsOf = async (table: string, where: string, id: string) =>
    (await c.sql<{ id: string }>(`select id from ${table} where ${where} = $1`, [id])).map(
      (row) => row.id,
    )
  const operating = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Operating', account_id: c.accounts['1010'] },
  })
  const euros = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Euros', account_id: c.accounts['1020'], currency: 'EUR' },
  })
  for (const [rate_date, rate] of [
    ['2026-11-01', 0.8],
    ['2026-12-01', 0.75],
    ['2026-12-31', 0.72],
  ])
    await c.add('ledgra_fx_rates', {
      ...{ rate_date, rate, base_currency: 'USD', quote_currency: 'EUR' },
    })
  const vat = await c.add('ledgra_tax_rates', { name: 'VAT 20%', rate: 20, is_default: true })
  const aster = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const rive = await c.add('ledgra_contacts', { name: 'Rive Gauche', currency: 'EUR' })
  const lumen = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })

  // ---- money first, the invoice for it later, and with a date before it
  const ahead = await c.save(
    'retainer',
    { contact_id: aster, amount: 300, issue_date: '2026-12-01' },
    ...[undefined, 'open', { bank_account_id: operating }],
  )
  const invoice = await c.save(
    'invoice',
    { contact_id: aster, issue_date: '2026-11-20', due_date: '2026-12-20' },
    [{ description: 'Design', quantity: 1, unit_price: 400, tax_rate_id: vat }],
    'sent',
  )
  await c.useCredit('retainer', ahead.id, {
    ...{ invoice_id: invoice.id, amount: 300, date: '2026-12-01' },
  })
  await expectBooked(
    'paid ahead',
    ['2026-12-01', { 1010: 300, 2400: -300 }],
    ['2026-11-20', { 1200: 480, 4000: -400, 2200: -80 }],
    ['2026-12-01', { 2400: 300, 1200: -300 }],
  )

  // ---- a payment that is sent twice, taken back, and recorded with another amount
  const id = crypto.randomUUID()
  const payment = { id, amount: 108, payment_date: '2026-12-05', bank_account_id: operating }
  for (const _ of [1, 2]) await c.pay('invoice', invoice.id, payment)
  await expectBooked('paid once', ['2026-12-05', { 1010: 108, 1200: -108 }])
  await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: id })
  await c.pay('invoice', invoice.id, { ...payment, id: undefined, amount: 180 })
  await expectBooked('paid anew', ['2026-12-05', { 1010: 72, 1200: -72 }])

  // ---- abroad: paid at another rate, taken back to the cent, and paid later
  const abroad = await c.save(
    'invoice',
    { contact_id: rive, issue_date: '2026-12-02', due_date: '2026-12-18', currency: 'EUR' },
    [{ description: 'Design', quantity: 1, unit_price: 1000 }],
    'sent',
  )
  await expectBooked('abroad', ['2026-12-02', { 1200: 1333.33, 4000: -1333.33 }])
  const whole = { amount: 1000, bank_account_id: euros }
  await c.pay('invoice', abroad.id, { ...whole, payment_date: '2026-12-03', exchange_rate: 0.7 })
  const [wrong] = await idsOf('ledgra_invoice_payments', 'invoice_id', abroad.id)
  await c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: wrong })
  await expectBooked('taken back')
  await c.pay('invoice', abroad.id, { ...whole, payment_date: '2026-12-31' })
  await expectBooked('paid late', ['2026-12-31', { 1020: 1388.89, 1200: -1333.33, 7300: -55.56 }])

  // ---- dollars moved to the euros, by an entry that was sent twice
  const p_entry = { id: crypto.randomUUID(), date: '2026-12-15', description: 'To the euros' }
  const p_lines = [
    { account_id: c.accounts['1020'], debit: 750 },
    { account_id: c.accounts['1010'], credit: 750 },
  ]
  for (const _ of [1, 2]) await ask('ledgra_post_entry', { p_entry, p_lines })
  await expectBooked('moved', ['2026-12-15', { 1020: 750, 1010: -750 }])

  // ---- a bill in a run that is taken back, then paid by itself, and its credit after that
  const bill = await c.save(
    'bill',
    { contact_id: lumen, issue_date: '2026-12-03', due_date: '2026-12-10' },
    [{ description: 'Paper', quantity: 1, unit_price: 500, tax_rate_id: vat }],
    'awaiting_payment',
  )
  const run = await c.save(
    'payment_run',
    { payment_date: '2026-12-09', bank_account_id: operating },
    [{ bill_id: bill.id, amount: 600 }],
    'processed',
  )
  await expectBooked(
    'run',
    ['2026-12-03', { 5100: 500, 1410: 100, 2000: -600 }],
    ['2026-12-09', { 2000: 600, 1010: -600 }],
  )
  await c.move('payment_run', run.id, 'void')
  await c.pay('bill', bill.id, {
    ...{ amount: 600, payment_date: '2026-12-20', bank_account_id: operating },
  })
  await expectBooked(
    'run taken back',
    ['2026-12-09', { 2000: -600, 1010: 600 }],
    ['2026-12-20', { 2000: 600, 1010: -600 }],
  )

  // ---- customs are paid the tax on an import, which stands alone
  await ask('ledgra_post_entry', {
    p_entry: { date: '2026-12-10', description: 'Customs' },
    p_lines: [
      { account_id: c.accounts['1410'], debit: 95 },
      { account_id: c.accounts['1010'], credit: 95 },
    ],
  })
  await expectBooked('customs', ['2026-12-10', { 1410: 95, 1010: -95 }])

  // ---- what the bank held before all this is told last
  await c.call('ledgra_post_bank_opening', {
    ...{ p_bank_account_id: operating, p_date: '2026-10-31', p_amount: 10_000 },
  })
  await expect(
    c.call('ledgra_post_bank_opening', {
      ...{ p_bank_account_id: operating, p_date: '2026-10-31', p_amount: 10_000 },
    }),
  ).rejects.toThrow('in the books already')
  await expectBooked('opening', ['2026-10-31', { 1010: 10_000, 3800: -10_000 }])

  // ---- 562.50 of the euros came as 750 dollars, and are worth 781.25 at the year's end
  const revalued = await c.add('ledgra_fx_revaluations', {
    ...{ period_start: '2026-11-01', period_end: '2026-12-31' },
  })
  await c.call('ledgra_post_revaluation', { p_id: revalued })
  await expectBooked(
    'revaluation',
    ['2026-12-31', { 1020: 31.25, 7310: -31.25 }],
    ['2027-01-01', { 1020: -31.25, 7310: 31.25 }],
  )

  const filing = await c.add('ledgra_tax_returns', {
    ...{ period_start: '2026-11-01', period_end: '2026-12-31' },
  })
  const [filed] = (await c.call('ledgra_move_tax_return', {
    ...{ p_id: filing, p_status: 'filed' },
  })) as unknown as Row[]
  expect(filed).toMatchObject({ totals: { output_tax: 80, input_tax: 195, net_due: -115 } })
})
