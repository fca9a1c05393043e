import { readFile } from 'node:fs/promises'
import { createClient } from '@supabase/supabase-js'
import { expect, inject, it } from 'vitest'
import type { Database } from '../../src/lib/database.generated.ts'
import { openBrowser, password } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** The same person without a page: what they may do must not depend on what it shows. */
async function behindThePage({ email }: { email: string }) {
  const client = createClient<Database>(url, inject('site').anonKey, {
    auth: { persistSession: false },
  })
  const { data, error } = await client.auth.signInWithPassword({ email, password })
  if (error) throw error
  return { client, id: data.user.id }
}

it('shows who owns a company, issued, diluted and with its SAFEs, and guards its share classes', async () => {
  const { page } = await signUp('Cap Reader')
  await page.getByRole('button', { name: 'Just exploring' }).click()
  await page.getByRole('listitem').filter({ hasText: 'pre-seed' }).getByText('Open').click()

  // 8,125,000 shares and a pool of 1,000,000. Of the whole, Nora's 4,200,000 are 46.03 %.
  const chart = page.getByRole('figure', { name: 'fully diluted' })
  const nora = chart.getByRole('button', { name: 'Nora Lindqvist' })
  await chart.getByText('9,125,000').waitFor()
  await expect.poll(() => nora.textContent()).toContain('46.03%')

  // Three SAFEs take 1,100,000 / 9,000,000 of what stands after them; two have no cap.
  await page.getByRole('radio', { name: 'With SAFEs' }).click()
  await chart.getByText('10,395,568').waitFor()
  await expect.poll(() => nora.textContent()).toContain('40.40%')
  await page.getByText(/Not counted: .*Rafael Monteiro da Silva/).waitFor()

  await nora.click()
  const sheet = page.getByRole('dialog', { name: 'Nora Lindqvist' })
  await expect.poll(() => sheet.textContent()).toMatch(/Common.*4,200,000.*Total.*4,200,000/)
  await page.keyboard.press('Escape')

  await page
    .getByRole('button', { name: /^Issuance/ })
    .first()
    .click()
  await page.getByRole('dialog', { name: /^Issuance of/ }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('grid', { name: 'Rounds' }).getByRole('row').nth(1).click()
  await page.getByRole('dialog', { name: /^Terms of/ }).waitFor()
  await page.keyboard.press('Escape')

  await page.getByRole('tab', { name: 'Holders' }).click()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export CSV' }).click()
  const lines = (await readFile(await (await download).path(), 'utf8')).split('\n')
  expect(lines[1]).toBe('Founders,Nora Lindqvist,4200000,40.4018,51.6923,51.6923,4200000,0,0')
  expect(lines.at(-1)).toBe('Total,,10395568,100.0000,100.0000,100.0000,8125000,195000,1270568')

  await page.getByRole('tab', { name: 'Share classes' }).click()
  const classes = page.getByRole('grid', { name: 'Share classes' })
  await classes.getByText('Common').first().click()
  await page.getByRole('textbox', { name: 'Authorized shares' }).click()
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.type('5000')
  await page.getByRole('button', { name: 'Save terms' }).click()
  await page.getByText('8,125,000 shares are issued already.').waitFor()
  await page.getByRole('button', { name: 'Cancel' }).click()

  const askToDelete = async (name: string) => {
    await classes.getByText(name).first().click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Delete class' }).click()
  }
  await askToDelete('Common')
  const question = page.getByRole('alertdialog')
  await question.getByText('Cannot delete "Common"').waitFor()
  expect(await question.getByRole('button', { name: 'Delete class' }).isDisabled()).toBe(true)
  await page.keyboard.press('Escape')

  await page.getByRole('button', { name: 'Add share class' }).click()
  await page.getByLabel('Name').fill('Series Seed')
  await page.getByRole('dialog').getByRole('button', { name: 'Add share class' }).click()
  await askToDelete('Series Seed')
  await question.getByText('Delete share class "Series Seed"?').waitFor()
  await question.getByRole('button', { name: 'Delete class' }).click()
  await classes.getByText('Series Seed').waitFor({ state: 'detached' })

  // A round that was entered as closed issued nothing: it says so, and can go again.
  await page.goto(`${url}/sharewick#view=rounds`)
  await page.getByRole('button', { name: 'Plan a round' }).click()
  const terms = page.getByRole('dialog', { name: 'Plan a round' })
  await terms.getByLabel('Name').fill('Friends round')
  await terms.getByRole('combobox', { name: 'Status' }).click()
  await page.getByRole('option', { name: 'Closed' }).click()
  await terms.getByText('It issues no shares').waitFor()
  await terms.getByRole('button', { name: 'Add round' }).click()
  const friends = page.getByRole('grid').getByText('Friends round')
  await friends.click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Delete round' }).click()
  await question.getByRole('button', { name: 'Delete' }).click()
  await friends.waitFor({ state: 'detached' })
})

it('closes a round with two SAFEs, sells shares, undoes the sale and exports the ledger', async () => {
  const ann = await signUp('Ann Founder', '/sharewick')
  const { page } = ann
  await page.getByText('What brings you here?').waitFor()
  const vic = await signUp('Vic Viewer', '/sharewick')
  const { client: db } = await behindThePage(ann)
  const viewer = await behindThePage(vic)
  const stranger = await behindThePage(await signUp('Sam Stranger'))

  const workspace = (await db.from('workspaces').select('id').single()).data!.id
  const invited = await db.rpc('invite_to_workspace', {
    p_workspace_id: workspace,
    p_email: vic.email,
    p_role: 'viewer',
  })
  const { token } = invited.data as { token: string }
  await viewer.client.rpc('accept_workspace_invitation', { p_token: token })
  const company = await db
    .from('sharewick_companies')
    .insert({ workspace_id: workspace, name: 'Halden Robotics' })
    .select()
    .single()
  const own = { company_id: company.data!.id }
  const common = await db
    .from('sharewick_share_classes')
    .insert({ ...own, name: 'Common', authorized_shares: 10_000_000 })
    .select()
    .single()
  const maya = await db
    .from('sharewick_shareholders')
    .insert({
      ...own,
      name: 'Maya Chen',
      type: 'founder',
      shares: 5_000_000,
      share_class_id: common.data!.id,
    })
    .select()
    .single()
  const terms = { valuation_cap: 10_000_000, cap_type: 'post_money' }
  await db.from('sharewick_safes').insert([
    { ...own, ...terms, investor_name: 'Harbor Ventures', investment_amount: 1_000_000 },
    { ...own, ...terms, investor_name: 'Lena Ortiz', investment_amount: 500_000 },
  ])
  const open = async (place: string) => {
    await page.goto(`${url}/sharewick#view=${place}`)
    await page.reload()
  }
  const holdings = async () => {
    const { data } = await db.from('sharewick_shareholders').select('name, shares').order('name')
    return Object.fromEntries(data!.map(({ name, shares }) => [name, shares]))
  }
  /** Neither someone who may only look nor someone from elsewhere can make this change. */
  const refuses = async (change: object) => {
    const before = await holdings()
    for (const { client } of [viewer, stranger]) {
      const { error } = await client.functions.invoke('sharewick-change-cap-table', {
        body: { companyId: own.company_id, change },
      })
      expect(error?.context.status).toBe(403)
    }
    expect(await holdings()).toEqual(before)
  }

  await open('stakeholders')
  for (const { client } of [viewer, stranger]) {
    const { error } = await client.from('sharewick_shareholders').insert({ ...own, name: 'Me' })
    expect(error?.code).toBe('42501')
  }
  await page.getByRole('button', { name: 'Add stakeholder' }).first().click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Name').click()
  await page.getByPlaceholder('Search or type a new name…').fill('Tom Weber')
  await page.keyboard.press('Enter')
  await dialog.getByRole('tab', { name: 'What they hold' }).click()
  await dialog.getByLabel('Share class').click()
  await page.getByRole('option', { name: 'Common' }).click()
  await dialog.getByLabel('Shares', { exact: true }).fill('3500000')
  await dialog.getByRole('button', { name: 'Add stakeholder' }).click()
  await expect.poll(holdings).toEqual({ 'Maya Chen': 5_000_000, 'Tom Weber': 3_500_000 })

  await open('rounds')
  await page.getByRole('button', { name: 'Plan a round' }).first().click()
  await dialog.getByLabel('Name').fill('Series A')
  await dialog.getByLabel('Status').click()
  await page.getByRole('option', { name: 'Open' }).click()
  await dialog.getByLabel('Amount raised').fill('5000000')
  await dialog.getByLabel('Pre-money valuation', { exact: true }).fill('20000000')
  await dialog.getByLabel('Lead investor', { exact: true }).fill('Northwind Capital')
  await dialog.getByRole('button', { name: 'Add round' }).click()
  await page.getByText('2 SAFEs and notes convert when it closes.').waitFor()

  // The SAFEs take 10 % and 5 % of what stands before the new money: 8,500,000 / 0.85 shares. Each
  // is worth 20,000,000 / 10,000,000, so the new money buys 2,500,000.
  await page.getByRole('button', { name: 'Close Series A' }).click()
  await expect.poll(() => dialog.getByLabel('New shares').inputValue()).toBe('2,500,000')
  await dialog.getByRole('button', { name: 'Close round' }).click()
  // The company has 10,000,000 authorized shares, of which 8,500,000 are issued.
  await page.getByRole('button', { name: 'Issue anyway' }).click()
  await page.getByText('4,000,000 shares issued, 2 SAFEs converted').waitFor()
  const afterRound = {
    'Harbor Ventures': 1_000_000,
    'Lena Ortiz': 500_000,
    'Maya Chen': 5_000_000,
    'Northwind Capital': 2_500_000,
    'Tom Weber': 3_500_000,
  }
  expect(await holdings()).toEqual(afterRound)

  await open('history/ledger')
  const sale = { type: 'transfer', mode: 'repurchase', sellerId: maya.data!.id, shares: 1 }
  await refuses({ ...sale, pricePerShare: 0 })
  await page.getByRole('button', { name: 'Record a transfer' }).first().click()
  await dialog.getByLabel('Seller').click()
  await page.getByRole('option', { name: 'Maya Chen' }).click()
  await dialog.getByLabel('Buyer').click()
  await page.getByRole('option', { name: 'Tom Weber' }).click()
  await dialog.getByLabel('Shares', { exact: true }).fill('250000')
  await dialog.getByLabel('Price per share').fill('1.5')
  await dialog.getByText('Total $375,000.00').waitFor()
  await dialog.getByRole('button', { name: 'Transfer shares' }).click()
  await page.getByText('Transferred 250,000 shares').waitFor()
  expect(await holdings()).toMatchObject({ 'Maya Chen': 4_750_000, 'Tom Weber': 3_750_000 })

  const transfers = db
    .from('sharewick_transactions')
    .select('id')
    .eq('transaction_type', 'transfer')
  await refuses({ type: 'reversal', transactionId: (await transfers.single()).data!.id })
  await page.getByText('Maya Chen → Tom Weber').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Undo this transaction' }).click()
  await dialog.getByRole('button', { name: 'Undo' }).click()
  await page.getByText('Took back 250,000 shares').waitFor()
  expect(await holdings()).toEqual(afterRound)

  await page
    .getByRole('row')
    .filter({ hasText: /reversal/i })
    .first()
    .waitFor()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Export' }).click()
  const file = await readFile(await (await download).path(), 'utf8')
  const [, undone, sold, ...round] = file.split('\n').map((line) => line.slice(11))
  const words = 'Secondary transfer: Maya Chen → Tom Weber'
  expect(undone).toBe(`reversal,,250000,1.5000,375000.00,Reversal: ${words}`)
  expect(sold).toBe(`transfer,,250000,1.5000,375000.00,${words}`)
  expect(round.sort()).toEqual([
    'conversion,Harbor Ventures,1000000,1.0000,1000000.00,Series A: SAFE converted',
    'conversion,Lena Ortiz,500000,1.0000,500000.00,Series A: SAFE converted',
    'issuance,Northwind Capital,2500000,2.0000,5000000.00,Series A: new shares',
  ])

  // The page offers the viewer nothing that would be refused.
  await vic.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace,
  )
  for (const [place, command] of [
    ['stakeholders', 'Add stakeholder'],
    ['rounds', 'Plan a round'],
    ['history/ledger', 'Record a transfer'],
  ] as const) {
    await vic.page.goto(`${url}/sharewick#view=${place}`)
    await vic.page.reload()
    await vic.page.getByRole('row').nth(1).waitFor()
    const offered = vic.page.getByRole('button', { name: command, disabled: false })
    expect(await offered.count()).toBe(0)
  }
})
