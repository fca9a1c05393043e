import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { clientOf, openAs, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

const file = `Deal Name;Amount;Currency;Stage;Status;Close Date;Account
Roof;"1.000,50";USD;Lead;Won;31.03.2025;Hill & Co
"=1+1 barns";2000;USD;Angebot;Won;14.04.2025;Hill & Co
Gate;700;USD;Lead;Lost;15.04.2025;Oak Street
Fence;900;USD;Lead;Open;;Oak Street
`

it('brings in an old list, and takes its figures along as a file', async () => {
  const head = await signUp('Hanna Head')
  const { page } = head
  const db = await clientOf(head)
  await expect.poll(async () => (await db.from('workspaces').select('id')).data).toHaveLength(1)
  await openAs(head, 'orvane')
  await page.goto(`${url}/dealwright/settings/data`)
  const bringIn = async () => {
    await page.getByRole('button', { name: 'Import deals' }).click()
    const dialog = page.getByRole('dialog', { name: 'Import deals' })
    await dialog
      .locator('input[type=file]')
      .setInputFiles({ name: 'old.csv', mimeType: 'text/csv', buffer: Buffer.from(file) })
    await dialog.getByRole('button', { name: 'Preview' }).click()
    // The file's own stage is one of theirs.
    await dialog.getByRole('combobox', { name: 'Stage for Angebot' }).click()
    await page.getByRole('option', { name: 'Proposal' }).click()
    await dialog.getByRole('button', { name: 'Import 4 deals' }).click()
    await dialog.waitFor({ state: 'detached' })
  }
  await bringIn()
  await bringIn()
  await page.getByText('4 were here already').waitFor()
  expect((await db.from('dealwright_deals').select('id')).data).toHaveLength(4)

  // Files that come together know of each other.
  const upload = (kind: string, text: string) =>
    page
      .getByLabel(`File of ${kind}`)
      .setInputFiles({ name: `${kind}.csv`, mimeType: 'text/csv', buffer: Buffer.from(text) })
  await upload('deals', 'Title,Status\nBarn,Open\n')
  await upload('activities', 'Subject,Deal Title\nVisit,Barn\n')
  await page.getByRole('button', { name: 'Import deals, activities' }).click()
  const visit = () =>
    db.from('dealwright_activities').select('deal_id').eq('title', 'Visit').single()
  await expect.poll(async () => (await visit()).data?.deal_id).toBeTruthy()

  await page.getByRole('link', { name: 'Analytics' }).click()
  await page.getByText('$3,001', { exact: true }).waitFor()
  await page.getByText('67%', { exact: true }).first().waitFor()

  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export' }).click()
  await page.getByRole('menuitem', { name: 'Analytics as CSV' }).click()
  const exported = await readFile(await (await download).path(), 'utf8')
  const lineOf = (title: string) => exported.split('\n').find((line) => line.includes(title))
  expect(lineOf('Roof')).toContain('"Lead","medium","100%","won","Mar 31, 2025"')
  expect(lineOf('=1+1 barns')).toMatch(/^"?'=/)
  expect(lineOf('=1+1 barns')).toContain('Proposal')
  expect(exported).toContain('"$3,000.50"')
})
