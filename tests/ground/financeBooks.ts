import { expect } from 'vitest'
import { accountTemplates } from '../../src/lib/ledger/accountTemplates.ts'
import { clientOf, type Traveller } from './journey.ts'

/** A finance company with a starter chart, open in the suite's page. */
export async function openBooks(
  traveller: Traveller,
  address: string,
  site?: { url: string; anonKey: string },
) {
  const db = await clientOf(traveller, site)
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
  await traveller.page.goto(address)
  return { db, company_id }
}
