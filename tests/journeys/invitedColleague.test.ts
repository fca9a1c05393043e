import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../../backend/startBackend.ts'
import { openBrowser } from '../ground/journey.ts'

// The equity product runs the backend. Colleagues know this machine by an address of its own.
const backend = await startBackend({
  data: 'memory',
  port: 0,
  page: 'dist',
  target: 'sharewick',
  env: { HOUSE_ADDRESS: '127.0.0.2' },
  log: () => {},
})
afterAll(() => backend.close())
const { signUp } = openBrowser(backend)
const elsewhere = openBrowser({ url: backend.url.replace('127.0.0.1', '127.0.0.2') })

it('leads somebody who is invited to the suite, at another computer, to the shared apps', async () => {
  const { page } = await signUp('Ann Host')
  await page.getByText('What brings you here?').waitFor()
  // An app that the equity product doesn't have.
  await page.goto(`${backend.url}/workstep`)
  await page
    .getByRole('button', { name: /New project/ })
    .first()
    .waitFor()
  await page.goto(backend.url)
  await page.getByRole('button', { name: /^Your account/ }).click()
  await page.getByRole('menuitem', { name: 'Invite people…' }).click()
  const form = page.getByRole('form', { name: 'Invite someone' })
  const email = `kim-${Date.now()}@example.com`
  await form.getByLabel('Invite by e-mail').fill(email)
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await form.getByRole('button', { name: 'Invite', exact: true }).click()
  await page.getByLabel('Name of your company').fill('Northwind')
  await page.getByRole('button', { name: 'Save and go on' }).click()
  await page.getByRole('button', { name: 'Copy link' }).click()
  const link = new URL(await page.evaluate(() => navigator.clipboard.readText()))
  expect(link.origin).toBe(elsewhere.url)

  const kim = await elsewhere.signUp('Kim Colleague', link.pathname + link.search, email)
  // The shared apps, also when they come back.
  const workstep = kim.page.getByText('Workstep', { exact: true })
  await workstep.waitFor()
  await kim.page.goto(elsewhere.url)
  await workstep.click()
  await expect.poll(() => kim.page.url()).toBe(`${elsewhere.url}/workstep`)
})
