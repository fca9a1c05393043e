import { readFile } from 'node:fs/promises'
import { PDFDocument } from '@cantoo/pdf-lib'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { readCsv } from '../../src/lib/csv.ts'
import { bringTogether, openBrowser, ownDomain, type Traveller } from '../ground/journey.ts'
import { openMailServer } from '../ground/mailServer.ts'

const server = await openMailServer()
const backend = await startBackend({
  data: 'memory',
  port: 0,
  page: 'dist',
  target: 'orvane',
  env: { ...server.settings, CONFIRM_EMAIL: 'false', ALLOW_LOCAL_CALLS: 'true' },
  log: () => {},
})
afterAll(async () => {
  await backend.close()
  await server.close()
})
const { url, signUp, arrive } = openBrowser(backend)

type Founder = Pick<Traveller, 'page'>
const figures = ({ page }: Founder) => page.getByText(/committed$/).first()
const openInvestor = async ({ page }: Founder, name: string) => {
  await page.getByRole('searchbox', { name: 'Search investors' }).fill(name)
  await page.getByText(name, { exact: true }).first().click()
}
const log = async ({ page }: Founder, what: string, amount: string) => {
  await page.getByRole('button', { name: `Record a ${what}` }).click()
  const dialog = page.getByRole('dialog', { name: 'Log activity' })
  await dialog
    .getByRole('textbox', { name: what === 'wire' ? 'Arrived now' : 'Committed in all' })
    .fill(amount)
  await dialog.getByRole('button', { name: 'Log activity' }).click()
  await dialog.waitFor({ state: 'detached' })
}

it('runs a round from the first name to the last wire, and begins the next one at nothing', async () => {
  const ann = await signUp('Ann Founder')
  const ben = await signUp('Ben Founder')
  const { workspace_id, db } = await bringTogether(ann, ben, backend)
  await ann.page.goto(`${url}/capitra`)
  await ann.page.getByRole('button', { name: 'Set up your own round' }).click()
  const form = ann.page.getByRole('dialog', { name: 'Add round' })
  await form.getByRole('textbox', { name: 'Name', exact: true }).fill('Seed')
  await form.getByRole('textbox', { name: 'Target' }).fill('1000000')
  await form.getByRole('combobox', { name: 'Currency' }).click()
  await ann.page.keyboard.type('EUR')
  await ann.page.keyboard.press('Enter')
  await form.getByRole('button', { name: 'Add round' }).click()
  await ann.page.getByText('Seed has no investors yet').waitFor()

  await ben.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace_id,
  )

  // Forty investors come as a file, with amounts as people write them.
  const domain = ownDomain()
  const rows = Array.from(
    { length: 40 },
    (_, i) => `Investor ${i + 1},Fund ${i % 7},i${i + 1}@${domain},${i < 4 ? '"10,000"' : ''}`,
  )
  await ann.page.goto(`${url}/capitra/pipeline/investors`)
  await ann.page.getByRole('button', { name: 'Import' }).first().click()
  const dialog = ann.page.getByRole('dialog', { name: 'Import investors' })
  await dialog.locator('input[type=file]').setInputFiles({
    name: 'investors.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(['Name,Firm,Email,Committed', ...rows].join('\n')),
  })
  await dialog.locator('button[type=submit]').click()
  await dialog.getByText('40 investors will be added').waitFor()
  await dialog.locator('button[type=submit]').click()
  await dialog.waitFor({ state: 'detached' })
  await expect.poll(() => figures(ann).textContent()).toBe('€40K committed')

  // One of them is on a train. Both go on, and their sums meet.
  await ben.page.goto(`${url}/capitra/pipeline/investors`)
  await expect.poll(() => figures(ben).textContent()).toBe('€40K committed')
  const context = ann.page.context()
  await context.setOffline(true)
  await openInvestor(ann, 'Investor 10')
  await log(ann, 'commitment', '250000')
  await openInvestor(ben, 'Investor 11')
  await log(ben, 'commitment', '100000')
  await log(ben, 'wire', '50000')
  await context.setOffline(false)
  for (const founder of [ann, ben]) {
    await expect.poll(() => figures(founder).textContent()).toBe('€390K committed')
  }
  await openInvestor(ann, 'Investor 11')
  await ann.page.getByText('€50,000', { exact: true }).first().waitFor()
  const [download] = await Promise.all([
    ann.page.waitForEvent('download'),
    (async () => {
      await ann.page.getByRole('button', { name: 'Export' }).click()
      await ann.page.getByRole('menuitem', { name: 'Pipeline CSV' }).click()
    })(),
  ])
  const [head = [], ...lines] = readCsv(await readFile(await download.path(), 'utf8'))
  const sum = (column: string) =>
    lines.reduce((total, line) => total + Number(line[head.indexOf(column)]), 0)
  expect([lines.length, sum('Committed'), sum('Wired')]).toEqual([40, 390_000, 50_000])

  await ann.page.goto(`${url}/capitra/closing/commitment_ledger`)
  await ann.page.getByRole('main').getByText('€390K', { exact: true }).waitFor()
  await ann.page.getByRole('main').getByText('€340K', { exact: true }).waitFor()

  // A letter with the data room, read by somebody without an account.
  const pdf = await PDFDocument.create()
  pdf.addPage([300, 300])
  const file = {
    name: 'Model.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from(await pdf.save()),
  }
  await ann.page.goto(`${url}/capitra/dataroom/documents`)
  await ann.page.getByRole('button', { name: 'Upload' }).first().click()
  const upload = ann.page.getByRole('dialog', { name: 'Upload Document' })
  await upload.locator('input[type=file]').setInputFiles(file)
  await upload.getByRole('combobox', { name: 'How it opens' }).click()
  await ann.page.getByRole('option', { name: 'Watermarked' }).click()
  await upload.getByRole('button', { name: 'Upload', exact: true }).click()
  await upload.waitFor({ state: 'detached' })
  await ann.page.goto(`${url}/capitra/pipeline/investors`)
  await openInvestor(ann, 'Investor 10')
  await ann.page.getByRole('button', { name: 'Write', exact: true }).click()
  const letter = ann.page.getByRole('dialog', { name: 'Write to Investor 10' })
  await letter.getByRole('textbox', { name: 'Subject' }).fill('Our data room')
  await letter.getByRole('textbox', { name: 'Text' }).fill('Hi {{name}}, here it is: {{link}}')
  await letter.getByRole('button', { name: 'Send' }).click()
  await letter.waitFor({ state: 'detached' })
  await expect.poll(() => server.lettersTo(`i10@${domain}`)).toHaveLength(1)
  const { data: link } = await db.from('capitra_room_links').select('id').single()
  const { data: token } = await db.rpc('capitra_room_token', { p_link_id: link!.id })
  const reader = await arrive('Reader', `/room/${token}`)
  const address = await reader.page.getByRole('link', { name: 'Open' }).getAttribute('href')
  const opened = await fetch(address!)
  expect(opened.headers.get('content-type')).toBe('application/pdf')
  expect((await opened.arrayBuffer()).byteLength).toBeGreaterThan(file.buffer.byteLength)
  await ann.page.goto(`${url}/capitra/dataroom/access`)
  await ann.page.getByText('Investor 10 viewed Model').waitFor()
  await ann.page.goto(`${url}/capitra/dataroom/portal`)
  await ann.page.getByRole('button', { name: 'Link', exact: true }).click()
  const share = ann.page.getByRole('dialog', { name: 'Data room for Investor 10' })
  await expect.poll(() => share.getByRole('textbox').first().inputValue()).toContain(token!)

  await ann.page.goto(`${url}/capitra/closing`)
  await ann.page.getByRole('button', { name: 'Close the round' }).click()
  await ann.page.getByRole('alertdialog').getByRole('button', { name: 'Close the round' }).click()
  await ann.page.getByRole('button', { name: 'Begin the next round' }).click()
  const next = ann.page.getByRole('dialog', { name: 'Add round' })
  await next.getByRole('textbox', { name: 'Name', exact: true }).fill('Series A')
  await next.getByRole('textbox', { name: 'Target' }).fill('5000000')
  await next.getByRole('combobox', { name: 'Investors to begin with' }).click()
  await ann.page.getByRole('option', { name: 'Those who invested' }).click()
  await next.getByRole('button', { name: 'Add round' }).click()
  await expect.poll(() => figures(ann).textContent()).toBe('€0 committed')
  await ann.page.goto(`${url}/capitra/pipeline`)
  await ann.page.getByText(/^6 investors/).waitFor()
})
