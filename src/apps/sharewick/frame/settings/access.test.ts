import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend } from '../../../../../tests/ground/backend.ts'
import { normalizeAccessConfig, resolveAccessRole } from './access.ts'

const stored = {
  people: [
    { email: ' Ada@Acme.com ', role: 'employee', name: ' ', addedAt: '2027-01-01' },
    { email: 'no address', role: 'editor' },
    { email: 'eve@acme.com', role: null },
    { email: 'ada@acme.com', role: 'admin', name: ' Ada ' },
  ],
  domainRules: [
    { domain: ' ACME.com', role: 'auditor' },
    { domain: 'fund.com', role: 'admin' },
    { domain: '@fund.com', role: 'investor' },
  ],
  defaultRole: 'investor',
}
const config = normalizeAccessConfig(stored)

it('keeps one usable entry per address and domain', () => {
  expect(config).toEqual({
    people: [{ email: 'ada@acme.com', role: 'admin', name: 'Ada' }],
    domainRules: [{ domain: 'acme.com', role: 'auditor' }],
    defaultRole: 'investor',
  })
  expect(normalizeAccessConfig(null)).toEqual({ people: [], domainRules: [] })
})

let backend: Awaited<ReturnType<typeof openTestBackend>>
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it.each([
  ['ada@acme.com', 'admin', 'person'],
  ['eve@acme.com', 'auditor', 'domain'],
  ['lp@fund.com', 'investor', 'default'],
  [null, 'investor', 'default'],
])('gives %s the role %s, and so does the database', async (email, role, source) => {
  expect(resolveAccessRole(config, email)).toEqual({ role, source })
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query('select app.access_level($1::jsonb, $2) as role', [JSON.stringify(stored), email]),
  )
  expect(rows).toEqual([{ role }])
})

it('lets an invited auditor into one company, and keeps the others of its workspace closed', async () => {
  const ann = await backend.user('ann')
  const ivan = await backend.user('ivan')
  const workspace = await backend.workspace(ann)
  const [own, sister] = [
    await backend.company(ann, workspace),
    await backend.company(ann, workspace, 'Sister'),
  ]
  const holders = [own, sister].map((company_id) => ({ company_id, name: 'Ann', shares: 100 }))
  await ann.client.from('sharewick_shareholders').insert(holders)
  const invite = (level: string) =>
    ann.client.functions.invoke('invite-to-workspace', {
      body: { companyId: own, email: ivan.email, level },
    })
  const token = new URL((await invite('auditor')).data.link).searchParams.get('invitation')!
  await ivan.client.rpc('accept_workspace_invitation', { p_token: token })
  const seen = async () => (await ivan.client.from('sharewick_shareholders').select()).data
  expect(await seen()).toMatchObject([{ company_id: own }])

  // Invited again, he keeps the level that he has.
  expect((await invite('editor')).error.context.status).toBe(409)
  const rename = () =>
    ivan.client.from('sharewick_shareholders').update({ name: 'Ivan' }).gt('shares', 0).select()
  expect((await rename()).data).toEqual([])

  // A level that works on the records brings the role that it takes, for this company alone.
  const people = [{ email: ivan.email, role: 'editor' }]
  await ann.client.rpc('sharewick_merge_settings', {
    p_company_id: own,
    p_patch: { access: { people } },
  })
  expect((await rename()).data).toMatchObject([{ company_id: own }])
})

it('keeps the list of who may see what from those who see only a part', async () => {
  const ann = await backend.user('olga')
  const ivan = await backend.user('igor')
  const ida = await backend.user('ida')
  const workspace = await backend.workspace(ann, [
    [ivan, 'viewer'],
    [ida, 'viewer'],
  ])
  const company = await backend.company(ann, workspace)
  const people = [
    { email: ivan.email, role: 'investor' },
    { email: 'secret@fund.example', role: 'investor' },
  ]
  const patch = { currency: 'SGD', access: { people, domainRules: [], defaultRole: 'auditor' } }
  await ann.client.rpc('sharewick_merge_settings', { p_company_id: company, p_patch: patch })

  expect((await ivan.client.from('sharewick_settings').select()).data).toEqual([])
  const { data } = await ivan.client.rpc('sharewick_read_settings', { p_company_ids: [company] })
  expect(data).toEqual([
    { company_id: company, settings: { currency: 'SGD', access: { people: [people[0]] } } },
  ])

  // A company that comes later doesn't open by itself.
  const later = await backend.company(ann, workspace, 'Later')
  await ann.client.from('sharewick_shareholders').insert({ company_id: later, name: 'Olga' })
  for (const { client } of [ivan, ida]) {
    const holders = client.from('sharewick_shareholders').select('name').eq('company_id', later)
    expect((await holders).data).toEqual([])
  }
})

it('opens a new company by level alone, and takes nothing else from its colleagues', async () => {
  const [olaf, eve, ned] = [
    await backend.user('olaf'),
    await backend.user('eve'),
    await backend.user('ned'),
  ]
  const workspace = await backend.workspace(olaf, [
    [eve, 'editor'],
    [ned, 'editor'],
  ])
  const created = await eve.client.rpc('sharewick_create_company', {
    p_workspace_id: workspace,
    p_company: { name: 'Northwind' },
    p_settings: { access: {} },
    p_records: { shareholders: [{ name: 'Olaf', shares: 100 }] },
  })
  expect(created.error?.code).toBe('42501')
  const { data } = await eve.client.rpc('sharewick_create_company', {
    p_workspace_id: workspace,
    p_company: { name: 'Northwind' },
    p_settings: {},
    p_records: { shareholders: [{ name: 'Olaf', shares: 100 }] },
  })
  const holders = async ({ client }: typeof eve) =>
    (await client.from('sharewick_shareholders').select('name')).data?.length
  expect([await holders(olaf), await holders(eve), await holders(ned)]).toEqual([1, 1, 0])

  // Ned has no part in the company, and goes on sending agreements with his colleagues.
  const send = async ({ client }: typeof eve, title: string, custom_fields = {}) => {
    const { error } = await client.rpc('inkseal_add_envelope', {
      p_document: { workspace_id: workspace, title, custom_fields },
      p_signers: [{ name: 'Piet', email: 'piet@example.com' }],
    })
    expect(error).toBeNull()
  }
  await send(ned, 'Lease')
  await send(eve, 'Grant', { sharewick: { company_id: data!.id } })
  const agreements = async ({ client }: typeof eve) =>
    (await client.from('inkseal_documents').select('title').order('title')).data
  expect(await agreements(ned)).toEqual([{ title: 'Lease' }])
  expect(await agreements(eve)).toEqual([{ title: 'Grant' }, { title: 'Lease' }])
  const seen = await ned.client.from('profiles').select('user_id')
  expect(seen.data).toHaveLength(3)

  const people = [{ email: ned.email, role: 'auditor' }]
  const given = await olaf.client.rpc('sharewick_merge_settings', {
    p_company_id: data!.id,
    p_patch: { access: { people, defaultRole: 'none' } },
  })
  expect(given.error).toBeNull()
  expect(await holders(ned)).toBe(1)
  expect(await agreements(ned)).toEqual([])
})
