import { createClient } from '@supabase/supabase-js'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { clientOf, openBrowser, ownDomain } from '../ground/journey.ts'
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
const { signUp } = openBrowser(backend)

it('tries two subject lines, sends the better one to everybody else, and shows what it brought', async () => {
  const domain = ownDomain()
  const sentWith = (subject: string) =>
    server.letters.filter(
      ({ to, text }) => to.endsWith(domain) && text.includes(`Subject: ${subject}\r`),
    )
  const maya = await signUp('Maya Chen', '/heraldo/settings/sender')
  const { page } = maya
  await page.getByLabel('Company').fill('Northwind')
  await page.getByLabel('Postal address').fill('1 Main Street')
  await page.getByRole('button', { name: 'Save' }).click()
  await page.getByText('Settings saved').waitFor()

  await page.goto(`${backend.url}/heraldo/audiences/readers`)
  await page.getByRole('button', { name: 'Import' }).click()
  const dialog = page.getByRole('dialog')
  const lines = Array.from({ length: 20 }, (_, i) => `Reader ${i},reader${i}@${domain}`)
  await dialog.locator('input[type=file]').setInputFiles({
    name: 'readers.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(['First name,Email', ...lines].join('\n')),
  })
  await dialog.locator('button[type=submit]').click()
  await dialog.getByText('20 readers can be imported.').waitFor()
  await dialog.locator('button[type=submit]').click()
  await dialog.waitFor({ state: 'detached' })

  await page.goto(`${backend.url}/heraldo/templates`)
  await page.getByRole('button', { name: 'Use This' }).first().click()
  await page.getByLabel('Subject', { exact: true }).fill('Our spring news')
  await page.getByRole('switch', { name: 'A/B test' }).click()
  await page.getByLabel('Subject B').fill('Spring is here')
  await page.getByLabel('Link', { exact: true }).fill('https://shop.example/')
  await page.getByRole('button', { name: 'Send…' }).click()
  await page.getByText('20% get one of 2 subject lines.').waitFor()
  await page.getByRole('button', { name: 'Send to 20 readers' }).click()
  await expect.poll(() => sentWith('Spring is here').length).toBe(2)
  await expect.poll(() => sentWith('Our spring news').length).toBe(2)

  // Both who got the second line open it, and one presses its button.
  const found = (text: string, what: string) => {
    const page = text.replace(/=\r\n/g, '').replaceAll('=3D', '=')
    return new RegExp(`"([^"]+\\?${what}=[^"]+)"`).exec(page)![1]!.replaceAll('&amp;', '&')
  }
  const readers = sentWith('Spring is here')
  for (const { text } of readers) expect((await fetch(found(text, 'open'))).status).toBe(200)
  const [buyer] = readers
  const pressed = await fetch(found(buyer!.text, 'click'), { redirect: 'manual' })
  expect(pressed.headers.get('location')).toBe('https://shop.example/')
  await page.reload()
  await page.getByText('100% opened').waitFor()
  await page.getByRole('button', { name: 'Send the better one now' }).click()
  await page.getByText('“Spring is here” goes to everybody else.').waitFor()
  await expect.poll(() => sentWith('Spring is here').length).toBe(18)
  expect(sentWith('Our spring news')).toHaveLength(2)
  await page.getByLabel('Winner').waitFor()

  await page.goto(`${backend.url}/heraldo/analytics`)
  await page.getByText('20 sent', { exact: true }).waitFor()
  await page.getByRole('link', { name: 'A/B Tests' }).click()
  await page.getByText('Sure of their result').waitFor()

  const db = await clientOf(maya, backend)
  const { data: workspace } = await db.from('workspaces').select('id').single()
  // A click counts once it is clear that no program made it.
  const clicks = async () => (await db.from('heraldo_link_clicks').select('id')).data
  await expect.poll(clicks).toHaveLength(1)
  const purchase = { key: 'purchase', email: buyer!.to, amount: 80, currency: 'USD' }
  const shop = createClient(backend.url, backend.serviceKey!)
  const { error } = await shop.rpc('heraldo_report_event', {
    p_workspace_id: workspace!.id,
    p_event: purchase,
  })
  expect(error).toBeNull()
  await page.goto(`${backend.url}/heraldo/revenue-reports/revenue`)
  await page.getByText('$80.00 · 1 purchase').waitFor()
})
