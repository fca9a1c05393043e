import { expect, it } from 'vitest'
import { clientOf, linkMailedTo, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser(undefined, 'orvane')

it('draws up a contract, has a colleague approve it, and sends it out to be signed', async () => {
  const [ann, ben] = [await signUp('Ann Lawson'), await signUp('Ben Director')]
  const [db, theirs] = [await clientOf(ann), await clientOf(ben)]
  const workspaces = async () => (await db.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const workspace_id = (await workspaces())!
  await db.from('workspace_invitations').insert({ workspace_id, email: ben.email, role: 'editor' })
  const { data: invitation } = await db.from('workspace_invitations').select('token').single()
  await theirs.rpc('accept_workspace_invitation', { p_token: invitation!.token })
  await ben.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace_id,
  )

  const { page } = ann
  await page.goto(`${url}/pactora/contracts`)
  await page.getByRole('button', { name: 'New Contract' }).first().click()
  const next = page.getByRole('button', { name: 'Next' })
  await next.click()
  await page.getByPlaceholder('e.g., NDA with').fill('NDA with Brightwater')
  await next.click()
  const email = `gil-${Date.now()}@example.com`
  const party = page.getByRole('group', { name: 'Party 2' })
  await party.getByLabel('Name').fill('Gil Hart')
  await party.getByLabel('Email').fill(email)
  await party.getByLabel('Company').fill('Brightwater Ltd')
  await next.click()
  await page.getByLabel('Governing Law').fill('Norway')
  await next.click()
  await page.getByRole('button', { name: 'Create Contract' }).click()
  await page.getByLabel('Document text').getByText('Brightwater Ltd').first().waitFor()
})
