import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { clientOf, openBrowser } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

it("takes a week's hours from timer and grid over a colleague's approval to an invoice", async () => {
  const ann = await signUp('Ann Manager')
  const { db, company_id } = await openBooks(ann, `${url}/fiscora/projects`)
  const { data: company } = await db.from('ledgra_companies').select('workspace_id').single()
  const workspace_id = company!.workspace_id
  await db.from('ledgra_contacts').insert({ company_id, name: 'Meridian' })
  const { page } = ann
  const press = (name: string | RegExp, on = page) =>
    on.getByRole('button', { name, exact: true }).first().click()

  await page.reload()
  await page.getByText('No projects yet').waitFor()
  await page.keyboard.press('n')
  await page.getByLabel('Name').fill('Atrium')
  await page.getByLabel('Customer').fill('Meri')
  await page.getByRole('option', { name: 'Meridian' }).click()
  await page.getByLabel('Hourly rate').fill('100')
  await page.getByLabel('Budget', { exact: false }).first().fill('1000')
  await press('Create project')
  await page.getByRole('heading', { name: 'Atrium' }).waitFor()
  await page.getByLabel('New task').fill('Drawings')
  await page.keyboard.press('Enter')
  await page.getByLabel('Drawings is done').waitFor()

  // A colleague works on it.
  const ben = await signUp('Ben Worker')
  const invited = await db.rpc('invite_to_workspace', {
    p_workspace_id: workspace_id,
    p_email: ben.email,
    p_role: 'editor',
  })
  expect(invited.error).toBeNull()
  const { data: invitation } = await db.from('workspace_invitations').select('token').single()
  const theirs = await clientOf(ben)
  await theirs.rpc('accept_workspace_invitation', { p_token: invitation!.token })
  await ben.page.context().addInitScript((id) => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
    localStorage.setItem('orvane-current-workspace-id', id)
  }, workspace_id)
  const week = ben.page
  await week.goto(`${url}/fiscora/time-tracking`)
  const choose = async (name: string) => {
    await week.getByRole('combobox', { name: 'Project' }).first().click()
    await week.getByRole('option', { name }).click()
  }
  await choose('Atrium')
  await week.getByLabel('What are you working on?').fill('First sketch')
  await press('Start', week)
  const running = week.getByRole('region', { name: 'Running timer' })
  await running.getByTitle('Atrium: First sketch').waitFor()

  // It runs on after a reload, and in a second window, where it is stopped for both.
  await week.reload()
  await running.getByTitle('Atrium: First sketch').waitFor()
  const second = await week.context().newPage()
  await second.goto(`${url}/fiscora/invoices`)
  const there = second.getByRole('region', { name: 'Running timer' })
  await press('Stop', there as never)
  await running.waitFor({ state: 'detached' })
  await second.close()
  await week.getByRole('textbox', { name: 'What was done for Atrium' }).waitFor()

  // The grid by keyboard: hours on the first two days, one below the other line's.
  const cells = week.getByRole('table', { name: 'Hours of the week' }).getByRole('textbox')
  await cells.first().click()
  await week.keyboard.type('7:30')
  await week.keyboard.press('ArrowRight')
  await expect.poll(() => cells.first().inputValue()).toBe('7.5')
  const hours = async () => {
    const { data } = await theirs.from('ledgra_time_entries').select('hours, rate').order('hours')
    return data
  }
  // What the timer logged may stand in the first cell already.
  await expect.poll(async () => (await hours())?.at(-1)).toEqual({ hours: 7.5, rate: 100 })
  await press('Submit timesheet', week)
  await press('Submit', week)
  await week.getByText('Waiting for approval').first().waitFor()

  // The manager approves it, and bills what was approved.
  await page.goto(`${url}/fiscora/time-tracking/timesheets`)
  await page.getByRole('row', { name: /Ben Worker/ }).click()
  await press('Approve')
  await page.getByText('No timesheet waits for approval').waitFor()
  await page.goto(`${url}/fiscora/projects`)
  await page.getByRole('row', { name: /Atrium/ }).click()
  await press('Bill hours')
  await press(/^Create invoice for/)
  await page.getByRole('heading', { name: 'INV-1001' }).waitFor()
  const { data: entries } = await db.from('ledgra_time_entries').select('hours, rate, invoice_id')
  const { data: invoice } = await db.from('ledgra_invoices').select('id, subtotal').single()
  expect(entries!.every(({ invoice_id }) => invoice_id === invoice!.id)).toBe(true)
  const worth = entries!.reduce((all, entry) => all + entry.hours * entry.rate, 0)
  expect(invoice!.subtotal).toBeCloseTo(worth, 2)
})
