/*
 * Follows amounts through a company whose currency has three decimal places, from invoices and
 * orders to the ledger, payments and a refund. The steps build on each other: the rates must be
 * stored before any euro document, and the small invoice is first posted, then nearly paid, then
 * partly returned. The expected sums therefore depend on everything saved before them.
 */
import { expect, it } from 'vitest'
import { openTestCompany } from '../../../../tests/ground/financeCompany.ts'

it('keeps the thousandths of a dinar, and books a document at the rate of its own day', async () => {
  const company = await openTestCompany('KWD')
  const { owner, companyId, save } = company
  const rates = [
    ['2026-03-01', 4],
    ['2026-04-01', 2],
  ] as const
  for (const [rate_date, rate] of rates) {
    const row = { company_id: companyId, base_currency: 'KWD', quote_currency: 'EUR' }
    const { error } = await owner.client.from('ledgra_fx_rates').insert({ ...row, rate_date, rate })
    expect(error).toBeNull()
  }
  const contact_id = await company.add('ledgra_contacts', { name: 'Al Salam' })
  // The tenth of March lies between the two rates, so the one of the first of March, 4, applies.
  const days = { contact_id, issue_date: '2026-03-10', due_date: '2026-04-10' }
  const lines = [{ description: 'Advice', quantity: 3, unit_price: 0.333 }]
  const small = await save('invoice', days, lines, 'sent')
  // 3 × 0.333 is 0.999; rounded to hundredths it would be 1.
  expect(small).toMatchObject({ total: 0.999 })
  const abroad = [{ description: 'Advice', unit_price: 100, quantity: 1 }]
  const invoice = await save('invoice', { ...days, currency: 'EUR' }, abroad, 'sent')
  expect(invoice).toMatchObject({ exchange_rate: 4 })
  const ordered = { contact_id, order_date: '2026-03-10', currency: 'EUR' }
  expect(await save('purchase_order', ordered, abroad)).toMatchObject({ exchange_rate: 4 })
  const run = await save('payment_run', { payment_date: '2026-03-10', currency: 'EUR' })
  expect(run).toMatchObject({ exchange_rate: 4 })
  // The null clears the stored rate, so that it is looked up again for the new day.
  const later = { id: run.id, payment_date: '2026-04-10', exchange_rate: null }
  expect(await save('payment_run', later)).toMatchObject({ exchange_rate: 2 })
  const sums = await company.sql<{ owed: string }>(
    `select sum(l.base_debit)::text as owed from ledgra_journal_lines l
     join ledgra_journal_entries e on e.id = l.journal_entry_id where e.company_id = $1`,
    [companyId],
  )
  // 100 euros at 4 are 25 dinars, and the small invoice adds 0.999.
  expect(Number(sums[0]!.owed)).toBe(25.999)

  // Four thousandths are still owed, and no more is taken.
  await company.pay('invoice', String(small.id), { amount: 0.995 })
  expect(
    await company.sql('select status, amount_due::float from ledgra_invoices where id = $1', [
      small.id,
    ]),
  ).toEqual([{ status: 'partial', amount_due: 0.004 }])
  // Only 0.005 too much, which a comparison in hundredths could let through.
  await expect(company.pay('invoice', String(small.id), { amount: 0.009 })).rejects.toThrow(
    'exceeds',
  )

  // One of the three is paid back, to the last thousandth.
  const [sold] = await company.sql('select id from ledgra_invoice_lines where invoice_id = $1', [
    small.id,
  ])
  const bank_account_id = await company.add('ledgra_bank_accounts', {
    ...{ account_name: 'Main', account_id: company.accounts['1010'], currency: 'KWD' },
  })
  await save(
    'sales_return',
    { contact_id, original_invoice_id: small.id, return_date: '2026-04-12', refund_method: 'cash' },
    [{ original_invoice_line_id: sold!.id, description: 'Advice', quantity: 1, unit_price: 0.333 }],
    'received',
  ).then(({ id }) => company.move('sales_return', id, 'refunded', { bank_account_id }))
  // Nothing else has moved this account, so its balance is just the refund of one piece.
  expect(
    await company.sql('select balance::float from ledgra_bank_accounts where id = $1', [
      bank_account_id,
    ]),
  ).toEqual([{ balance: -0.333 }])
  await company.backend.close()
})
