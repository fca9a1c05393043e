import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../../tests/ground/backend.ts'
import { collectInvestorInviteCandidates } from './collectInvestorInviteCandidates.ts'
import { validateWhitelistDomain } from './validateWhitelistDomain.ts'

it.each([
  ['Ann@Fund.com', { domain: 'fund.com' }],
  ['fund.com/', { domain: 'fund.com' }],
  ['   ', { error: 'Enter a domain' }],
  ['fund one.com', { error: "A domain can't contain spaces" }],
  ['fund', { error: "That doesn't look like a domain" }],
  ['-fund.com', { error: 'Invalid domain characters' }],
  ['fund..com', { error: 'Invalid domain' }],
  ['gmail.com', { error: expect.stringContaining('Consumer email providers') }],
])('reads the domain %j', (typed, result) => {
  expect(validateWhitelistDomain(typed)).toEqual(result)
})

it('proposes each investor of the cap table once', () => {
  const holder = (id: string, type: string, email: string | null) => ({ id, name: id, type, email })
  const safe = (investor_email: string) => ({ investor_name: 'SAFE', investor_email })
  const candidates = collectInvestorInviteCandidates({
    shareholders: [
      holder('angel', 'Angel', ' Mia@Example.com '),
      holder('employee', 'employee', 'eve@example.com'),
      holder('known', 'vc', 'known@example.com'),
      holder('no address', 'vc', null),
    ],
    safes: [safe('mia@example.com'), safe('eve@example.com'), safe('not an address')],
    knownEmails: ['known@example.com'],
  })
  expect(candidates).toEqual([
    { email: 'mia@example.com', name: 'angel', source: 'shareholder', shareholderId: 'angel' },
    { email: 'eve@example.com', name: 'SAFE', source: 'safe', shareholderId: null },
  ])
})

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
let companyId: string
let sisterId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
  companyId = await backend.company(ann, workspaceId, 'Northwind')
  sisterId = await backend.company(ann, workspaceId, 'Southwind')
  await addHolders(companyId, sisterId)
})
afterAll(() => backend.close())

const addHolders = async (...companies: string[]) => {
  const holders = companies.map((company_id) => ({
    company_id,
    name: 'Founder',
    email: 'founder@example.com',
    shares: 100,
  }))
  const { error } = await ann.client.from('sharewick_shareholders').insert(holders)
  expect(error).toBeNull()
}
const invite = (by: TestUser, email: string, company = companyId) =>
  by.client.functions.invoke('sharewick-invite-investor', {
    body: {
      companyId: company,
      email,
      permission: 'cap_table',
      shareholderId: null,
      portalId: null,
    },
  })
const join = async (who: TestUser) => {
  const { data } = await who.client.rpc('my_workspace_invitations', {})
  for (const { token } of data ?? [])
    await who.client.rpc('accept_workspace_invitation', { p_token: token })
  return data?.length
}
/** The companies whose holders a person sees. */
const seenBy = async (who: TestUser) => {
  const { data: companies } = await ann.client.from('sharewick_companies').select('id')
  const holders = await Promise.all(
    companies!.map(({ id }) => who.client.rpc('sharewick_holders', { p_company_id: id })),
  )
  return holders.flatMap(({ data }) => data!.map(({ company_id }) => company_id))
}
const takeBack = async (email: string, company = companyId) => {
  const { data } = await ann.client
    .from('sharewick_investor_invitations')
    .select('id')
    .match({ email, company_id: company })
    .single()
  return ann.client.rpc('sharewick_remove_investor', { p_invitation_id: data!.id })
}

it('lets an invited investor into one company, until the access is taken back', async () => {
  const ivy = await backend.user('ivy')
  expect((await invite(ann, 'Ivy@example.com')).data).toEqual({
    sent: false,
    link: expect.stringContaining('/auth?invitation='),
  })
  expect(await join(ivy)).toBe(1)
  expect(await seenBy(ivy)).toEqual([companyId])
  const addresses = ivy.client.rpc('sharewick_holders', { p_company_id: companyId }).select('email')
  expect((await addresses).data).toEqual([{ email: null }])
  expect((await ivy.client.from('sharewick_companies').select('name')).data).toEqual([
    { name: 'Northwind' },
  ])
  // A snapshot of the company holds everyone's grants.
  await ann.client.from('sharewick_snapshots').insert({ company_id: companyId, label: 'Today' })
  expect((await ivy.client.from('sharewick_snapshots').select()).data).toEqual([])
  // Nothing else of the workspace is hers to see, its files included.
  const department = { workspace_id: workspaceId, name: 'Sales' }
  await ann.client.from('crewden_departments').insert(department)
  expect((await ivy.client.from('crewden_departments').select()).data).toEqual([])
  expect((await ivy.client.from('workspace_members').select('user_id')).data).toEqual([
    { user_id: ivy.id },
  ])
  const file = { action: 'get', workspaceId, app: 'sharewick', key: 'a.pdf' }
  const { error } = await ivy.client.functions.invoke('s3-presign', { body: file })
  expect(error.context.status).toBe(403)

  // The sister company lets her in without another account or link.
  expect((await invite(ann, ivy.email, sisterId)).data.link).toMatch(/\/sharewick\?company=/)
  expect((await seenBy(ivy))?.sort()).toEqual([companyId, sisterId].sort())

  expect((await takeBack(ivy.email)).error).toBeNull()
  expect(await seenBy(ivy)).toEqual([sisterId])
  expect((await takeBack(ivy.email, sisterId)).error).toBeNull()
  expect((await ivy.client.from('workspaces').select().eq('id', workspaceId)).data).toEqual([])
})

it('forgets the level of someone who leaves, but frees no member of theirs', async () => {
  const zoe = await backend.user('zoe')
  const levels = async () => {
    const { data } = await ann.client
      .from('sharewick_settings')
      .select('access:settings->access->people')
      .eq('company_id', companyId)
      .single()
    return data?.access
  }
  const letIn = async () => {
    await invite(ann, zoe.email)
    await join(zoe)
  }
  await letIn()
  await takeBack(zoe.email)
  expect(await levels()).toEqual([])

  await letIn()
  const role = { role: 'editor' }
  await ann.client.from('workspace_members').update(role).eq('user_id', zoe.id)
  await takeBack(zoe.email)
  expect(await levels()).toMatchObject([{ email: zoe.email, role: 'investor' }])
})

it('leaves the books to an investor who has a role in them, too', async () => {
  const lea = await backend.user('lea')
  await invite(ann, lea.email)
  await join(lea)
  const books = { workspace_id: workspaceId, name: 'Northwind', created_by: ann.id }
  const { data } = await ann.client.from('ledgra_companies').insert(books).select('id').single()
  const place = { company_id: data!.id, email: lea.email, user_id: lea.id, role: 'ledgra_viewer' }
  expect((await backend.service.from('ledgra_members').insert(place)).error).toBeNull()
  await takeBack(lea.email)
  expect(await seenBy(lea)).toEqual([])
  expect((await lea.client.from('ledgra_companies').select('id')).data).toEqual([data])
})

it('leaves it to admins, and leaves members as they are', async () => {
  const status = async (answer: ReturnType<typeof invite>) => (await answer).error.context.status
  expect(await status(invite(ben, 'guest@example.com'))).toBe(403)
  expect(await status(invite(ann, ben.email))).toBe(409)
  expect(await seenBy(ben)).toContain(companyId)
  const portal = { company_id: companyId, allowed_domains: ['rival.com'] }
  const { error } = await ben.client.from('sharewick_investor_portals').insert(portal)
  expect(error?.code).toBe('42501')
})

it('invites whoever has proved an address of an allowed domain', async () => {
  const portal = { company_id: companyId, allowed_domains: ['fund.com'] }
  await ann.client.from('sharewick_investor_portals').insert(portal)
  const amy = await backend.user('amy')
  const become = (email: string, confirmedAfter: string) =>
    backend.context.engine.asOwner((db) =>
      db.query(
        'update auth.users set email = $2, email_confirmed_at = created_at + $3::interval where id = $1',
        [amy.id, email, confirmedAfter],
      ),
    )
  await become('amy@fund.com', '0 seconds')
  expect(await join(amy)).toBe(0)
  await become('amy@otherfund.com', '1 minute')
  expect(await join(amy)).toBe(0)
  await become('amy@fund.com', '1 minute')
  // Naming a domain must not tell who has an account there: the company hears of those who accept.
  expect((await amy.client.rpc('my_workspace_invitations', {})).data).toHaveLength(1)
  for (const table of ['workspace_invitations', 'sharewick_investor_invitations'] as const) {
    expect((await ann.client.from(table).select().eq('email', 'amy@fund.com')).data).toEqual([])
  }
  expect(await join(amy)).toBe(1)
  expect(await seenBy(amy)).toEqual([companyId])
})

it('shows share links to admins alone', async () => {
  const { data: portal } = await ann.client
    .from('sharewick_investor_portals')
    .select()
    .eq('company_id', companyId)
    .single()
  const link = { company_id: companyId, portal_id: portal!.id }
  const { data } = await ann.client.from('sharewick_portal_tokens').insert(link).select().single()
  expect(data).toMatchObject({ permission: 'own_holdings', expires_at: null, is_active: true })
  expect(data?.token).toHaveLength(64)
  expect((await ben.client.from('sharewick_portal_tokens').select()).data).toEqual([])
})
