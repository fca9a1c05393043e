import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('writes an invoice from the keyboard, sends it, and takes its payments until nothing is due', async () => {
  const ann = await signUp('Ann Invoices')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/invoices`)
  await db.from('ledgra_items').insert({ company_id, name: 'Desk lamp', unit_price: 89.5 })
  await db.from('ledgra_tax_rates').insert({ company_id, name: 'VAT', rate: 15, is_default: true })
  const { page } = ann
  const { keyboard } = page
  await page.getByText('No invoices yet').waitFor()
  await keyboard.press('n')

  // A customer nobody knew yet, an item by its first letters, and a line in one's own words.
  await page.getByLabel('Customer').and(page.locator(':focus')).waitFor()
  await keyboard.type('Cedar Dental')
  await page.getByRole('option', { name: 'Add “Cedar Dental”' }).waitFor()
  await keyboard.press('Tab')
  await page.getByLabel('Item or description of line 1').click()
  await keyboard.type('lam')
  await page.getByRole('option', { name: /Desk lamp/ }).waitFor()
  await keyboard.press('Tab')
  await keyboard.type('4')
  for (let field = 0; field < 4; field += 1) await keyboard.press('Tab')
  await page.getByLabel('Item or description of line 2').and(page.locator(':focus')).waitFor()
  await keyboard.type('Installation')
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.type('100')
  await page.getByText('$526.70').waitFor()
  await keyboard.press('Control+Enter')

  await page.getByRole('heading', { name: 'INV-1001' }).waitFor()
  for (const [amount, status] of [
    ['26.70', 'Part paid'],
    ['500', 'Paid'],
  ] as const) {
    await page.getByRole('button', { name: 'Record payment' }).click()
    await page.getByLabel('Amount *').fill(amount)
    await keyboard.press('Enter')
    await page.getByText(status, { exact: true }).first().waitFor()
  }
  await page.getByRole('button', { name: 'Back to the list' }).click()
  await page
    .getByRole('row', { name: /INV-1001.*Cedar Dental.*Paid.*\$526\.70.*\$0\.00/ })
    .waitFor()

  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const { data: sums } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  const balances = (sums as { account_id: string; debit: number; credit: number }[]).map(
    ({ account_id, debit, credit }) => [
      accounts!.find(({ id }) => id === account_id)!.code,
      Math.round((debit - credit) * 100) / 100,
    ],
  )
  expect(Object.fromEntries(balances)).toEqual({ 1090: 526.7, 1200: 0, 4000: -458, 2200: -68.7 })
})

it('takes a payment from abroad at the rate of the day on which it came', async () => {
  const ben = await signUp('Ben Abroad')
  const { db, company_id } = await openBooks(ben, `${url}/fiscora/invoices`)
  for (const [rate_date, rate] of [
    ['2026-11-01', 0.8],
    ['2026-12-01', 0.5],
  ] as const) {
    const pair = { base_currency: 'USD', quote_currency: 'EUR' }
    await db.from('ledgra_fx_rates').insert({ company_id, ...pair, rate_date, rate })
  }
  const customer = { company_id, name: 'Rive Gauche', currency: 'EUR' }
  const { data: contact } = await db.from('ledgra_contacts').insert(customer).select().single()
  const dates = { issue_date: '2026-11-10', due_date: '2026-11-10', currency: 'EUR' }
  const { data: invoice } = await db.rpc('ledgra_save_document', {
    p_company_id: company_id,
    p_kind: 'invoice',
    p_document: { ...dates, contact_id: contact!.id },
    p_lines: [{ description: 'Design', quantity: 1, unit_price: 400 }],
    p_status: 'sent',
  })
  const { page } = ben
  await page.goto(`${url}/fiscora/invoices/${(invoice as { id: string }).id}`)
  await page.getByRole('button', { name: 'Record payment' }).click()
  await page.getByLabel('Payment Date').fill('2026-12-05')
  await page.keyboard.press('Tab')
  const rate = page.getByLabel('EUR for one USD')
  await expect.poll(() => rate.inputValue()).toBe('0.5')
  await page.getByRole('button', { name: 'Record Payment' }).click()
  await page.getByText('Paid', { exact: true }).first().waitFor()
  const { data: payments } = await db.from('ledgra_invoice_payments').select('exchange_rate')
  expect(payments).toEqual([{ exchange_rate: 0.5 }])
})
