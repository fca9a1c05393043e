/** What follows from settings by itself, and who reads them. */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import type { Json } from '#lib/database.generated.ts'
import { defaultNotificationSettings } from '#lib/ledger/notifications.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { planCompany } from '../setup/planCompany.ts'
import { defaultAnswers } from '../setup/preset.ts'

let backend: TestBackend
let owner: TestUser
let bookkeeper: TestUser
let company_id: string
const log = vi.fn()

beforeAll(async () => {
  backend = await openTestBackend()
  backend.context.log = log
  owner = await backend.user('owner')
  bookkeeper = await backend.user('bookkeeper')
  const workspace_id = await backend.workspace(owner, [[bookkeeper, 'editor']])
  const plan = planCompany({
    name: 'Northwind',
    legal_name: '',
    industry: '',
    tax_id: '',
    base_currency: 'USD',
    fiscal_year_start: 1,
    country: 'US',
    invoiceTemplate: 'modern',
    coaTemplateKey: 'general',
    answers: defaultAnswers,
  })
  const { data, error } = await owner.client.rpc('ledgra_set_up_company', {
    p_company: { workspace_id, ...plan.company } as unknown as Json,
    p_accounts: plan.accounts as unknown as Json,
  })
  expect(error).toBeNull()
  company_id = data!.id
})
afterAll(() => backend.close())

const saveSettings = async (p_patch: object) => {
  const saved = await owner.client.rpc('ledgra_merge_settings', {
    p_company_id: company_id,
    p_patch: p_patch as Json,
  })
  expect(saved.error).toBeNull()
}

async function post(who: TestUser, debit: string, credit: string, amount: number) {
  const { data } = await owner.client
    .from('ledgra_accounts')
    .select('id, code')
    .match({ company_id })
  const account = (code: string) => data!.find((each) => each.code === code)!.id
  const { error } = await who.client.rpc('ledgra_post_entry', {
    p_company_id: company_id,
    p_entry: { date: '2026-03-15', description: 'Test' },
    p_lines: [
      { account_id: account(debit), debit: amount },
      { account_id: account(credit), credit: amount },
    ],
  })
  return error?.message
}

it('leaves large entries to those who may approve them, and opening balances as they are', async () => {
  await saveSettings({
    accounting_policy: { approval_enabled: true, approval_required_over: 1000 },
  })
  expect(await post(bookkeeper, '1010', '3000', 1000)).toBeUndefined()
  expect(await post(bookkeeper, '1010', '3000', 1000.01)).toMatch(/Entries over 1,000.00/)
  expect(await post(owner, '1010', '3800', 5000)).toBeUndefined()
  await saveSettings({ accounting_policy: { opening_balances_locked: true } })
  expect(await post(owner, '1010', '3800', 5)).toMatch(/opening balances are locked/)
  expect(await post(bookkeeper, '1010', '3000', 5000)).toBeUndefined()
})

it('shows what guards the books to admins alone, and its secrets to nobody', async () => {
  const save = ({ client }: TestUser, p_secrets: Json) =>
    client.rpc('ledgra_save_admin_settings', {
      p_company_id: company_id,
      p_key: 'notifications',
      p_value: { channels: {} },
      p_secrets,
    })
  expect((await save(bookkeeper, {})).error?.code).toBe('42501')
  expect((await save(owner, { slack: 'https://hooks.example.com/a', teams: 'x' })).error).toBeNull()
  // What isn't named stays.
  expect((await save(owner, { teams: null })).error).toBeNull()
  const stored = await backend.service.from('ledgra_admin_settings').select('secrets').single()
  expect(stored.data?.secrets).toEqual({ slack: 'https://hooks.example.com/a' })

  const read = ({ client }: TestUser, columns: 'value' | 'secrets') =>
    client.from('ledgra_admin_settings').select(columns)
  expect((await read(owner, 'value')).data).toHaveLength(1)
  expect((await read(bookkeeper, 'value')).data).toEqual([])
  expect((await read(owner, 'secrets')).error?.code).toBe('42501')
})

it('tells webhooks, people and rules when the books are closed', async () => {
  const hook = { company_id, name: 'Till', url: 'https://example.com/x', secret: 's'.repeat(20) }
  const other = { ...hook, name: 'Other', events: ['invoice.paid'] }
  const added = await owner.client
    .from('ledgra_webhooks')
    .insert([{ ...hook, events: ['period.closing'] }, other])
    .select('id')
  expect(added.error).toBeNull()
  expect((await owner.client.from('ledgra_webhooks').select('secret')).error?.code).toBe('42501')
  expect((await bookkeeper.client.from('ledgra_webhooks').select('id')).data).toEqual([])
  const empty = { ...hook, url: '', is_active: false, events: [] }
  expect((await owner.client.from('ledgra_webhooks').insert(empty)).error).toBeNull()
  expect(
    (await owner.client.from('ledgra_webhooks').insert({ ...empty, is_active: true })).error?.code,
  ).toBe('23514')

  const settings = defaultNotificationSettings()
  settings.channels.email = { enabled: true, target: 'books@example.com' }
  settings.events['period.closing'] = { email: true }
  await owner.client.rpc('ledgra_save_admin_settings', {
    p_company_id: company_id,
    p_key: 'notifications',
    p_value: settings as unknown as Json,
  })
  const rule = { id: 'a', enabled: true, event: 'period.closing' }
  await saveSettings({
    automation: {
      rules: [
        { ...rule, email: 'partner@example.com' },
        { ...rule, enabled: false, email: 'nobody@example.com' },
      ],
    },
  })
  const lock = { company_id, lock_through_date: '2026-01-31' }
  expect((await owner.client.from('ledgra_period_locks').insert(lock)).error).toBeNull()
  const sent = await owner.client.rpc('ledgra_webhook_log', { p_company_id: company_id })
  expect(sent.data).toMatchObject([{ webhook: 'Till', event: 'period.closing' }])

  for (let round = 0; round < 2; round += 1) await backend.service.functions.invoke('run-due-work')
  const mails = log.mock.calls.map(([line]) => String(line)).filter((line) => /^Mail to/.test(line))
  expect(mails.filter((line) => line.includes('Northwind')).sort()).toEqual([
    'Mail to books@example.com: Northwind: Period closed',
    'Mail to partner@example.com: Northwind: Period closed',
  ])
})
