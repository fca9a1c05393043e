import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('keeps stock at its moving average, counts it, and agrees with the books', async () => {
  const ann = await signUp('Ann Stock')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/items`)
  await db.from('ledgra_warehouses').insert({ company_id, name: 'Main', is_default: true })
  const { page } = ann
  const dialog = page.getByRole('dialog')
  const pick = async (field: string, option: string) => {
    await dialog.getByLabel(field, { exact: true }).first().click()
    await page.getByRole('option', { name: option }).first().click()
  }
  const finish = async (button: string | RegExp) => {
    await dialog.getByRole('button', { name: button }).click()
    await dialog.waitFor({ state: 'detached' })
  }
  await page.reload()
  await page.getByRole('button', { name: 'New item' }).first().click()
  await dialog.getByLabel('Name', { exact: true }).fill('Lantern')
  await finish('Add item')

  // 40 at 10, 20 gone, 30 at 15, 30 gone: 590 went out, and 20 at 13 stay.
  await page.goto(`${url}/fiscora/stock`)
  await page.getByRole('button', { name: 'Opening balances' }).click()
  await pick('Opening balance line item', 'Lantern')
  await dialog.getByLabel('Opening balance line quantity').first().fill('40')
  await dialog.getByLabel('Opening balance line unit cost').first().fill('10')
  await finish('Post opening balance')
  await page.goto(`${url}/fiscora/adjustments`)
  await page.getByRole('button', { name: 'New Adjustment' }).click()
  for (const [i, [reason, quantity, cost]] of [
    ['Other', '-20', ''],
    ['Found stock', '30', '15'],
    ['Damage', '-30', ''],
  ].entries()) {
    const line = `Adjustment line ${i + 1}`
    await pick(`${line} item`, 'Lantern')
    await pick(`${line} reason`, reason!)
    await dialog.getByLabel(`${line} quantity delta`).fill(quantity!)
    if (cost) await dialog.getByLabel(`${line} unit cost`).fill(cost)
  }
  await dialog.getByText('Credit Inventory $590.00').waitFor()
  await finish('Post adjustment')
  await page.goto(`${url}/fiscora/stock/warehouses`)
  await page.getByRole('row', { name: /Lantern.*Main.*20.*13\.0000.*\$260\.00/ }).waitFor()

  // Two are missing: 26 to shrinkage.
  await page.goto(`${url}/fiscora/stock-counts`)
  await page.getByRole('button', { name: 'New stocktake' }).click()
  await finish('Count 1 item')
  await page.getByRole('button', { name: 'Start counting' }).click()
  await page.getByText('In progress').waitFor()
  await page.getByLabel('Counted quantity for Lantern').fill('18')
  for (const step of ['Finish counting', 'Approve', 'Post differences'])
    await page.getByRole('button', { name: step, exact: true }).click()
  await page.getByText(/posted — 1 variance, net -\$26\.00/).waitFor()

  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const { data: sums } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  const balances = (sums as { account_id: string; debit: number; credit: number }[]).map(
    ({ account_id, debit, credit }) => [
      accounts!.find(({ id }) => id === account_id)!.code,
      Math.round((debit - credit) * 100) / 100,
    ],
  )
  expect(Object.fromEntries(balances)).toEqual({
    1300: 234,
    3800: -400,
    4900: -450,
    5300: 226,
    5310: 390,
  })
  const { data: stock } = await db.from('ledgra_stock_locations').select('value')
  expect(stock).toEqual([{ value: 234 }])
})
