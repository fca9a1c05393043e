import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('fills a budget from the keyboard and the clipboard, and compares it with the books', async () => {
  const ann = await signUp('Ann Budgets')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/budgets`)
  const { page } = ann
  const { keyboard } = page
  await page.getByText('No budgets yet').waitFor()
  await keyboard.press('n')
  await page.getByLabel('Year').fill('2026')
  await keyboard.press('Enter')

  const grid = page.getByRole('grid', { name: 'Budget' })
  await grid
    .getByRole('row', { name: /Service Income/ })
    .getByRole('gridcell')
    .last()
    .click()
  await keyboard.type('100')
  await keyboard.press('Enter')
  await grid.getByRole('row', { name: /Service Income.*8\.34.*8\.33.*100\.00/ }).waitFor()
  await grid.getByRole('row', { name: /6200/ }).getByRole('gridcell').first().click()
  await grid.evaluate((table) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', 'Costs\t1,000\t(0.50)\n')
    const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
    table.ownerDocument.activeElement?.dispatchEvent(event)
  })
  await grid.getByRole('row', { name: /6200.*999\.50/ }).waitFor()
  await keyboard.press('Delete')
  await keyboard.press('Control+z')
  await keyboard.press('Control+s')
  await page.getByText('Budget saved').waitFor()
  const { data } = await db
    .from('ledgra_budget_lines')
    .select('amount')
    .eq('company_id', company_id)
  expect(data).toHaveLength(14)

  await page.getByRole('button', { name: 'Compare with reality' }).click()
  await page.getByRole('row', { name: /Net.*-\$899\.50/ }).waitFor()
})
