/*
 * Checks against a test backend what a guest of one author can read and change, and who gets to
 * see an invitation's token. The users and the workspace are made once and shared: it is ann's,
 * ben is an editor in it, and gil comes from outside. The order of the tests matters, since the
 * second one expects the form that the first one inserted for ben.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let gil: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ;[ann, ben, gil] = (await Promise.all(['ann', 'ben', 'gil'].map(backend.user))) as [
    TestUser,
    TestUser,
    TestUser,
  ]
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

/**
 * Gives back the request itself, so that a test can either look at its error or have it thrown.
 */
const invite = (who: TestUser, email: string, role = 'viewer') =>
  who.client.rpc('inquira_invite', { p_workspace_id: workspaceId, p_email: email, p_role: role })
/**
 * The titles that a user can see, sorted so they can be compared as a list. A failed query counts
 * as an empty one.
 */
const titles = async ({ client }: TestUser) =>
  ((await client.from('inquira_forms').select('title').order('title')).data ?? []).map(
    ({ title }) => title,
  )

it('lets people from outside read an author’s forms, and nothing else here', async () => {
  for (const who of [ann, ben]) {
    const form = { workspace_id: workspaceId, title: `Of ${who.email}` }
    await who.client.from('inquira_forms').insert(form).throwOnError()
  }
  // 42501 is PostgreSQL's code for insufficient privilege: gil has no place in the workspace, so
  // he can't invite anybody to it.
  expect((await invite(gil, 'x@example.com')).error?.code).toBe('42501')
  expect((await invite(ben, gil.email, 'editor')).error?.message).toMatch(/place in the workspace/)
  const { data: letter } = await invite(ben, gil.email, 'commenter').throwOnError()
  const { token } = letter as { token: string }
  // An invitation opens nothing until it is accepted.
  expect(await titles(gil)).toEqual([])
  const accepted = await gil.client.rpc('accept_workspace_invitation', { p_token: token })
  expect(accepted.data).toMatchObject({ success: true, app: 'inquira' })
  // Both authors have a form by now, but gil sees just the one of ben, who invited him.
  expect(await titles(gil)).toEqual([`Of ${ben.email}`])
  const apps = await gil.client.rpc('my_guest_apps', { p_workspace_id: workspaceId })
  expect(apps.data).toEqual(['inquira'])

  const list = { p_list: 'inquira_forms', p_scope: workspaceId }
  expect((await gil.client.rpc('read_kept_changes', list)).error).toBeNull()
  // The same call for another app's list must fail, or a guest could follow what goes on elsewhere
  // in the workspace.
  const other = await gil.client.rpc('read_kept_changes', { ...list, p_list: 'workstep_tasks' })
  expect(other.error?.code).toBe('42501')

  const changed = gil.client.from('inquira_forms').update({ title: 'Mine' }).neq('title', '')
  // The update finds no row that gil may change, which is no error, so the test looks at the
  // returned rows. The insert below does fail.
  expect((await changed.select('id')).data).toEqual([])
  const own = { workspace_id: workspaceId, title: 'Mine' }
  expect((await gil.client.from('inquira_forms').insert(own)).error?.code).toBe('42501')
  // A function, because each request needs a builder of its own.
  const places = () => ben.client.from('inquira_members')
  const promoted = await places().update({ role: 'editor' }).eq('user_id', gil.id)
  expect(promoted.error?.code).toBe('42501')
  // The cast gets past the type check, so that it is the backend that has to refuse.
  const handed = await places()
    .update({ user_id: ann.id } as never)
    .eq('user_id', gil.id)
  expect(handed.error?.code).toBe('42501')
  await places().delete().eq('user_id', gil.id).throwOnError()
  // Taking away the row closes the forms again at once.
  expect(await titles(gil)).toEqual([])
})

it('shows nobody the link of an invitation that somebody else wrote', async () => {
  const eve = await backend.user('eve')
  const asAdmin = { p_workspace_id: workspaceId, p_email: eve.email, p_role: 'admin' }
  const { data: first } = await ann.client.rpc('invite_to_workspace', asAdmin).throwOnError()
  // Ben invites an address for which ann's invitation is still open, and must not be handed a
  // token.
  const { data: second } = await invite(ben, eve.email).throwOnError()
  expect(second).toMatchObject({ token: null })
  // Taking up the first one opens the forms as well.
  const { token } = first as { token: string }
  await eve.client.rpc('accept_workspace_invitation', { p_token: token }).throwOnError()
  expect(await titles(eve)).toEqual([`Of ${ben.email}`])
})
