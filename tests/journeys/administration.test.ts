import { createClient } from '@supabase/supabase-js'
import { afterAll, beforeEach, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openBrowser, ownDomain } from '../ground/journey.ts'
import { openMailServer } from '../ground/mailServer.ts'
import { openModelServer } from '../ground/modelServer.ts'

const server = await openMailServer()
const model = await openModelServer({ Northwind: { text: '{"risks": []}' } })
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
  model.close()
})
const { signUp } = openBrowser(backend)

const db = createClient(backend.url, backend.serviceKey ?? '', { auth: { persistSession: false } })
beforeEach(async () => {
  // Begun anew, it finds the system as it was: open, and without anybody.
  await db.from('admin_feature_flags').update({ enabled: false }).eq('key', 'maintenance_mode')
  const nothing = { p_admin_id: null, p_services: [], p_config: {} }
  expect((await db.rpc('save_ai_services', nothing)).error).toBeNull()
  await db.from('app_settings').delete().neq('key', '')
  const { data } = await db.auth.admin.listUsers()
  for (const { id } of data.users) expect((await db.auth.admin.deleteUser(id)).error).toBeNull()
})

/** The link of an invitation, out of its letter as it went over the wire. */
async function invitationFor(email: string): Promise<string> {
  const found = () =>
    server
      .lettersTo(email)
      .map((letter) => letter.replace(/=\r?\n/g, '').replaceAll('=3D', '='))
      .flatMap((letter) => /\/auth\?invitation=\w+/.exec(letter) ?? [])
  await expect.poll(() => found().length).toBeGreaterThan(0)
  return found()[0]!
}

it('looks after a system: who comes in, which AI answers, and when it is closed', async () => {
  const invited = `ben@${ownDomain()}`
  const { page: admin } = await signUp('Maya Chen', '/wardel/dashboard')
  const open = { name: /Anyone can create an account/ }
  await admin.getByRole('switch', open).click()
  await admin.getByRole('switch', { ...open, checked: false }).waitFor()

  await admin.goto(`${backend.url}/suitery`)
  await admin.getByRole('button', { name: 'Set up an organization' }).click()
  await admin.getByLabel('Name').fill('Northwind')
  await admin.getByRole('button', { name: 'Create', exact: true }).click()
  await admin.getByRole('heading', { name: 'Northwind' }).waitFor()
  await admin.getByRole('button', { name: 'Invite', exact: true }).click()
  await admin.getByLabel('Email address').fill(invited)
  await admin.getByRole('button', { name: 'Send Invite' }).click()
  await admin.getByText(`Invitation sent to ${invited}`).waitFor()

  // Nobody else can come in, and he holds the link.
  const { page: ben } = await signUp('Ben Ode', await invitationFor(invited), invited)
  await ben.getByRole('button', { name: 'Accept' }).click()
  await ben.getByRole('heading', { name: 'Northwind' }).waitFor()

  await admin.goto(`${backend.url}/wardel/ai/models`)
  await admin.getByRole('button', { name: 'Add another service' }).click()
  await admin.getByLabel('Name').fill('House')
  await admin.getByLabel('Endpoint').fill(model.url)
  await admin.getByLabel('Models').fill('small')
  await admin.getByRole('combobox', { name: 'Model of Suitery' }).click()
  await admin.getByRole('option', { name: /^small/ }).click()
  await admin.getByRole('button', { name: 'Save', exact: true }).click()
  await admin.getByText('AI model configuration saved').waitFor()

  await admin.goto(`${backend.url}/suitery/goals/list`)
  await admin.getByRole('button', { name: 'New objective' }).click()
  await admin.getByLabel('Title').fill('Launch')
  await admin.getByRole('combobox', { name: 'Owner' }).click()
  await admin.getByRole('option', { name: 'Ben Ode' }).click()
  await admin.getByRole('button', { name: 'Create', exact: true }).click()
  await admin.getByRole('dialog').waitFor({ state: 'detached' })
  await admin.goto(`${backend.url}/suitery/goals/risks`)
  await admin.getByRole('button', { name: 'Look with AI' }).click()
  await admin.getByText('The AI sees no further risks.').waitFor()

  await admin.goto(`${backend.url}/wardel/ai/usage`)
  const calls = admin.getByRole('grid', { name: 'AI calls' })
  // The newest stands above those of an earlier try.
  const call = calls.getByRole('row').filter({ hasText: 'suitery' }).first()
  // A thousand tokens there and a hundred back, at the price of a model that has none of its own.
  await expect.poll(() => call.textContent()).toContain('$0.0225')

  await ben.goto(`${backend.url}/suitery/goals/list`)
  await ben.getByRole('button', { name: 'Check in' }).first().click()
  const note = ben.getByLabel('Note')
  await note.fill('Half of it')
  await admin.goto(`${backend.url}/wardel/system`)
  const closing = admin.getByRole('switch', { name: 'maintenance_mode' })
  await closing.click()
  await admin.getByText('maintenance_mode enabled').waitFor()
  await note.fill('Half of it stands')
  await ben.getByRole('dialog').getByRole('button', { name: 'Check in' }).click()
  await ben.getByText('Closed for maintenance').waitFor()
  await closing.click()
  await ben.getByText('Checked in').waitFor()
  await ben.getByText('Closed for maintenance').waitFor({ state: 'detached' })
  await ben.getByRole('button', { name: 'More on Launch' }).click()
  await ben.getByRole('menuitem', { name: 'Check-in history' }).click()
  await ben.getByText('Half of it stands').waitFor()
})
