import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp, openSample } = openBrowser()

it('takes a month’s expense from the cap table into the books, and finds the way both ways', async () => {
  const ann = await signUp('Ann Ledger')
  await openSample(ann, 'Lumen Tide')
  const { db, company_id } = await openBooks(ann, `${url}/sharewick#view=integrations/fiscora`)
  const { page } = ann
  await page.reload()
  await page.getByRole('button', { name: 'Choose books' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByText('6150 Stock-based Compensation').waitFor()
  await dialog.getByText('3200 Additional Paid-in Capital').waitFor()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Posted to the books of Harbor & Pine').waitFor()

  await page.getByRole('button', { name: 'Open expense' }).click()
  const month = page.getByRole('row', { name: /Not posted/ }).first()
  await month.getByRole('button', { name: 'Post to Fiscora' }).click()
  await page.getByRole('row', { name: / Posted/ }).waitFor()

  await page.goto(`${url}/sharewick#view=integrations/fiscora`)
  await page.getByRole('link', { name: 'Journal entry' }).click()
  await page.getByRole('dialog').getByText('6150').waitFor()
  await page.getByRole('link', { name: 'Stock compensation' }).click()
  // The entry that is left has a button of that name, too.
  await page.getByText('Queue a month').waitFor()
  await page.getByRole('button', { name: 'Reverse' }).click()
  await page.getByLabel('Reason').fill('Wrong month')
  await page.getByRole('dialog').getByRole('button', { name: 'Reverse' }).click()
  await page.getByText('Reason: Wrong month').waitFor()
  const { data } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  for (const { debit, credit } of data as { debit: number; credit: number }[]) {
    expect(debit).toBe(credit)
  }
})
