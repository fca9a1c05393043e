import { afterAll, beforeAll, expect, it } from 'vitest'
import { tellAudited } from '#lib/ledger/auditText.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let workspaceId: string
let companyId: string
const people: Record<'owner' | 'editor' | 'clerk' | 'viewer' | 'employee' | 'stranger', TestUser> =
  {} as never

const rights = async ({ client }: TestUser) => {
  const asked = { p_company_id: companyId }
  const role = (await client.rpc('ledgra_user_role', asked)).data
  const list = (await client.rpc('ledgra_my_capabilities', asked)).data ?? []
  return { role, may: (capability: string) => (list as string[]).includes(capability) }
}

beforeAll(async () => {
  backend = await openTestBackend()
  // Tables as later migrations make them.
  await backend.context.engine.asOwner((db) =>
    db.exec(`
      create table public.test_bills (id uuid primary key default gen_random_uuid(),
        company_id uuid not null references public.ledgra_companies (id) on delete cascade, name text);
      create table public.test_bill_lines (id uuid primary key default gen_random_uuid(),
        bill_id uuid not null references public.test_bills (id) on delete cascade, amount numeric);
      select app.protect_finance('public.test_bills', 'purchases.view', 'purchases.edit');
      select app.protect_finance_lines(
        'public.test_bill_lines', 'bill_id', 'public.test_bills', 'purchases.view', 'purchases.edit');
      select app.audit_finance('public.test_bills', 'bill');
    `),
  )
  for (const name of ['owner', 'editor', 'clerk', 'viewer', 'employee', 'stranger'] as const) {
    people[name] = await backend.user(name)
  }
  const { owner, editor, clerk, viewer, employee, stranger } = people
  workspaceId = await backend.workspace(owner, [
    [editor, 'editor'],
    [clerk, 'viewer'],
    [viewer, 'viewer'],
    [employee, 'editor'],
  ])
  await backend.workspace(stranger)
  const equityId = await backend.company(owner, workspaceId)
  await owner.client.rpc('sharewick_merge_settings', {
    p_company_id: equityId,
    p_patch: { access: { people: [{ email: employee.email, role: 'employee' }] } },
  })
  const { data } = await owner.client
    .from('ledgra_companies')
    .insert({ name: 'Northwind', workspace_id: workspaceId })
    .select()
    .single()
  companyId = data!.id
})
afterAll(() => backend.close())

it('gives everyone the role of their place in the workspace, and nobody else any', async () => {
  const found = []
  for (const name of ['owner', 'editor', 'viewer', 'employee', 'stranger'] as const) {
    const { role, may } = await rights(people[name])
    const { data } = await people[name].client.from('ledgra_companies').select('id')
    found.push([name, role, data?.length, may('sales.edit'), may('payroll.view'), may('admin')])
  }
  expect(found).toEqual([
    ['owner', 'ledgra_admin', 1, true, true, true],
    ['editor', 'ledgra_bookkeeper', 1, true, false, false],
    ['viewer', 'ledgra_viewer', 1, false, false, false],
    ['employee', null, 0, false, false, false],
    ['stranger', null, 0, false, false, false],
  ])
})

it('lets admins alone hand out roles, of which an own one opens what it names', async () => {
  const { owner, editor, clerk } = people
  const grab = await editor.client
    .from('ledgra_members')
    .insert({ company_id: companyId, email: editor.email, role: 'ledgra_admin' })
  expect(grab.error?.code).toBe('42501')

  const role = await owner.client
    .from('ledgra_roles')
    .insert({
      company_id: companyId,
      name: 'Payables',
      permissions: { purchases: ['view', 'edit'], payroll: ['view'] },
    })
    .select()
    .single()
  const member = await owner.client
    .from('ledgra_members')
    .insert({ company_id: companyId, email: clerk.email, role_id: role.data!.id })
  expect(member.error).toBeNull()
  const { role: nearest, may } = await rights(clerk)
  expect(nearest).toBe('ledgra_bookkeeper')
  expect(['purchases.edit', 'payroll.view', 'sales.view', 'admin'].map(may)).toEqual([
    true,
    true,
    false,
    false,
  ])
})

it('holds records, their lines and the log to these roles', async () => {
  const { editor, viewer, stranger } = people
  const from = ({ client }: TestUser, table: string) => client.from(table as 'profiles')
  const bill = (await from(editor, 'test_bills')
    .insert({ company_id: companyId, name: 'Rent' } as never)
    .select()
    .single()) as unknown as { data: { id: string } }
  const line = { bill_id: bill.data.id, amount: 12 } as never
  expect((await from(editor, 'test_bill_lines').insert(line)).error).toBeNull()
  for (const reader of [viewer, stranger]) {
    expect((await from(reader, 'test_bill_lines').insert(line)).error?.code).toBe('42501')
  }
  expect((await from(viewer, 'test_bill_lines').select()).data).toHaveLength(1)
  expect((await from(stranger, 'test_bill_lines').select()).data).toEqual([])

  await from(editor, 'test_bills')
    .update({ name: 'Office rent' } as never)
    .eq('id', bill.data.id)
  const log = await viewer.client
    .from('ledgra_audit_log')
    .select('action, user_id, changes')
    .eq('entity_type', 'bill')
    .order('created_at')
  expect(log.data).toEqual([
    { action: 'created', user_id: editor.id, changes: { name: 'Rent' } },
    {
      action: 'updated',
      user_id: editor.id,
      changes: { name: 'Rent', before: { name: 'Rent' }, after: { name: 'Office rent' } },
    },
  ])
  const forged = await people.owner.client
    .from('ledgra_audit_log')
    .insert({ company_id: companyId, action: 'posted', entity_type: 'journal' })
  expect(forged.error?.code).toBe('42501')
})

it('keeps what two people save at once in the settings, and takes a key away', async () => {
  const { owner, editor } = people
  const merge = ({ client }: TestUser, patch: Record<string, object | null>) =>
    client.rpc('ledgra_merge_settings', { p_company_id: companyId, p_patch: patch as never })
  await Promise.all([merge(owner, { tax: { rate: 5 } }), merge(owner, { ai: { enabled: true } })])
  const { data } = await merge(owner, { ai: null, locale: { language: 'de-DE' } })
  expect(data?.settings).toEqual({ tax: { rate: 5 }, locale: { language: 'de-DE' } })
  expect((await merge(editor, { tax: null })).error?.code).toBe('42501')

  await merge(owner, { tax: { rate: 7 } })
  const { data: log } = await owner.client
    .from('ledgra_audit_log')
    .select('changes')
    .eq('entity_type', 'settings')
    .order('created_at', { ascending: false })
    .limit(1)
  expect(tellAudited(log![0]!.changes).details).toEqual(['Tax, rate: 5 → 7'])
})

it("keeps each person's modules and preferences, and says in the log what was switched", async () => {
  const { client } = people.viewer
  await client.rpc('ledgra_merge_ui_prefs', {
    p_company_id: companyId,
    p_patch: { listDensity: 'compact' },
  })
  await client.rpc('ledgra_switch_modules', {
    p_company_id: companyId,
    p_action: 'module_enabled',
    p_enabled: { bills: true, items: true },
    p_module: 'bills',
  })
  const { data } = await client.from('ledgra_module_prefs').select('enabled, ui_prefs')
  expect(data).toEqual([
    { enabled: { bills: true, items: true }, ui_prefs: { listDensity: 'compact' } },
  ])
  const log = await client
    .from('ledgra_audit_log')
    .select('changes')
    .eq('entity_type', 'ledgra_module_prefs')
  expect(log.data).toEqual([{ changes: { module: 'bills', cascaded: ['items'] } }])

  // While no company is open there is one row as well, and not one for each change.
  for (const quickCreateVisible of [true, false]) {
    const none = { p_company_id: null as never, p_patch: { quickCreateVisible } }
    expect((await client.rpc('ledgra_merge_ui_prefs', none)).error).toBeNull()
  }
  expect((await client.from('ledgra_module_prefs').select()).data).toHaveLength(2)
})

it('keeps no role for someone whose invitation was withdrawn', async () => {
  const { client } = people.owner
  const late = await backend.user('late')
  const { email } = late
  const invited = { p_company_id: companyId, p_email: email, p_role: 'ledgra_admin' }
  expect((await client.rpc('ledgra_invite_member', invited)).error).toBeNull()
  await client.from('workspace_invitations').delete().eq('email', email).throwOnError()
  const { data } = await client.rpc('invite_to_workspace', {
    ...{ p_workspace_id: workspaceId, p_email: email, p_role: 'guest' },
  })
  const { token } = data as { token: string }
  await late.client.rpc('accept_workspace_invitation', { p_token: token }).throwOnError()
  expect((await rights(late)).role).toBeNull()
})

it("shows a company's files to those who see the company, and lets those who choose its logo change them", async () => {
  const paths = [`${workspaceId}/fiscora/companies/${companyId}/logo-1.png`]
  const may = async ({ client }: TestUser, p_write = false) =>
    (await client.rpc('may_use_files', { p_paths: paths, p_write })).data
  expect(await Promise.all([may(people.viewer), may(people.employee)])).toEqual([true, false])
  const changes = [may(people.owner, true), may(people.editor, true)]
  expect(await Promise.all(changes)).toEqual([true, false])
  // An outside bookkeeper is a guest of the workspace, and writes invoices with the logo.
  const outside = await backend.user('outside')
  const { data } = await people.owner.client.rpc('ledgra_invite_member', {
    ...{ p_company_id: companyId, p_email: outside.email, p_role: 'ledgra_bookkeeper' },
  })
  const { token } = data as { token: string }
  await outside.client.rpc('accept_workspace_invitation', { p_token: token }).throwOnError()
  expect([await may(outside), await may(outside, true)]).toEqual([true, false])
})

it('ends a company only for an admin who types its name', async () => {
  const end = ({ client }: TestUser, name: string) =>
    client.rpc('ledgra_delete_company', { p_company_id: companyId, p_name: name })
  expect((await end(people.editor, 'Northwind')).error?.code).toBe('42501')
  expect((await end(people.owner, 'Northwest')).error?.code).toBe('22023')
  expect((await end(people.owner, 'Northwind ')).error).toBeNull()
  expect((await people.owner.client.from('ledgra_companies').select()).data).toEqual([])
})
