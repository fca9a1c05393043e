import { expect, it } from 'vitest'
import { openBooks } from '../ground/financeBooks.ts'
import { clientOf, linkMailedTo, openAs, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp, openSample } = openBrowser()

it('invites someone who may look and not touch', async () => {
  const owner = await signUp('Olga Owner')
  await openSample(owner, 'Northgate Robotics')
  const address = `vic-${Date.now()}@example.com`
  await owner.page.goto(`${url}/sharewick#view=settings/people`)
  const form = owner.page.getByRole('form', { name: 'Invite someone' })
  await form.getByLabel('Invite by e-mail').fill(address)
  await form.getByRole('combobox').click()
  await owner.page.getByRole('option', { name: /Auditor/ }).click()
  await form.getByRole('button').click()

  const link = new URL(await linkMailedTo(address))
  const newcomer = await arrive('Vic Viewer', link.pathname + link.search)
  await newcomer.page.getByRole('heading', { name: /^Olga Owner invited you to / }).waitFor()
  expect(await newcomer.page.getByLabel('E-mail').inputValue()).toBe(address)
  const guest = await signUp('Vic Viewer', link.pathname + link.search, address)
  await guest.page.getByRole('heading', { name: 'Cap table' }).waitFor()
  await guest.page.goto(`${url}/sharewick#view=stakeholders`)
  await guest.page.getByText('Borealis Growth Partners').waitFor()
  expect(await guest.page.getByRole('button', { name: 'Add stakeholder' }).count()).toBe(0)

  // Whatever the page offers, the database decides.
  const client = await clientOf(guest)
  const { data: holders } = await client
    .from('sharewick_shareholders')
    .select('id, company_id')
    .limit(1)
  const [holder] = holders ?? []
  const changed = await client
    .from('sharewick_shareholders')
    .update({ shares: 1 })
    .eq('id', holder!.id)
    .select()
  expect(changed.data).toEqual([])
  const added = await client
    .from('sharewick_shareholders')
    .insert({ company_id: holder!.company_id, name: 'Vic' })
  expect(added.error?.code).toBe('42501')

  // Someone with an account and a workspace of their own lands in the company, too.
  const partner = await signUp('Pia Partner')
  await partner.page.getByText('What brings you here?').waitFor()
  await form.getByLabel('Invite by e-mail').fill(partner.email)
  await form.getByRole('button', { name: 'Invite', exact: true }).click()
  const { pathname, search } = new URL(await linkMailedTo(partner.email, /invit|join/))
  await partner.page.goto(url + pathname + search)
  await partner.page.getByRole('heading', { name: 'Cap table' }).waitFor()

  const again = await signUp('Eve Else', link.pathname + link.search)
  await again.page.getByText('This invitation was sent to another e-mail address.').waitFor()
  const stranger = await clientOf(again)
  expect((await stranger.from('sharewick_shareholders').select()).data).toEqual([])
})

it('invites a bookkeeper into the books, who finds nothing else', async () => {
  const owner = await signUp('Bea Books')
  await openBooks(owner, `${url}/fiscora/settings/users-security`)
  const address = `kim-${Date.now()}@example.com`
  const form = owner.page.getByRole('form', { name: 'Invite someone' })
  await form.getByLabel('Invite by e-mail').fill(address)
  await form.getByRole('combobox').click()
  await owner.page.getByRole('option', { name: 'Bookkeeper' }).click()
  await form.getByRole('button', { name: 'Invite', exact: true }).click()

  const link = new URL(await linkMailedTo(address))
  const kim = await signUp('Kim Keeper', link.pathname + link.search, address)
  await expect.poll(() => kim.page.url()).not.toContain('invitation')
  await openAs(kim, 'orvane')
  await kim.page.goto(`${url}/fiscora/invoices`)
  await kim.page.getByText('Harbor & Pine').first().waitFor()
  await kim.page.getByRole('button', { name: 'New invoice' }).first().click()
  await kim.page.getByRole('heading', { name: 'New invoice' }).waitFor()
  const client = await clientOf(kim)
  expect((await client.from('sharewick_companies').select()).data).toEqual([])
  await owner.page.reload()
  await owner.page.getByLabel('Role of Kim Keeper').waitFor()
})
