import { createHash } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('ends the keys of an admin who is removed, or is one no more', async () => {
  const [ann, ben, cat, dan] = await Promise.all(['ann', 'ben', 'cat', 'dan'].map(backend.user))
  const workspaceId = await backend.workspace(ann!, [
    [ben!, 'admin'],
    [cat!, 'admin'],
    [dan!, 'admin'],
  ])
  const keys = await Promise.all(
    [ann!, ben!, cat!, dan!].map(async ({ client }) => {
      const key = { p_app: 'gridmere', p_workspace_id: workspaceId, p_name: 'Nightly' }
      return (await client.rpc('make_api_key', key).throwOnError()).data!
    }),
  )
  const opens = () =>
    Promise.all(
      keys.map(async (key) => {
        const p_digest = createHash('sha256').update(key).digest('hex')
        const asked = { p_app: 'gridmere', p_digest }
        return (await backend.service.rpc('use_api_key', asked).throwOnError()).data !== null
      }),
    )
  expect(await opens()).toEqual([true, true, true, true])
  const removal = { p_workspace_id: workspaceId, p_user_id: ben!.id }
  await ann!.client.rpc('remove_from_workspace', removal).throwOnError()
  const members = ann!.client.from('workspace_members')
  await members.update({ role: 'editor' }).eq('user_id', cat!.id).throwOnError()
  await backend.context.engine.asOwner((db) =>
    db.query('delete from auth.users where id = $1', [dan!.id]),
  )
  expect(await opens()).toEqual([true, false, false, false])
})
