import { afterAll, beforeAll, expect, it } from 'vitest'
import { connect } from '#core/data/client.ts'
import { openTestBackend } from '../../../../../tests/ground/backend.ts'
import { normalizeAccessConfig, resolveAccessRole } from './access.ts'
import { closeOtherCompanies } from './people/closeOtherCompanies.ts'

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

it('keeps a guest of one company out of the others in its workspace', async () => {
  const ann = await backend.user('ann')
  const ivan = await backend.user('ivan')
  const workspace = await backend.workspace(ann, [[ivan, 'viewer']])
  const { data: company } = await ann.client.rpc('sharewick_create_company', {
    p_workspace_id: workspace,
    p_company: { name: 'Northwind' },
    p_settings: { currency: 'SGD' },
  })
  await ann.client
    .from('sharewick_shareholders')
    .insert({ company_id: company!.id, name: 'Ann', type: 'founder', shares: 100 })
  const seen = async () => (await ivan.client.from('sharewick_shareholders').select('name')).data
  expect(await seen()).toHaveLength(1)

  connect(ann.client)
  await closeOtherCompanies([company!.id], ivan.email)
  expect(await seen()).toEqual([])
  const { data } = await ann.client.from('sharewick_settings').select('settings').single()
  expect(data?.settings).toMatchObject({ currency: 'SGD' })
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
