import { readFile } from 'node:fs/promises'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { readCsv } from '../../src/lib/csv.ts'
import { bringTogether, clientOf, openBrowser, type Traveller } from '../ground/journey.ts'

const backend = await startBackend({
  data: 'memory',
  port: 0,
  page: 'dist',
  target: 'orvane',
  env: { CONFIRM_EMAIL: 'false', ALLOW_LOCAL_CALLS: 'true' },
  log: () => {},
})
afterAll(() => backend.close())
const { url, signUp } = openBrowser(backend)

type Partner = Pick<Traveller, 'page'>
const addDeal = async ({ page }: Partner, title: string, check: string) => {
  await page.getByRole('button', { name: 'Add deal' }).first().click()
  const dialog = page.getByRole('dialog', { name: 'Add New Deal' })
  await dialog.getByRole('textbox', { name: 'Deal Title' }).fill(title)
  await dialog.getByRole('textbox', { name: 'Check Size ($M)' }).fill(check)
  await dialog.getByRole('button', { name: 'Add Deal' }).click()
  await dialog.waitFor({ state: 'detached' })
}
const importFile = async ({ page }: Partner, kind: string, name: string, text: string) => {
  await page.getByRole('button', { name: `Import ${kind}` }).click()
  const dialog = page.getByRole('dialog', { name: `Import ${kind}` })
  const file = { name, mimeType: 'text/csv', buffer: Buffer.from(text) }
  await dialog.locator('input[type=file]').setInputFiles(file)
  await dialog.locator('button[type=submit]').click()
  return dialog
}

it('lets two partners work on one pipeline, one of them on a train, and makes one holding of an investment', async () => {
  const ann = await signUp('Ann Partner')
  const ben = await signUp('Ben Partner')
  const { workspace_id, db } = await bringTogether(ann, ben, backend)
  await ann.page.goto(`${url}/purselo/pipeline`)
  await ann.page.getByText('No deals yet').waitFor()
  await ben.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace_id,
  )
  await addDeal(ann, 'Acme Seed', '2.5')
  await ben.page.goto(`${url}/purselo/pipeline`)
  await ben.page.getByText('Acme Seed').waitFor()

  const context = ann.page.context()
  await context.setOffline(true)
  await addDeal(ann, 'Train Deal', '1')
  await ann.page.getByText('Acme Seed').click()
  await ann.page.getByRole('button', { name: 'Invest', exact: true }).click()
  await ann.page.getByRole('button', { name: 'Confirm Investment' }).click()
  await addDeal(ben, 'Office Deal', '0.3')
  await ben.page.getByText('Acme Seed').click()
  await ben.page.getByRole('button', { name: 'Invest', exact: true }).click()
  await ben.page.getByRole('button', { name: 'Confirm Investment' }).click()
  await context.setOffline(false)

  for (const { page } of [ann, ben]) {
    await page.getByText('Train Deal').waitFor()
    await page.getByText('Office Deal').waitFor()
    await page.getByText('2 open deals').waitFor()
    await page.getByRole('button', { name: 'Open the holding' }).waitFor()
  }
  const { data: holdings } = await db.from('purselo_holdings').select('invested_amount')
  expect(holdings).toEqual([{ invested_amount: 2_500_000 }])
})

it('takes a German spreadsheet with every amount, adds nothing the second time, and gives the deals out again', async () => {
  const ann = await signUp('Cem Partner')
  await ann.page.goto(`${url}/purselo/integrations`)
  const rows = Array.from(
    { length: 2000 },
    (_, i) => `Firma ${i + 1} GmbH;Berlin;1.${String(i % 1000).padStart(3, '0')}.500,50 €`,
  )
  const file = ['Firma;Ort;Finanzierung', ...rows].join('\n')
  const first = await importFile(ann, 'companies', 'firmen.csv', file)
  await first.getByText('2,000 companies will be added').waitFor()
  await first.locator('button[type=submit]').click()
  await first.getByText('Say what one EUR is worth').waitFor()
  await first.getByLabel('One EUR in dollars').fill('2')
  await first.locator('button[type=submit]').click()
  await first.waitFor({ state: 'detached', timeout: 60_000 })
  const db = await clientOf(ann, backend)
  const { count } = await db
    .from('purselo_companies')
    .select('*', { count: 'exact', head: true })
    .eq('hq', 'Berlin')
    .gte('funding_total', 2_001_001)
  expect(count).toBe(2000)

  const second = await importFile(ann, 'companies', 'firmen.csv', file)
  await second.getByText('0 companies will be added; 2,000 rows left out').waitFor()
  await second.getByRole('button', { name: 'Cancel' }).click()
  const deals = await importFile(
    ann,
    'deals',
    'deals.csv',
    'Deal,Company,Ticket\nA,Firma 7,"50,000"',
  )
  await deals.getByText('1 deal will be added.').waitFor()
  await deals.locator('button[type=submit]').click()
  await deals.waitFor({ state: 'detached' })

  const [download] = await Promise.all([
    ann.page.waitForEvent('download'),
    ann.page.getByRole('button', { name: 'Export deals' }).click(),
  ])
  const [, line] = readCsv(await readFile(await download.path(), 'utf8'))
  expect(line!.slice(0, 5)).toEqual(['A', 'Firma 7 GmbH', 'Other', 'Seed', '50000'])
})
