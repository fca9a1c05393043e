import { readFile } from 'node:fs/promises'
import { read } from '@e965/xlsx'
import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it('leads from a figure to its entry, and hands the accountant the same figure', async () => {
  const ann = await signUp('Ann Reports')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/reports`)
  const { page } = ann
  const { data: accounts } = await db.from('ledgra_accounts').select('id, code')
  const idOf = (code: string) => accounts!.find((account) => account.code === code)!.id
  const today = new Date().toISOString().slice(0, 10)
  const posted = await db.rpc('ledgra_post_entry', {
    p_company_id: company_id,
    p_entry: { date: today, description: 'Owner pays in' },
    p_lines: [
      { account_id: idOf('1010'), debit: 2500.5 },
      { account_id: idOf('3000'), credit: 2500.5 },
    ],
  })
  expect(posted.error).toBeNull()

  await page.getByText('Books reconcile').waitFor()
  await page.getByRole('link', { name: /Balance Sheet/ }).click()
  const figure = page.getByRole('row', { name: /1010/ }).getByRole('button', { name: '$2,500.50' })
  await figure.waitFor()
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'Excel' }).click(),
  ])
  const cells = read(await readFile(await download.path())).Sheets['Balance Sheet']!
  expect(Object.values(cells).filter((cell) => cell?.v === 2500.5)).toHaveLength(5)

  await figure.click()
  await page.getByRole('dialog').getByRole('link', { name: 'JE-1001' }).click()
  await page.waitForURL(`**/journal-entries/${posted.data![0]!.id}`)
  await page.getByText('Owner pays in').first().waitFor()
})
