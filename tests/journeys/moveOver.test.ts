import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, inject, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

const file = (name: string, text: string) => ({
  name,
  mimeType: 'text/csv',
  buffer: Buffer.from(text.trim()),
})
const files = [
  file(
    'Invoice List.csv',
    `
Harbor & Pine
Invoice List

Date,No.,Customer,Due date,Balance,Total,Status
11/03/2026,1041,Aster Studio,12/03/2026,"1,250.00","1,250.00",Overdue
12/18/2026,1042,Aster Studio,12/18/2026,400.10,"2,400.10",Partially paid
12/01/2026,1043,Cobalt Labs,12/16/2026,0.00,980.55,Paid`,
  ),
  file(
    'Trial Balance.csv',
    `
"As of December 31, 2026"

Account,Debit,Credit
Business Checking,"4,000.00",
Accounts Receivable (A/R),"1,650.10",
Retained Earnings,,"5,650.10"`,
  ),
]

async function codeMailedTo(email: string): Promise<string> {
  const latest = () => {
    const letter = globSync(join(inject('site').folder, 'mail/*.eml'))
      .sort()
      .findLast((name) => readFileSync(name, 'utf8').includes(`To: ${email}`))
    return letter && />(\d{6})</.exec(readFileSync(letter.replace('.eml', '.html'), 'utf8'))?.[1]
  }
  await expect.poll(latest).toBeTruthy()
  return latest()!
}

it('takes over old books from their files, and shows a customer what is still to pay', async () => {
  const ann = await signUp('Ann Moves')
  const { db } = await openBooks(ann, `${url}/fiscora/settings/migration`)
  const { page } = ann
  await page.getByRole('button', { name: /Online accounting, United States/ }).click()
  await page.getByRole('button', { name: 'Continue' }).click()
  await page.locator('input[type=file]').setInputFiles(files)
  await page.getByText('Parsed 6 rows').waitFor()
  await page.getByRole('button', { name: 'Review', exact: true }).click()
  await page
    .getByText('Customers owe $1,650.10: the invoices and the trial balance agree.')
    .waitFor()
  await page.getByRole('button', { name: 'Import 6 records' }).click()
  await page.getByRole('heading', { name: 'Migration complete' }).waitFor()
  const { data: opening } = await db.from('ledgra_journal_entries').select('date')
  expect(opening).toEqual([{ date: '2026-12-31' }])

  await page.goto(`${url}/fiscora/settings/portals`)
  await page.getByRole('button', { name: 'Invite' }).click()
  await page.getByPlaceholder('Customer').fill('Aster')
  await page.getByRole('option', { name: 'Aster Studio', exact: true }).click()
  const email = `ida-${Date.now()}@aster.example`
  await page.getByLabel('E-mail').fill(email)
  await page.getByRole('button', { name: 'Send invitation' }).click()
  const link = await page.getByRole('textbox', { name: 'Link' }).inputValue()

  const phone = { width: 390, height: 844 }
  const ida = await arrive('Ida', new URL(link).pathname, phone)
  await ida.page.getByLabel('Email address').fill(email)
  await ida.page.getByRole('button', { name: 'Send access code' }).click()
  await ida.page.getByLabel('Six digit access code').fill(await codeMailedTo(email))
  await ida.page.getByRole('button', { name: 'Continue' }).click()
  await ida.page.getByText('$1,650.10', { exact: true }).waitFor()
  await ida.page.getByRole('link', { name: /1042/ }).click()
  const [pdf] = await Promise.all([
    ida.page.waitForEvent('download'),
    ida.page.getByRole('button', { name: 'Download PDF' }).click(),
  ])
  expect(pdf.suggestedFilename()).toBe('invoice-1042.pdf')
  expect(await ida.page.evaluate(() => document.body.scrollWidth)).toBe(phone.width)
})
