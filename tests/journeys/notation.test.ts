import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { clientOf, openAs, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** Adds a deal in the CRM and a colleague in HR, typed alike whoever types it. */
async function typeAlike({ page }: Traveller, name: string) {
  await page.goto(`${url}/dealwright/pipeline`)
  await page.getByRole('button', { name: 'New deal' }).first().click()
  const deal = page.getByRole('dialog', { name: 'New deal' })
  await deal.getByLabel('Title').fill(name)
  await deal.getByRole('textbox', { name: 'Value' }).fill('4,600')
  await deal.getByRole('button', { name: 'Add deal' }).click()
  await deal.getByText('This can be read in two ways.').waitFor()
  await deal.getByRole('textbox', { name: 'Value' }).fill('12.500')
  await deal.getByRole('button', { name: 'Add deal' }).click()
  await deal.waitFor({ state: 'detached' })
  await page.getByText('12.500 $').first().waitFor()
  // It shows before it is stored, and would wait on the device until the pipeline is opened again.
  const db = await clientOf({ page })
  const stored = async () => (await db.from('dealwright_deals').select('id').eq('title', name)).data
  await expect.poll(stored).toHaveLength(1)

  await page.goto(`${url}/crewden/people`)
  await page.getByRole('button', { name: 'Add Employee' }).first().click()
  const hire = page.getByRole('dialog', { name: 'Add New Employee' })
  await hire.getByLabel('First Name').fill(name)
  await hire.getByLabel('Last Name').fill('Berg')
  await hire.getByRole('textbox', { name: 'Hire Date' }).fill('03/02/2027')
  await hire.getByRole('button', { name: 'Add Employee' }).click()
  await hire.waitFor({ state: 'detached' })
}

it('takes the same amount and the same day from a German and an American browser', async () => {
  const ute = await signUp('Ute Unger', '/', undefined, 'de-DE')
  const amy = await signUp('Amy Adams', '/', undefined, 'en-US')
  const db = await clientOf(ute)
  const workspaces = async () => (await db.from('workspaces').select('id, notation')).data?.[0]
  // As her browser writes, until somebody says more.
  await expect.poll(workspaces).toMatchObject({ notation: { number_format: '1.234,56' } })
  const p_workspace_id = (await workspaces())!.id
  const { data } = await db.rpc('invite_to_workspace', {
    p_workspace_id,
    p_email: amy.email,
    p_role: 'admin',
  })
  const { token } = data as { token: string }
  await (await clientOf(amy)).rpc('accept_workspace_invitation', { p_token: token })

  // She is quicker than the first pipeline of her workspace.
  await ute.page.route('**/rpc/dealwright_begin', async (route) => {
    await pause(3000)
    await route.continue()
  })
  for (const traveller of [ute, amy]) {
    await traveller.page.evaluate(
      (id) => localStorage.setItem('orvane-current-workspace-id', id),
      p_workspace_id,
    )
    await openAs(traveller, 'orvane')
    await typeAlike(traveller, traveller.name.split(' ')[0]!)
  }
  const deals = await db.from('dealwright_deals').select('title, value').order('title')
  expect(deals.data).toEqual([
    { title: 'Amy', value: 12500 },
    { title: 'Ute', value: 12500 },
  ])
  const people = await db.from('crewden_employees').select('first_name, hire_date')
  expect(people.data?.map(({ hire_date }) => hire_date)).toEqual(['2027-02-03', '2027-02-03'])
})
