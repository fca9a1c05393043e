import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('goes from a purchase order over two deliveries to its paid bills, and the books are right by themselves', async () => {
  const ann = await signUp('Ann Buying')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/purchase-orders`)
  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const codeOf = (id: string) => accounts!.find((account) => account.id === id)!.code!
  const rows = [
    db.from('ledgra_items').insert({ company_id, name: 'Desk lamp', track_inventory: true }),
    db.from('ledgra_tax_rates').insert({ company_id, name: 'VAT', rate: 10, is_default: true }),
    db.from('ledgra_warehouses').insert({ company_id, name: 'Main' }),
    db.from('ledgra_bank_accounts').insert({
      company_id,
      account_name: 'Operating',
      account_id: accounts!.find(({ code }) => code === '1010')!.id,
    }),
  ]
  for (const { error } of await Promise.all(rows)) expect(error).toBeNull()

  const { page } = ann
  const { keyboard } = page
  const press = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).first().click()
  const heading = (name: string) => page.getByRole('heading', { name, exact: true }).waitFor()
  const go = (section: string) =>
    page.getByRole('navigation').getByRole('link', { name: section, exact: true }).click()

  // Ten lamps at 40 and their freight at 25.
  await page.reload()
  await page.getByText('No purchase orders yet').waitFor()
  await keyboard.press('n')
  await page.getByLabel('Vendor').and(page.locator(':focus')).waitFor()
  await keyboard.type('Lumen Works')
  await page.getByRole('option', { name: 'Add “Lumen Works”' }).waitFor()
  await keyboard.press('Tab')
  await page.getByLabel('Item or description of line 1').click()
  await keyboard.type('lam')
  await page.getByRole('option', { name: /Desk lamp/ }).waitFor()
  await keyboard.press('Tab')
  await page.getByLabel('Quantity of line 1').fill('10')
  await page.getByLabel('Price of line 1').fill('40')
  await page.getByLabel('Item or description of line 2').fill('Freight')
  await page.getByLabel('Price of line 2').fill('25')
  await page.getByText('$467.50').waitFor()
  await press('Mark as sent')

  // Six of them come, and are billed at 42.
  await heading('PO-1001')
  await press('Receive goods')
  await page.getByLabel('Received of Desk lamp').fill('6')
  await press('Receive')
  await page.getByText('6 of 10').waitFor()
  await press('Create bill')
  await heading('BILL-1001')
  await page.getByLabel('Price of line 1').fill('42')
  await press('Post bill')
  await page.getByText('Unit price 42 differs from PO 40 for Desk lamp').waitFor()

  // The others follow, on a bill that is filled in from the order.
  await page.getByRole('link', { name: 'PO-1001' }).click()
  await heading('PO-1001')
  await press('Receive goods')
  await press('Receive')
  await page.getByText('10 of 10').waitFor()
  await go('Bills')
  await page.getByRole('row', { name: /BILL-1001/ }).waitFor()
  await keyboard.press('n')
  await page.getByLabel('Purchase order').click()
  await page.getByRole('option', { name: /PO-1001/ }).click()
  await page.getByText('Prefilled 1 line from PO').waitFor()
  await press('Post bill')
  await heading('BILL-1002')

  // Both are paid together.
  await go('Bill Payments')
  await page.getByText('No payment runs yet').waitFor()
  await keyboard.press('n')
  await page.getByLabel('All bills').click()
  await press('Pay $480.70')
  await heading('RUN-1001')
  await page.getByRole('link', { name: 'BILL-1002' }).click()
  await page.getByText('Paid', { exact: true }).first().waitFor()

  const { data: sums } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  const balances = (sums as { account_id: string; debit: number; credit: number }[]).map(
    ({ account_id, debit, credit }) => [
      codeOf(account_id),
      Math.round((debit - credit) * 100) / 100,
    ],
  )
  expect(Object.fromEntries(balances)).toEqual({
    1300: 400, // ten lamps at 40
    5200: 12, // six of them billed 2 dearer
    5100: 25, // freight
    1410: 43.7, // a tenth of 252 + 25 + 160
    1010: -480.7,
    2000: 0,
    2050: 0,
  })
})
