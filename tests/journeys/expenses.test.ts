import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('takes a photographed receipt to its repayment, once, and the books are right by themselves', async () => {
  const ann = await signUp('Ann Spender')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/expenses`)
  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const bank = await db.from('ledgra_bank_accounts').insert({
    company_id,
    account_name: 'Operating',
    account_id: accounts!.find(({ code }) => code === '1010')!.id,
  })
  expect(bank.error).toBeNull()
  const { page } = ann
  const picture = await page.screenshot({ type: 'jpeg' })

  // A photo dropped anywhere on the list. No model is set up here, so the fields are filled in by hand.
  await page.getByText('No expenses yet').waitFor()
  const dropped = await page.evaluateHandle((base64) => {
    const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0))
    const files = new DataTransfer()
    files.items.add(new File([bytes], 'taxi.jpg', { type: 'image/jpeg' }))
    return files
  }, picture.toString('base64'))
  const list = page.getByRole('grid', { name: 'Expenses' })
  await list.dispatchEvent('dragover', { dataTransfer: dropped })
  await page.getByText('Drop the receipt to hand it in').waitFor()
  await list.dispatchEvent('drop', { dataTransfer: dropped })
  await page.getByRole('img', { name: 'The receipt' }).waitFor()
  await page.getByText('No AI model is set up').waitFor()
  await page.getByLabel('Amount').fill('57.50')
  await page.getByLabel('Description').fill('Taxi to the fair')
  // Tax that can't be read isn't no tax.
  await page.getByLabel('Tax in it').fill('5 + 2,50')
  await page.keyboard.press('Control+Enter')
  await page.getByText('This can’t be read as a number').waitFor()
  await page.getByLabel('Tax in it').fill('7,50')
  await page.getByLabel('Category').fill('travel')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Control+Enter')

  // Ann is the only one who may approve, so her own word counts.
  await page.getByRole('row', { name: /Taxi to the fair/ }).click()
  await page.getByText('What approving posts').waitFor()
  await page.getByRole('img', { name: 'The receipt' }).waitFor()
  await page.keyboard.press('Control+Enter')
  await page.getByText('It is repaid with the next run.').waitFor()

  await page.goto(`${url}/fiscora/reimbursements/new`)
  await page
    .getByRole('row', { name: /Taxi to the fair/ })
    .getByRole('checkbox')
    .click()
  await page.getByRole('button', { name: 'Save run of $57.50' }).click()
  await page.getByRole('heading', { name: 'REIMB-1001' }).waitFor()
  // Another window had the same expense chosen.
  const { data: expenses } = await db.from('ledgra_expenses').select('id')
  const second = await db.rpc('ledgra_save_reimbursement_run', {
    p_company_id: company_id,
    p_run: { payment_date: '2027-01-01', currency: 'USD', payment_method: 'cash' },
    p_expense_ids: expenses!.map(({ id }) => id),
  })
  expect(second.error?.message).toBe('Taxi to the fair: already in run REIMB-1001')

  const step = async (name: string, agree: string) => {
    await page.getByRole('button', { name, exact: true }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: agree }).click()
  }
  await step('Approve run', 'Approve run')
  await step('Pay $57.50', 'Process payout')
  await page.getByText('Processed').waitFor()
  await page.getByRole('link', { name: 'Taxi to the fair' }).click()
  await page.getByText(/^Repaid on/).waitFor()

  const { data: sums } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  const balances = (sums as { account_id: string; debit: number; credit: number }[]).map(
    ({ account_id, debit, credit }) => [
      accounts!.find(({ id }) => id === account_id)!.code,
      Math.round((debit - credit) * 100) / 100,
    ],
  )
  expect(Object.fromEntries(balances)).toEqual({ 6400: 50, 1410: 7.5, 2300: 0, 1010: -57.5 })
})
