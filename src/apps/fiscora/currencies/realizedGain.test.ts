import { expect, it } from 'vitest'
import { openTestCompany } from '../../../../tests/ground/financeCompany.ts'

it('books an invoice at the rate of its day, and what its payment brings at another one', async () => {
  const books = await openTestCompany()
  const customer = await books.add('ledgra_contacts', { name: 'Aster Studio' })
  const tax = await books.add('ledgra_tax_rates', { name: 'VAT 20%', rate: 20 })
  const euro = { base_currency: 'USD', quote_currency: 'EUR' }
  await books.add('ledgra_fx_rates', { ...euro, rate_date: '2026-01-01', rate: 1.1 })
  const dates = { issue_date: '2026-03-31', due_date: '2026-04-30' }
  const { id } = await books.save(
    'invoice',
    { contact_id: customer, currency: 'EUR', ...dates },
    [{ description: 'Design', quantity: 1, unit_price: 1100, tax_rate_id: tax }],
    'sent',
  )
  expect(await books.trialBalance()).toEqual({ '1200': 1200, '4000': -1000, '2200': -200 })

  const { data } = await books.owner.client
    .from('ledgra_tax_returns')
    .insert({ company_id: books.companyId, period_start: '2026-01-01', period_end: '2026-03-31' })
    .select()
    .single()
  expect(data?.totals).toMatchObject({ tax_collected: 200, output_tax: 200 })

  // €1,320 were worth 1,200 and bring 1,320.
  await books.pay('invoice', id, { amount: 1320, payment_date: '2026-04-10', exchange_rate: 1 })
  expect(await books.trialBalance()).toMatchObject({ '1090': 1320, '7300': -120 })
  await books.backend.close()
})

it('revalues what came to a foreign account by an entry in the company’s own currency', async () => {
  const books = await openTestCompany()
  const euro = { base_currency: 'USD', quote_currency: 'EUR' }
  await books.add('ledgra_fx_rates', { ...euro, rate_date: '2026-01-01', rate: 0.8 })
  await books.add('ledgra_fx_rates', { ...euro, rate_date: '2026-01-31', rate: 0.5 })
  await books.add('ledgra_bank_accounts', {
    ...{ account_name: 'Euros', currency: 'EUR', account_id: books.accounts['1020'] },
  })
  await books.call('ledgra_post_entry', {
    p_company_id: books.companyId,
    p_entry: { date: '2026-01-10', description: 'To the euro account' },
    p_lines: [
      { account_id: books.accounts['1020'], debit: 1000 },
      { account_id: books.accounts['1010'], credit: 1000 },
    ],
  })
  const { data } = await books.owner.client
    .from('ledgra_fx_revaluations')
    .insert({ company_id: books.companyId, period_start: '2026-01-01', period_end: '2026-01-31' })
    .select()
    .single()
  // €800 are worth 1,600 at the month’s end.
  expect(data?.total_unrealized_gl).toBe(600)
  await books.backend.close()
})
