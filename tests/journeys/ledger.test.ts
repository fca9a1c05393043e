import { expect, it } from 'vitest'
import { accountTemplates } from '../../src/lib/ledger/accountTemplates.ts'
import { clientOf, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

/** A finance company with a starter chart, open in the suite's page. */
async function openBooks(traveller: Traveller) {
  const db = await clientOf(traveller)
  const workspace = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id
  await expect.poll(workspace).toBeTruthy()
  const workspace_id = (await workspace())!
  const company = await db
    .from('ledgra_companies')
    .insert({ workspace_id, name: 'Harbor & Pine' })
    .select()
    .single()
  const company_id = company.data!.id
  const chart = accountTemplates[0]!.accounts.map(({ code, name, account_type, sub_type }) => ({
    company_id,
    code,
    name,
    account_type,
    sub_type,
  }))
  expect((await db.from('ledgra_accounts').insert(chart)).error).toBeNull()
  await traveller.page.addInitScript((id) => {
    let settings = {}
    Object.defineProperty(window, '__SHAREWICK__', {
      get: () => settings,
      set: (served) => {
        settings = { ...served, target: 'orvane' }
      },
    })
    localStorage.setItem('orvane-current-workspace-id', id)
  }, workspace_id)
  await traveller.page.goto(`${url}/fiscora/journal-entries`)
  return { db, company_id }
}

it('posts an entry from the keyboard, takes it back once, and asks before a closed period', async () => {
  const ann = await signUp('Ann Ledger')
  const { db, company_id } = await openBooks(ann)
  const { page } = ann
  const { keyboard } = page
  await page.getByText('No journal entries yet').waitFor()
  await keyboard.press('n')
  await page.getByLabel('Description').and(page.locator(':focus')).waitFor()
  await keyboard.type('Owner pays in')
  for (let field = 0; field < 3; field += 1) await keyboard.press('Tab')
  await keyboard.type('1010')
  await page.getByRole('option', { name: /Business Checking/ }).waitFor()
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await keyboard.type('2500.50')
  await keyboard.press('Tab')
  await keyboard.press('Tab')
  await page.getByText('Balanced').waitFor()

  // What was typed isn't lost on the way out.
  await page.getByRole('button', { name: 'Back to the entries' }).click()
  await page.getByRole('button', { name: 'Keep editing' }).click()
  await page.getByLabel('Account of line 2').fill('owner')
  await page.getByRole('option', { name: /Owner's Equity/ }).waitFor()
  await keyboard.press('Tab')
  await keyboard.press('Control+Enter')
  await page.getByRole('row', { name: /JE-1001.*\$2,500\.50/ }).click()

  await page.getByRole('button', { name: 'Reverse' }).click()
  await page.getByRole('dialog').last().getByRole('button', { name: 'Reverse' }).click()
  await page.getByText('JE-1001 reversed by JE-1002').waitFor()
  await expect.poll(() => page.getByRole('button', { name: 'Reverse' }).count()).toBe(0)
  const { data } = await db.rpc('ledgra_sums', { p_company_id: company_id })
  for (const { debit, credit } of data as { debit: number; credit: number }[]) {
    expect(debit).toBe(credit)
  }

  const today = new Date().toISOString().slice(0, 10)
  await db.from('ledgra_period_locks').insert({ company_id, lock_through_date: today })
  const { data: accounts } = await db.from('ledgra_accounts').select('id').limit(2)
  const lines = [
    { account_id: accounts![0]!.id, debit: 5 },
    { account_id: accounts![1]!.id, credit: 5 },
  ]
  const draft = await db.rpc('ledgra_post_entry', {
    p_company_id: company_id,
    p_entry: { date: today, description: 'Late' },
    p_lines: lines,
    p_post: false,
  })
  await page.goto(`${url}/fiscora/journal-entries/${draft.data![0]!.id}`)
  await page.getByText(/The books are closed through/).waitFor()
  await page.getByRole('button', { name: 'Post', exact: true }).click()
  await page.getByRole('button', { name: 'Post anyway' }).click()
  await page.getByRole('row', { name: /JE-1003.*Late/ }).waitFor()
})
