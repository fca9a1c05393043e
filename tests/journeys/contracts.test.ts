import { expect, it } from 'vitest'
import { bringTogether, linkMailedTo, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser(undefined, 'orvane')

it('draws up a contract, has a colleague approve it, and sends it out to be signed', async () => {
  const [ann, ben] = [await signUp('Ann Lawson'), await signUp('Ben Director')]
  const { workspace_id, db } = await bringTogether(ann, ben)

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
  await page.getByText('Saved', { exact: true }).waitFor()

  // Nothing goes out that nobody approved.
  await page.getByRole('button', { name: 'Have it approved' }).click()
  await page.getByRole('button', { name: 'Ask for approval' }).click()
  await page.getByRole('combobox', { name: 'Add an approver' }).click()
  await page.getByRole('option', { name: /Ben Director/ }).click()
  await page.getByRole('button', { name: 'Ask', exact: true }).click()
  await page.getByText('Pending', { exact: true }).waitFor()
  await ben.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace_id,
  )
  await ben.page.goto(`${url}/pactora/approvals`)
  await ben.page.getByText('NDA with Brightwater').first().click()
  await ben.page.getByRole('button', { name: 'Approve', exact: true }).click()

  await page.getByRole('button', { name: 'Send to be signed' }).click()
  const sending = page.getByRole('dialog', { name: 'Send for Signature' })
  await sending.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('button', { name: 'Send anyway' }).click()
  await sending.waitFor({ state: 'detached' })
  await page.getByText('Out to be signed').waitFor()

  for (const signer of [ann.email, email]) {
    const link = new URL(await linkMailedTo(signer, /\/sign\//))
    const { page: paper } = await arrive('Signer', link.pathname)
    await paper.locator('canvas[data-drawn]').first().waitFor()
    await paper.getByRole('button', { name: 'I have read it' }).click()
    await paper.getByRole('tab', { name: 'Type' }).click()
    await paper.getByRole('button', { name: 'Use this signature' }).click()
    await paper.getByText('I agree to read and sign').click()
    await paper.getByRole('button', { name: 'Continue', exact: true }).click()
    await paper.getByRole('button', { name: 'Sign now' }).click()
    await paper.getByText(/once everyone has signed|Everyone has signed/).waitFor()
  }
  await page.getByRole('tab', { name: 'Overview' }).click()
  await page.getByText('Active', { exact: true }).waitFor()
  const { data: parties } = await db.from('pactora_parties').select('signing_status')
  expect(parties?.map(({ signing_status }) => signing_status)).toEqual(['signed', 'signed'])
})
