import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openBrowser, ownDomain } from '../ground/journey.ts'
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
const { signUp, arrive } = openBrowser(backend)

it('brings in readers, writes to them, and lets one of them go for good', async () => {
  const domain = ownDomain()
  const lettersTo = (name: string) => server.lettersTo(`${name}@${domain}`)
  const readers = [
    `Ada,ada@${domain},vip`,
    `Bo,bo@${domain},`,
    `Cy,CY@${domain},vip`,
    `Cy,cy@${domain},`,
  ]
  const { page } = await signUp('Maya Chen', '/heraldo/settings/sender')
  await page.getByLabel('Company').fill('Northwind')
  await page.getByLabel('Postal address').fill('1 Main Street')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Settings saved').waitFor()

  await page.goto(`${backend.url}/heraldo/audiences/readers`)
  const bringIn = async () => {
    await page.getByRole('button', { name: 'Import' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.locator('input[type=file]').setInputFiles({
      name: 'readers.csv',
      mimeType: 'text/csv',
      buffer: Buffer.from(['First name,Email,Tags', ...readers].join('\n')),
    })
    await dialog.locator('button[type=submit]').click()
    await dialog.getByText('3 readers can be imported.').waitFor()
    await dialog.locator('button[type=submit]').click()
    await dialog.waitFor({ state: 'detached' })
  }
  await bringIn()
  await page.getByText('3 readers', { exact: true }).waitFor()

  const send = async (subject: string) => {
    await page.goto(`${backend.url}/heraldo/templates`)
    await page.getByRole('button', { name: 'Use This' }).first().click()
    await page.getByLabel('Subject').fill(subject)
    await page.getByRole('button', { name: 'Send…' }).click()
    await page.getByRole('button', { name: /^Send to \d readers?$/ }).click()
    await page.getByText('Campaign send started!').waitFor()
    await page.getByText('Sent', { exact: true }).first().waitFor()
  }
  await send('First news')
  await expect
    .poll(() => ['ada', 'bo', 'cy'].map((name) => lettersTo(name).length))
    .toEqual([1, 1, 1])

  const link = /List-Unsubscribe: <([^>]+)>/.exec(lettersTo('bo')[0]!)![1]!
  const { page: reader } = await arrive('Bo', link.slice(backend.url.length))
  await reader.getByRole('button', { name: 'Unsubscribe from all' }).click()
  await reader.getByText('You’re unsubscribed').waitFor()

  await page.goto(`${backend.url}/heraldo/audiences/readers`)
  await bringIn()
  await send('Second news')
  await expect.poll(() => lettersTo('cy').length).toBe(2)
  expect(lettersTo('bo')).toHaveLength(1)
})
