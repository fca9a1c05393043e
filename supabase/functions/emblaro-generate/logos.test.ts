/*
 * Tries drawing, sharing, choosing, storing and restoring logos against a test backend, with a
 * model server that gives canned answers. One backend and one workspace serve all tests, so rows
 * made by one are still there for the next. The tests repeat a step as owner, viewer, stranger or
 * colleague and compare what each gets, which is why the helpers return a status or an error code
 * instead of throwing.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openModelServer } from '../../../tests/ground/modelServer.ts'

const drawn = '<svg viewBox="0 0 64 64"><path d="M8 52 28 10l10 22z" fill="#2f55b7"/></svg>'
const withScript = '<svg viewBox="0 0 64 64"><script>alert(1)</script></svg>'
/** The same by another name, as XML allows. */
const withAlias =
  '<svg xmlns:x="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><x:script>alert(1)</x:script></svg>'
const fetching = '<svg viewBox="0 0 64 64"><path fill="url(https://example.com/a)"/></svg>'
/**
 * The character references stand for round brackets, so an XML parser reads the same url(...) as
 * above, while a search of the raw text for "url(" finds nothing.
 */
const fetchingInCode =
  '<svg viewBox="0 0 64 64"><path fill="url&#40;https://example.com/a&#41;"/></svg>'

let model: Awaited<ReturnType<typeof openModelServer>>
let backend: TestBackend
let people: Record<'owner' | 'viewer' | 'stranger', TestUser>
let workspaceId: string
beforeAll(async () => {
  const answer = (svg: string) => ({ text: JSON.stringify({ svg }) })
  // Keyed by words of the prompts below, except for 'fit the schema', which none of them holds:
  // that entry gives the good drawing when the model is asked a second time.
  model = await openModelServer({
    mountain: answer(drawn),
    'fit the schema': answer(drawn),
    wicked: answer(withScript),
    disguised: answer(withAlias),
    spying: answer(fetching),
    coded: answer(fetchingInCode),
  })
  backend = await openTestBackend({ AI_BASE_URL: model.url, AI_API_KEY: 'key', AI_MODEL: 'model' })
  ;({ people, workspaceId } = await backend.people())
})
afterAll(async () => {
  await backend.close()
  model.close()
})

async function draw(who: TestUser, prompt: string, workspace = workspaceId) {
  const body = { workspace_id: workspace, name: 'Northwind', prompt, style: 'modern' }
  const { data, error } = await who.client.functions.invoke('emblaro-generate', { body })
  // A refusal comes back as its bare status, so a test can compare the result with 403 directly.
  return error ? (error.context.status as number) : data.logo
}

it('keeps only what is a drawing, for those who may draw', async () => {
  // The drawing is kept as the model gave it, but for the SVG namespace added to its root element.
  expect(await draw(people.owner, 'a mountain')).toMatchObject({
    svg_code: drawn.replace('<svg', '<svg xmlns="http://www.w3.org/2000/svg"'),
    workspace_id: workspaceId,
    created_by: people.owner.id,
  })
  // Asked again, the model leaves out what isn't allowed.
  for (const prompt of ['wicked', 'disguised', 'spying', 'coded']) {
    expect((await draw(people.owner, prompt)).svg_code).not.toMatch(/script|https:\/\/example/)
  }
  expect(await draw(people.viewer, 'a mountain')).toBe(403)
  expect(await draw(people.stranger, 'a mountain')).toBe(403)
})

it('shows a logo to everyone under a name that lasts, and no other of the workspace', async () => {
  const { id } = await draw(people.owner, 'a mountain')
  const logos = people.owner.client.from('emblaro_logos')
  // Switches the logo's visibility and gives back its slug in one step.
  const show = async (is_public: boolean) =>
    (await logos.update({ is_public }).eq('id', id).select().single()).data?.public_slug
  const slug = await show(true)
  expect(slug).toMatch(/^[\da-f]{8}$/)
  const open = async (shown = slug) => {
    const body = { slug: shown }
    const { data, error } = await backend.client().functions.invoke('emblaro-shared-logo', { body })
    return error ? (await error.context.json()).error : data.name
  }
  const gone = 'This logo is no longer shown.'
  expect(await open()).toBe('Northwind')
  // Hiding a logo keeps its slug, so showing it again brings back the address that people already
  // have. Were it cleared here, links given out before would stay dead.
  expect(await show(false)).toBe(slug)
  expect(await open()).toBe(gone)
  // Brackets and full stops have a meaning in PostgREST's filters. Here they must count as part of
  // the slug, which then fits no logo.
  expect(await open(`${slug}).`)).toBe(gone)
  expect(await show(true)).toBe(slug)

  // Only the backend draws, and only the database names.
  const forged = { public_slug: '00000000', svg_code: withScript } as never
  // 42501 is PostgreSQL's code for insufficient privilege. Even the owner gets it for these two
  // columns, though the same person may change is_public.
  expect((await logos.update(forged).eq('id', id).select()).error?.code).toBe('42501')
})

it('lets a workspace choose among its own logos alone, and its editors alone', async () => {
  const own = await draw(people.owner, 'a mountain')
  const key = `emblaro_active_brand_logo:${workspaceId}`
  const choose = async (who: TestUser, row: { key: string; value: object }) => {
    const settings = who.client.from('app_settings')
    const { error } = await settings.upsert(row as never, { onConflict: 'key' }).select('key')
    return error?.code
  }
  const choice = { key, value: { logo_id: own.id } }
  expect(await choose(people.owner, choice)).toBeUndefined()
  // The same call again, because the first inserts the row and this one updates it, and each way
  // has to be allowed.
  expect(await choose(people.owner, choice)).toBeUndefined()
  // The value may hold logo_id and nothing beside it.
  expect(await choose(people.owner, { key, value: { logo_id: own.id, more: 'x' } })).toBe('42501')
  expect(await choose(people.viewer, choice)).toBe('42501')
  expect(await choose(people.stranger, choice)).toBe('42501')

  const { data: theirs } = await people.stranger.client.from('workspaces').select('id').single()
  // The stranger's own workspace, but a logo from another. The key alone would be theirs to set,
  // so it is the logo that must cause the refusal.
  const stolen = { key: `emblaro_active_brand_logo:${theirs!.id}`, value: { logo_id: own.id } }
  expect(await choose(people.stranger, stolen)).toBe('42501')
  // Other settings stay with whoever runs the system.
  expect(await choose(people.owner, { key: 'registration', value: {} })).toBe('42501')

  const read = async (who: TestUser) =>
    (await who.client.from('app_settings').select('value').eq('key', key)).data
  expect(await read(people.viewer)).toEqual([{ value: { logo_id: own.id } }])
  expect(await read(people.stranger)).toEqual([])
  // Row-level security lets a forbidden delete pass without an error and simply touches no row.
  // That is why the test counts the rows afterwards instead of looking for a code.
  await people.viewer.client.from('app_settings').delete().eq('key', key)
  expect(await read(people.owner)).toHaveLength(1)
})

it('keeps the logos of brands with the workspace that chose them', async () => {
  const store = async (who: TestUser) => {
    const logo = new Blob(['<svg/>'], { type: 'image/svg+xml' })
    const bucket = who.client.storage.from('brand-logos')
    // With upsert, a file already at this path is no reason to fail. Otherwise the viewer would be
    // refused because of the owner's upload, and the test would say nothing about rights.
    return (await bucket.upload(`${workspaceId}/acme.svg`, logo, { upsert: true })).error === null
  }
  expect([await store(people.owner), await store(people.viewer)]).toEqual([true, false])
  expect(await store(people.stranger)).toBe(false)
  // Anyone can open it, so it is no place for pages.
  const page = new Blob(['<script>alert(1)</script>'], { type: 'text/html' })
  const bucket = people.owner.client.storage.from('brand-logos')
  // The owner could store an SVG in the same folder above, so what is refused here is the type.
  expect((await bucket.upload(`${workspaceId}/a.html`, page)).error).not.toBeNull()
})

it('keeps an uploaded icon from being exchanged by a colleague', async () => {
  const colleague = await backend.user('dee')
  const seat = { workspace_id: workspaceId, user_id: colleague.id, role: 'editor' as const }
  await backend.service.from('workspace_members').insert(seat)
  const ask = async (who: TestUser, more: object) => {
    const body = { workspaceId, app: 'glyphen', ...more }
    const { error } = await who.client.functions.invoke('s3-presign', { body })
    return error ? error.context.status : 200
  }
  const upload = { action: 'upload', key: 'page/a.png', contentType: 'image/png' }
  // No file is sent. Asking for the upload address is enough to make the key the owner's for the
  // steps below.
  expect(await ask(people.owner, upload)).toBe(200)
  expect(await ask(colleague, { action: 'delete', keys: ['page/a.png'] })).toBe(403)
  expect(await ask(colleague, upload)).toBe(403)
  // Another key works for the same colleague, which shows that the refusals above hang on whose
  // icon it is and not on the role.
  expect(await ask(colleague, { ...upload, key: 'page/b.png' })).toBe(200)
})

it('puts icons back as they were, all or none', async () => {
  const { client } = people.owner
  const icon = (app_id: string, svg_code: string) => ({
    workspace_id: workspaceId,
    app_id,
    override_type: 'svg',
    svg_code,
  })
  await client.from('emblaro_icon_overrides').insert([icon('jotwell', 'old'), icon('fiscora', 'f')])
  // Holds jotwell twice, and the second entry has a key more than the first. Restoring has to cope
  // with both.
  const icon_data = [icon('jotwell', 'saved'), { source: 'local', ...icon('jotwell', 'unsaved') }]
  const { data: backup } = await client
    .from('emblaro_backups')
    .insert({
      workspace_id: workspaceId,
      name: 'Monday',
      icon_data,
      style_config: { opacity: 0.5 },
    })
    .select()
    .single()
  const restore = (who: TestUser) =>
    who.client.rpc('emblaro_restore_backup', { p_backup_id: backup!.id })
  expect((await restore(people.viewer)).error?.code).toBe('42501')
  // P0002 is PostgreSQL's no_data_found: to a stranger the backup doesn't exist, while the viewer
  // is told that they lack the right.
  expect((await restore(people.stranger)).error?.code).toBe('P0002')
  expect((await restore(people.owner)).data).toEqual({ opacity: 0.5 })
  const { data } = await client.from('emblaro_icon_overrides').select('app_id, svg_code')
  // Restoring replaces and doesn't merge: the override for fiscora, which the backup lacks, is
  // gone. Of the two entries for jotwell the later one counts.
  expect(data).toEqual([{ app_id: 'jotwell', svg_code: 'unsaved' }])
})
