import { expect, it } from 'vitest'
import { bringTogether, openAs, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser()

const card = ({ page }: Pick<Traveller, 'page'>, title: string) =>
  page.getByRole('region', { name: 'Pipeline' }).getByText(title, { exact: true })

async function addDeal({ page }: Pick<Traveller, 'page'>, title: string, value: string) {
  await page.keyboard.press('n')
  const dialog = page.getByRole('dialog', { name: 'New deal' })
  await dialog.getByLabel('Title').fill(title)
  await dialog.getByRole('textbox', { name: 'Value' }).fill(value)
  await dialog.getByLabel('Company').fill('Hill & Co')
  await dialog.getByRole('button', { name: 'Add deal' }).click()
  await dialog.waitFor({ state: 'detached' })
}

it('goes on selling without a connection, and asks about one conflict afterwards', async () => {
  const [ann, ben] = [await signUp('Ann Seller'), await signUp('Ben Seller')]
  const { workspace_id, db } = await bringTogether(ann, ben)
  await db.from('dealwright_webhooks').insert({
    workspace_id,
    name: 'Books',
    url: 'https://books.example.com/deals',
    events: ['deal.won'],
  })
  const open = async (traveller: Traveller) => {
    await openAs(traveller, 'orvane')
    await traveller.page.goto(`${url}/dealwright/pipeline`)
  }
  for (const traveller of [ann, ben]) {
    await traveller.page.evaluate(
      (id) => localStorage.setItem('orvane-current-workspace-id', id),
      workspace_id,
    )
    await open(traveller)
    await traveller.page.getByText('No deals yet').waitFor()
  }

  await addDeal(ann, 'Roof', '1,500')
  await card(ben, 'Roof').click()
  const titleOf = ({ page }: Pick<Traveller, 'page'>) =>
    page.getByRole('textbox', { name: 'Title', exact: true })

  const context = ann.page.context()
  await context.setOffline(true)
  await titleOf(ann).fill('Roof north')
  await titleOf(ann).press('Tab')
  await addDeal(ann, 'Barn', '700')
  await ann.page.getByRole('button', { name: 'Move to Won' }).click()
  await ann.page.getByRole('button', { name: 'Mark as won' }).click()
  await ann.page.getByRole('button', { name: /^Local, \d waiting/ }).waitFor()

  await titleOf(ben).fill('Roof south')
  await titleOf(ben).press('Tab')
  const stored = async () =>
    (
      await db
        .from('dealwright_deals')
        .select('title, value, outcome, probability')
        .order('created_at')
    ).data
  const roof = { value: 1500, outcome: 'open', probability: 50 }
  await expect.poll(stored).toEqual([{ ...roof, title: 'Roof south' }])

  // The window is closed before the connection is back.
  await ann.page.close()
  await context.setOffline(false)
  const next = { ...ann, page: await context.newPage() }
  await open(next)
  await next.page.getByText('Theirs: “Roof south”').waitFor()
  // It opened by itself, and answers no key of somebody who writes.
  await next.page.keyboard.press('Space')
  await next.page.getByRole('button', { name: 'Keep mine' }).click()
  await expect.poll(stored).toEqual([
    { ...roof, title: 'Roof north' },
    { title: 'Barn', value: 700, outcome: 'won', probability: 100 },
  ])
  await card(ben, 'Roof north').waitFor()
  const told = await db.from('webhook_deliveries').select('event').eq('app', 'dealwright')
  expect(told.data).toEqual([{ event: 'deal.won' }])

  // Whoever is removed sees no customer any more, and keeps none on the device.
  const copies = () =>
    ben.page.evaluate(async (id) => {
      const request = indexedDB.open('kept-lists')
      await new Promise((done) => {
        request.onsuccess = done
      })
      const parts = request.result.transaction('parts').objectStore('parts').getAllKeys()
      await new Promise((done) => {
        parts.onsuccess = done
      })
      request.result.close()
      return parts.result.filter((key) => String(key).includes(id)).length
    }, workspace_id)
  await expect.poll(copies).toBeGreaterThan(0)
  const members = db.from('workspace_members').delete().eq('workspace_id', workspace_id)
  const removed = await members.eq('role', 'editor').select('user_id')
  expect(removed.data).toHaveLength(1)
  await card(ben, 'Roof north').waitFor({ state: 'detached' })
  await expect.poll(copies).toBe(0)
})

it('has a proposal accepted by link, and shows samples without an account', async () => {
  const ann = await signUp('Ann Proposer')
  await openAs(ann, 'orvane')
  await ann.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await ann.page.goto(`${url}/dealwright/pipeline`)
  await ann.page.getByText('No deals yet').waitFor()
  await addDeal(ann, 'Bridge', '4321')
  await ann.page.getByRole('button', { name: 'Share Deal' }).click()
  const dialog = ann.page.getByRole('dialog', { name: 'Send a proposal by link' })
  await dialog.getByRole('checkbox', { name: 'Show the value' }).click()
  await dialog.getByRole('button', { name: 'Create and copy link' }).click()
  await dialog.getByRole('button', { name: 'Copy link' }).click()
  // Already said when it was made, and maybe still there.
  await ann.page.getByText('Link copied').first().waitFor()
  const link = await ann.page.evaluate(() => navigator.clipboard.readText())

  const zoe = await arrive('Zoe', new URL(link).pathname)
  await zoe.page.getByRole('heading', { name: 'Bridge — Proposal' }).waitFor()
  expect(await zoe.page.content()).not.toContain('4,321')
  await zoe.page.getByLabel('Your name').fill('Zoe')
  await zoe.page.getByRole('button', { name: 'Accept' }).click()
  await zoe.page.getByText('Accepted by Zoe').waitFor()
  await ann.page.keyboard.press('Escape')
  await ann.page.getByRole('tab', { name: 'History' }).click()
  await ann.page.getByText('Proposal accepted').waitFor()

  const guest = await arrive('Guest', '/')
  await openAs(guest, 'orvane')
  await guest.page.goto(`${url}/dealwright/pipeline`)
  await guest.page.getByText('Try anything: nothing is kept.').waitFor()
  await card(guest, 'Warehouse refit').waitFor()
})

it('edits contacts in their table, which comes back as it was left', async () => {
  const { page } = await arrive('Guest', '/')
  await openAs({ page }, 'orvane')
  await page.goto(`${url}/dealwright/contacts?view=table`)
  await page.getByRole('button', { name: 'Edit', exact: true }).click()
  const company = page.getByRole('textbox', { name: /^Company of/ }).first()
  await company.fill('山田 商事')
  await company.press('Tab')
  expect(await company.inputValue()).toBe('山田 商事')
  await page.getByRole('button', { name: 'Done', exact: true }).click()
  await page.getByRole('gridcell', { name: '山田 商事' }).waitFor()
  await page.getByRole('columnheader', { name: 'Value' }).getByRole('button').click()
  await page.getByRole('button', { name: 'Columns' }).click()
  await page.getByRole('menuitemcheckbox', { name: 'Email' }).click()
  const deals = page.getByRole('columnheader', { name: 'Deals' })
  await deals.getByRole('button').press('Control+ArrowLeft')
  await deals.getByRole('button').press('Shift+ArrowRight')
  const look = async () => ({
    heads: await page.getByRole('columnheader').allInnerTexts(),
    width: (await deals.boundingBox())?.width,
  })
  const left = await look()
  expect(left.heads.indexOf('DEALS')).toBeLessThan(left.heads.indexOf('PHONE'))
  await page.reload()
  await page.getByRole('columnheader', { name: 'Value' }).waitFor()
  await expect.poll(look).toEqual(left)
  expect(await page.getByRole('columnheader', { name: 'Email' }).count()).toBe(0)
  const value = page.getByRole('columnheader', { name: 'Value' })
  expect(await value.getAttribute('aria-sort')).toBe('descending')
})
