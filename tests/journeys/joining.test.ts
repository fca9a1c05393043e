import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createClient } from '@supabase/supabase-js'
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { clientOf, openBrowser } from '../ground/journey.ts'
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
/** What stands on the other website. */
let frame = ''
const website = createServer((_, response) => {
  response.setHeader('content-type', 'text/html')
  response.end(`<!doctype html><title>Northwind</title><h1>Northwind</h1>${frame}`)
})
await new Promise<void>((done) => website.listen(0, '127.0.0.1', done))
afterAll(async () => {
  website.close()
  await backend.close()
  await server.close()
})
const { signUp, arrive } = openBrowser(backend)
it('lets a visitor of another website join, welcomes them, and ends the series with a purchase', async () => {
  const maya = await signUp('Maya Chen', '/heraldo/drip')
  const { page } = maya
  const kim = `kim-${Date.now()}@x.example`
  const subjects = () =>
    server.lettersTo(kim).map((letter) => /^Subject: (.*)$/m.exec(letter)?.[1]?.trim())
  const db = await clientOf(maya, backend)
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const workspace_id = (await workspaces())!
  await db
    .from('heraldo_settings')
    .insert({ workspace_id, company_name: 'Northwind', company_address: '1 Main Street' })
  await db.from('heraldo_audiences').insert({ workspace_id, name: 'News', double_optin: true })
  await db
    .from('heraldo_custom_events')
    .insert({ workspace_id, name: 'Purchase', key: 'purchase.completed' })

  // A series of three mails, the first of them written where campaigns are.
  await page.getByRole('button', { name: 'New sequence' }).first().click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Name').fill('Welcome')
  await dialog.getByLabel('Template').click()
  await page.getByRole('option', { name: /^Welcome/ }).click()
  await dialog.getByRole('button', { name: 'Create' }).click()
  for (const subject of ['Hello there', 'A few tips', 'An offer']) {
    await page
      .getByRole('button', { name: /Write this email first/ })
      .first()
      .click()
    await page.getByRole('button', { name: 'Write the email' }).click()
    await page.getByRole('button', { name: 'Back to the steps' }).waitFor()
    await page.getByLabel('Subject').fill(subject)
    await page.getByRole('button', { name: 'Add a block' }).click()
    await page.getByRole('menuitem', { name: 'Text', exact: true }).click()
    await page.getByRole('textbox', { name: 'Text', exact: true }).fill('Dear {{first_name}}')
    await page.getByRole('button', { name: 'Back to the steps' }).click()
    await page.getByRole('button', { name: new RegExp(subject) }).waitFor()
  }
  await page.getByLabel('It ends at the latest by').click()
  await page.getByRole('option', { name: 'Goal achieved' }).click()
  await page.getByLabel('The goal').click()
  await page.getByRole('option', { name: 'Purchase' }).click()
  await page.getByRole('button', { name: 'Switch on' }).click()
  await page.getByRole('button', { name: 'Pause' }).waitFor()

  await page.goto(`${backend.url}/heraldo/forms`)
  await page.getByRole('button', { name: 'New form' }).first().click()
  await page.getByRole('dialog').getByLabel('Name').fill('Footer')
  await page.getByRole('dialog').getByRole('button', { name: 'Create' }).click()
  await page.getByRole('checkbox', { name: 'First name' }).check()
  await page.getByRole('button', { name: 'Put online' }).click()
  const code = page.getByText('<iframe', { exact: false })
  await code.waitFor()
  frame = (await code.textContent())!

  const { page: visitor } = await arrive('Kim')
  await visitor.goto(`http://127.0.0.1:${(website.address() as AddressInfo).port}`)
  const form = visitor.frameLocator('iframe')
  await form.getByLabel('Email').fill(kim)
  await form.getByLabel('First name').fill('Kim')
  await form.getByRole('button', { name: 'Sign up' }).click()
  await form.getByText('look into your inbox').waitFor()
  await expect.poll(subjects).toEqual(['Please confirm your subscription'])
  const letter = server.lettersTo(kim)[0]!.replace(/=\r\n/g, '').replaceAll('=3D', '=')
  await visitor.goto(/href="(http[^"]+leave=[^"]+)"/.exec(letter)![1]!)
  await visitor.getByRole('button', { name: 'Yes, send them to me' }).click()
  await expect.poll(subjects).toContain('Hello there')

  // Some days later.
  const service = createClient(backend.url, backend.serviceKey!)
  const waiting = async () =>
    (
      await service
        .from('heraldo_automation_contacts')
        .select('automation_id')
        .match({ workspace_id, woken: 'time' })
    ).data ?? []
  await expect.poll(async () => (await waiting()).length).toBe(1)
  const [{ automation_id }] = (await waiting()) as [{ automation_id: string }]
  await service
    .from('heraldo_automation_contacts')
    .update({ due_at: new Date(Date.now() - 60_000).toISOString() })
    .eq('automation_id', automation_id)
  await service.rpc('schedule_work', {
    p_kind: 'heraldo-automation',
    p_payload: { automation_id, lane: automation_id },
  })
  await expect.poll(subjects).toContain('A few tips')

  // The shop reports what they bought.
  await page.goto(`${backend.url}/heraldo/integrations/external`)
  await page.getByLabel('New key').fill('Shop')
  await page.getByRole('checkbox', { name: 'subscribers:write' }).check()
  await page.getByRole('button', { name: 'Create key' }).click()
  const key = (await page.getByText(/^hrd_\w{40}$/).textContent())!
  const { data: mail } = await db
    .from('heraldo_campaigns')
    .select('id')
    .eq('subject', 'A few tips')
    .single()
  const reported = await fetch(`${backend.url}/functions/v1/heraldo-api/v1/events`, {
    method: 'POST',
    headers: { authorization: `Bearer ${key}`, 'content-type': 'application/json' },
    body: JSON.stringify({
      event: 'purchase.completed',
      email: kim,
      amount: '49.90',
      currency: 'eur',
      campaign_id: mail!.id,
    }),
  })
  expect(reported.status).toBe(201)
  await page.goto(`${backend.url}/heraldo/automation/${automation_id}`)
  await page.getByText('100% reached the end · €49.90 earned').waitFor()
  expect(subjects()).not.toContain('An offer')
})
