import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
const log = vi.fn()
beforeAll(async () => {
  backend = await openTestBackend()
  backend.context.log = log
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

const invite = (who: TestUser, body: object) =>
  who.client.functions.invoke('invite-to-workspace', { body: { workspaceId, ...body } })

const reason = async ({ error }: Awaited<ReturnType<typeof invite>>) => {
  const response: Response = error.context
  return [response.status, (await response.json()).error]
}

it('mails a link that lets the invited person in, and renews it', async () => {
  const first = await invite(ann, { email: 'Cleo@example.com', role: 'viewer' })
  // Without a mail server the admin is told to hand the link over.
  expect(first.data).toEqual({
    sent: false,
    link: expect.stringMatching(/^http:\/\/backend\.test\/auth\?invitation=\w{64}&product=orvane$/),
  })
  expect(log).toHaveBeenCalledWith('Mail to cleo@example.com: ann invited you to Test', {
    links: [first.data.link],
  })

  const again = await invite(ann, { email: 'cleo@example.com', role: 'editor' })
  expect(again.data.link).toBe(first.data.link)

  const cleo = await backend.user('cleo')
  const token = new URL(first.data.link).searchParams.get('invitation')!
  const accepted = await cleo.client.rpc('accept_workspace_invitation', { p_token: token })
  expect(accepted.data).toMatchObject({ success: true, workspace_name: 'Test' })
  const { data } = await cleo.client
    .from('workspace_members')
    .select('role')
    .eq('user_id', cleo.id)
    .single()
  expect(data?.role).toBe('editor')
})

it('lets someone into the books of one company, with a role there and nothing beside', async () => {
  const books = await ann.client
    .from('ledgra_companies')
    .insert({ workspace_id: workspaceId, name: 'Northwind' })
    .select('id')
    .single()
  const { id: booksId } = books.data!
  const role = 'ledgra_bookkeeper'
  const body = { booksId, email: 'fay@example.com', role }
  const asked = (who: TestUser) => who.client.functions.invoke('invite-to-workspace', { body })
  expect(await reason(await asked(ben))).toEqual([403, 'forbidden'])
  const { data } = await asked(ann)
  expect(log).toHaveBeenCalledWith('Mail to fay@example.com: ann invited you to Northwind', {
    links: [data.link],
  })

  const fay = await backend.user('fay')
  const token = new URL(data.link).searchParams.get('invitation')!
  const accepted = await fay.client.rpc('accept_workspace_invitation', { p_token: token })
  expect(accepted.data).toMatchObject({ app: 'fiscora', company_id: booksId })
  const open = await fay.client.rpc('my_guest_apps', { p_workspace_id: workspaceId })
  expect(open.data).toEqual(['fiscora'])
  const place = await fay.client.from('workspace_members').select('role').eq('user_id', fay.id)
  expect(place.data).toEqual([{ role: 'guest' }])
  expect((await fay.client.rpc('ledgra_user_role', { p_company_id: booksId })).data).toBe(role)
  const account = { company_id: booksId, code: '1000', name: 'Cash', account_type: 'asset' }
  expect((await fay.client.from('ledgra_accounts').insert(account)).error).toBeNull()
})

it('calls a workspace that nobody has named by its first company', async () => {
  const row = { name: 'Orvane Workspace', created_by: ann.id, is_named: false }
  const { data } = await ann.client.from('workspaces').insert(row).select('id').single()
  const { id } = data!
  const name = async () =>
    (await ann.client.from('workspaces').select('name').eq('id', id).single()).data?.name
  await ann.client.rpc('sharewick_add_company', {
    p_workspace_id: id,
    p_company: { name: 'Sample Robotics' },
    p_settings: { demo: { key: 'sample' } },
  })
  expect(await name()).toBe('Orvane Workspace')
  const company = await backend.company(ann, id, 'Lindenhof')
  await backend.company(ann, id, 'Second')
  expect(await name()).toBe('Lindenhof')
  await ann.client.from('sharewick_companies').update({ name: 'Linden' }).eq('id', company)
  expect(await name()).toBe('Linden')
  await ann.client.from('workspaces').update({ name: 'Linden Group' }).eq('id', id)
  await ann.client.from('sharewick_companies').update({ name: 'Linden AG' }).eq('id', company)
  expect(await name()).toBe('Linden Group')
})

it('gives its link to nobody who only claims the address', async () => {
  const email = 'eva@example.com'
  await invite(ann, { email, role: 'admin' })
  const client = backend.client()
  await client.auth.signUp({ email, password: 'correct horse' })
  const waiting = async () => (await client.rpc('my_workspace_invitations', {})).data
  expect(await waiting()).toMatchObject([{ workspace_name: 'Test', token: null }])

  await backend.context.engine.asOwner((db) =>
    db.query(
      `update auth.users set created_at = created_at - interval '1 minute' where email = $1`,
      [email],
    ),
  )
  const { data } = await backend.service.auth.admin.generateLink({ type: 'recovery', email })
  await backend
    .client()
    .auth.verifyOtp({ token_hash: data.properties!.hashed_token, type: 'recovery' })
  expect(await waiting()).toMatchObject([{ token: expect.stringMatching(/^\w{64}$/) }])
})

it('refuses those who may not invite, and invitations that make no sense', async () => {
  const stranger = await backend.user('stranger')
  const guest = { email: 'dora@example.com', role: 'viewer' }
  expect(await reason(await invite(ben, guest))).toEqual([403, 'forbidden'])
  expect(await reason(await invite(stranger, guest))).toEqual([403, 'forbidden'])
  expect(await reason(await invite(ann, { ...guest, email: ben.email }))).toEqual([
    409,
    'already_member',
  ])
  expect(await reason(await invite(ann, { ...guest, role: 'owner' }))).toEqual([
    400,
    'invalid_request',
  ])
  const visitor = { ...ann, client: backend.client() }
  expect(await reason(await invite(visitor, guest))).toEqual([401, 'unauthorized'])
})
