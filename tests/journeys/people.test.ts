import { expect, inject, it } from 'vitest'
import { clientOf, linkMailedTo, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser(inject('site'), 'orvane')

/** A founder whose company has shareholders, books and a private salary letter. */
async function found(name: string) {
  const owner = await signUp('Olga Owner')
  await owner.page.getByRole('searchbox', { name: 'Find an app' }).waitFor()
  const client = await clientOf(owner)
  const { data } = await client.from('workspaces').select('id').single()
  const workspace_id = data!.id
  const company = await client.rpc('sharewick_create_company', {
    p_workspace_id: workspace_id,
    p_company: { name },
    p_settings: {},
    p_records: { share_classes: [{ name: 'Common' }] },
  })
  const books = await client.rpc('ledgra_set_up_company', { p_company: { workspace_id, name } })
  expect([company.error, books.error]).toEqual([null, null])
  return owner
}

/** Invites from the menu that every app has; gives the address and the way in. */
async function invite({ page }: Traveller, app: string, role: string) {
  await page.goto(`${url}/${app}`)
  if (app === 'inkseal') await page.getByRole('button', { name: 'I’ll explore' }).click()
  await page.getByRole('button', { name: /^Your account/ }).click()
  await page.getByRole('menuitem', { name: 'Invite people…' }).click()
  const address = `${app}-${Date.now()}@example.com`
  const form = page.getByRole('form', { name: 'Invite someone' })
  await form.getByLabel('Invite by e-mail').fill(address)
  await form.getByRole('combobox').click()
  await page.getByRole('option', { name: role }).click()
  await form.getByRole('button', { name: 'Invite', exact: true }).click()
  const { pathname, search } = new URL(await linkMailedTo(address))
  return { address, path: pathname + search }
}

it('brings seven people, each invited from another app, to what they came for', async () => {
  const owner = await found('Lindenhof')
  const ways = [
    ['sharewick', 'Investor', 'Ownership'],
    ['fiscora', 'Bookkeeper', 'Cash Flow'],
    ['inkseal', 'Editor', 'New agreement'],
    ['jotwell', 'Viewer', 'No pages yet.'],
    ['gridmere', 'Editor', 'Workbooks'],
    ['scrivana', 'Viewer', 'No documents yet'],
    ['heraldo', 'Editor', 'Write a campaign'],
  ] as const
  const guests = new Map<string, Traveller>()
  for (const [app, role, sight] of ways) {
    const { address, path } = await invite(owner, app, role)
    const guest = await signUp(`Gus ${app}`, path, address)
    // The welcome goes by itself, and an app may take longer to open than it stays.
    await Promise.all([
      guest.page.getByText('Joined Lindenhof').waitFor(),
      guest.page.getByText(sight).first().waitFor(),
    ])
    expect(new URL(guest.page.url()).pathname).toBe(`/${app}`)
    guests.set(app, guest)
  }

  // Whoever came for one company finds nothing else, also on the next day.
  const investor = guests.get('sharewick')!
  await investor.page.goto(url)
  await expect.poll(() => investor.page.getByRole('gridcell').allTextContents()).toHaveLength(1)
  await investor.page.goto(`${url}/jotwell`)
  await investor.page.getByText('Nothing here is open to you').waitFor()

  // Whoever came for the notes has no part in the company.
  const reader = await clientOf(guests.get('jotwell')!)
  expect((await reader.from('sharewick_share_classes').select()).data).toEqual([])

  // A role is given for all apps, and says so first.
  await owner.page.goto(`${url}/jotwell`)
  await owner.page.getByRole('button', { name: /^Your account/ }).click()
  await owner.page.getByRole('menuitem', { name: 'Invite people…' }).click()
  await owner.page.getByRole('combobox', { name: 'Role of Gus sharewick' }).click()
  await owner.page.getByRole('option', { name: 'Viewer' }).click()
  const question = owner.page.getByRole('alertdialog')
  await question.getByText('Reads all spreadsheets').waitFor()
  await question.getByRole('button', { name: 'Cancel' }).click()
  const { data } = await (await clientOf(owner)).from('workspace_members').select('role')
  expect(data?.filter(({ role }) => role === 'guest')).toHaveLength(2)
})
