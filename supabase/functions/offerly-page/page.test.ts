import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let reader: TestUser
let stranger: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend({
    STORAGE_URL: 'https://files.example.com/orvane-hub',
    STORAGE_KEY_ID: 'key',
    STORAGE_SECRET: 'secret',
  })
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  reader = await backend.user('reader')
  stranger = await backend.user('stranger')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [reader, 'viewer'],
  ])
})
afterAll(() => backend.close())

const textOf = (text: string) => ({
  type: 'doc',
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
})

async function ok<Data>(
  answer: PromiseLike<{ data: Data; error: unknown }>,
): Promise<NonNullable<Data>> {
  const { data, error } = await answer
  if (error) throw error
  return data!
}

const sections = (who: TestUser) => who.client.from('offerly_content_sections')
const addSection = (title: string, values: object = {}) =>
  ok(
    sections(ann)
      .insert({
        workspace_id: workspaceId,
        page: 'proposal',
        title,
        body: textOf(`${title} text`),
        ...values,
      } as never)
      .select('id')
      .single(),
  ).then(({ id }) => id)
const setStatus = (who: TestUser, p_ids: string[], p_status = 'published') =>
  who.client.rpc('offerly_set_status', { p_ids, p_status })

const links = (who: TestUser) => who.client.from('offerly_shared_links')
const addLink = (title = 'For Fjord', target = 'proposal') =>
  ok(links(ann).insert({ workspace_id: workspaceId, target, title }).select('id, slug').single())

async function visit(body: object) {
  const { data, error } = await backend.client().functions.invoke('offerly-page', { body })
  return { status: error ? error.context.status : 200, body: data }
}

it('shows what is published at this moment, and never a draft, a comment or a later text', async () => {
  const soon = new Date(Date.now() + 3_600_000).toISOString()
  const ago = new Date(Date.now() - 3_600_000).toISOString()
  const shown = await addSection('Our offer', { publish_at: ago, expire_at: soon })
  const early = await addSection('Early', { publish_at: soon })
  const late = await addSection('Late', { expire_at: ago })
  const elsewhere = await addSection('Handbook', { page: 'docs' })
  const gone = await addSection('Withdrawn')
  await addSection('Draft')
  await ok(setStatus(ben, [shown, early, late, elsewhere, gone]).then((a) => ({ ...a, data: 1 })))
  await setStatus(ben, [gone], 'draft')
  await ok(
    sections(ben)
      .update({ title: 'Changed', body: textOf('Half') as never })
      .eq('id', shown)
      .select('id'),
  )
  await ok(
    ben.client
      .from('offerly_comments')
      .insert({ section_id: shown, content: 'Too dear?' })
      .select('id'),
  )

  const { slug } = await addLink()
  const { body } = await visit({ token: slug })
  expect(body.sections).toEqual([{ id: shown, title: 'Our offer', body: textOf('Our offer text') }])
  expect(JSON.stringify(body)).not.toMatch(/Early|Late|Handbook|Withdrawn|Draft|Changed|Half|dear/)
})

it('opens the pictures of its sections to visitors, and no other files', async () => {
  const picture = (path: string) => ({
    type: 'image',
    attrs: { src: `https://files.example.com/orvane-hub/${path}` },
  })
  const content = [
    `${workspaceId}/offerly/pictures/a`,
    `${workspaceId}/pactora/salary.pdf`,
    `${workspaceId}/offerly/../pactora/salary.pdf`,
    `${crypto.randomUUID()}/offerly/pictures/a`,
  ].map(picture)
  const id = await addSection('Pictures', { page: 'sales', body: { type: 'doc', content } })
  await setStatus(ann, [id])
  const { slug: token } = await addLink('Pictures', 'sales')
  const { body } = await visit({ token })
  const sources = body.sections[0].body.content.map(
    ({ attrs }: { attrs: { src: string | null } }) => attrs.src,
  )
  expect(sources).toEqual([expect.stringContaining('/offerly/pictures/a?'), null, null, null])
})

it('publishes what a colleague is in the midst of writing only once its words are wanted', async () => {
  const id = await addSection('Terms of payment')
  const other = await addSection('Guarantee')
  const save = (p_revision: number, text: string) =>
    ben.client.rpc('save_offerly_text', {
      p_section_id: id,
      p_revision,
      p_body: textOf(text) as never,
    })
  await save(0, 'Thirty days, or unt')
  const asked = await setStatus(ann, [id, other])
  expect(asked.data).toEqual([
    { title: 'Terms of payment', writer: expect.stringMatching(/^ben/i) },
  ])
  // Ann's own words are stored together with his.
  const body = textOf('Ann’s, and thirty days, or unt') as never
  await ann.client.rpc('save_offerly_text', { p_section_id: id, p_revision: 1, p_body: body })
  expect((await setStatus(ann, [id, other])).data).toEqual(asked.data)
  const read = () => ok(sections(ann).select('status').in('id', [id, other]))
  expect(await read()).toEqual([{ status: 'draft' }, { status: 'draft' }])
  const wanted = { p_ids: [id, other], p_status: 'published', p_with_unfinished: true }
  expect((await ann.client.rpc('offerly_set_status', wanted)).data).toEqual([])
  expect(await read()).toEqual([{ status: 'published' }, { status: 'published' }])
})

it('asks before it publishes a text with the gaps of its template', async () => {
  const filled = await addSection('Price', { body: textOf('So much… and no more') })
  const gaps = await addSection('Steps', {
    body: textOf('You tell us by … that you want to begin.'),
  })
  expect((await setStatus(ann, [filled, gaps])).data).toEqual([{ title: 'Steps', writer: '' }])
  expect((await setStatus(ann, [filled])).data).toEqual([])
})

it('takes no colleague who tries a link for its reader', async () => {
  const { id, slug: token } = await addLink()
  const { data } = await ann.client.functions.invoke('offerly-page', { body: { token } })
  expect(data).toMatchObject({ title: 'For Fjord', view: null })
  const own = { p_workspace_id: workspaceId }
  const readers = async () =>
    (await ok(ann.client.rpc('offerly_link_figures', own))).filter(({ link_id }) => link_id === id)
  expect(await readers()).toEqual([])
  await stranger.client.functions.invoke('offerly-page', { body: { token } })
  expect(await readers()).toMatchObject([{ views: 1 }])
})

it('lets the pictures of a deleted section go, but not those that another text shows', async () => {
  const [lost, kept] = [crypto.randomUUID(), crypto.randomUUID()].map((id) => `pictures/${id}`)
  const showing = (...keys: (string | undefined)[]) => ({
    type: 'doc',
    content: keys.map((key) => ({ type: 'image', attrs: { 'data-s3-key': key } })),
  })
  const id = await addSection('Team', { body: showing(lost, kept, '../../pactora/salary.pdf') })
  const template = { workspace_id: workspaceId, name: 'Team', content: showing(kept) }
  await ok(ann.client.from('offerly_templates').insert(template).select('id'))
  await ok(sections(ben).delete().eq('id', id).select('id'))
  const [work] = await ok(
    backend.service.from('due_work').select('payload, due_at').eq('kind', 'offerly-pictures'),
  )
  const { keys } = work!.payload as { keys: string[] }
  expect(keys.toSorted()).toEqual([lost, kept].toSorted())
  expect(Date.parse(work!.due_at) - Date.now()).toBeGreaterThan(29 * 86_400_000)
  const unused = { p_workspace_id: workspaceId, p_keys: keys }
  expect((await backend.service.rpc('offerly_unused_pictures', unused)).data).toEqual([lost])
})

it('opens nothing by a link that ended, which nobody brings back', async () => {
  const { id, slug } = await addLink()
  expect(slug).toMatch(/^[0-9a-f]{16}$/)
  await links(ann).update({ expires_at: '2020-01-01' }).eq('id', id)
  expect((await visit({ token: slug })).status).toBe(410)
  await links(ann).update({ expires_at: null, is_active: false }).eq('id', id)
  expect((await visit({ token: slug })).status).toBe(404)

  const revived = await links(ann).update({ is_active: true }).eq('id', id).select('id')
  expect(revived.data ?? []).toEqual([])
  const chosen = { workspace_id: workspaceId, target: 'proposal', title: 'Mine', slug }
  expect((await links(ann).insert(chosen)).error).not.toBeNull()
  expect((await links(ann).delete().eq('id', id)).error).not.toBeNull()
  expect((await visit({ token: slug })).status).toBe(404)
})

it('keeps what two people write in one section', async () => {
  const id = await addSection('Prices')
  const save = (who: TestUser, revision: number, text: string) =>
    who.client
      .rpc('save_offerly_text', { p_section_id: id, p_revision: revision, p_body: textOf(text) })
      .single()
  expect((await save(ann, 0, 'From Ann')).data).toMatchObject({ is_saved: true, revision: 1 })
  // Ben began before she saved, and gets her text to bring both together.
  expect((await save(ben, 0, 'From Ben')).data).toEqual({
    is_saved: false,
    revision: 1,
    body: textOf('From Ann'),
  })
  expect((await save(ben, 1, 'From Ann and Ben')).data).toMatchObject({ is_saved: true })
  expect((await save(reader, 2, 'x')).error?.code).toBe('42501')
})

it('belongs to its workspace: members read, editors write', async () => {
  const id = await addSection('Terms')
  const { id: linkId } = await addLink()
  expect(await ok(sections(reader).select('id').eq('id', id))).toHaveLength(1)
  expect(await ok(sections(stranger).select('id'))).toEqual([])
  expect(await ok(links(stranger).select('id'))).toEqual([])
  for (const who of [reader, stranger]) {
    expect((await setStatus(who, [id])).error?.code).toBe('42501')
    expect((await sections(who).update({ title: 'x' }).eq('id', id).select('id')).data).toEqual([])
    expect(
      (await links(who).update({ is_active: false }).eq('id', linkId).select('id')).data,
    ).toEqual([])
  }
  // What visitors read is what somebody published, so nobody writes it past that.
  const forged = { status: 'published', published_body: textOf('x') }
  expect(
    (
      await sections(ben)
        .update(forged as never)
        .eq('id', id)
    ).error,
  ).not.toBeNull()
  const figures = await stranger.client.rpc('offerly_figures', {
    p_workspace_id: workspaceId,
    p_days: 7,
  })
  expect(figures.data).toMatchObject({ totalViews: 0, viewsByDay: null })
})

it('counts visits, reading time and files', async () => {
  const owner = await backend.user('owner')
  const workspace = await backend.workspace(owner, [])
  const { id: section } = await ok(
    sections(owner)
      .insert({ workspace_id: workspace, page: 'sales', title: 'Why us' })
      .select('id')
      .single(),
  )
  await setStatus(owner, [section])
  const { id: link, slug: token } = await ok(
    links(owner)
      .insert({ workspace_id: workspace, target: 'sales', title: 'Spring' })
      .select('id, slug')
      .single(),
  )
  const referrers = [
    'https://www.google.com/search',
    '',
    'https://uk.linkedin.com/in',
    'x',
    'https://netflix.com',
    'https://x.com/a',
  ]
  const views: string[] = []
  for (const [i, referrer] of referrers.entries()) {
    const { body } = await visit({ token, referrer, ...(i < 4 && { session: i < 2 ? 'a' : 'b' }) })
    views.push(body.view)
  }
  await backend.context.engine.asOwner((db) =>
    db.query(
      `update public.offerly_page_views set created_at = created_at - interval '40 seconds'`,
    ),
  )
  const read = (view: string, seconds: number, id = section) =>
    visit({ token, view, seconds: { [id]: seconds } })
  await read(views[0]!, 12)
  await read(views[0]!, 30)
  // Told late, or by somebody who makes it up.
  await read(views[0]!, 20)
  await read(views[1]!, 80_000)
  await read(views[2]!, 10, crypto.randomUUID())
  await visit({ token, saved: 'pdf' })

  const figures = await ok(
    owner.client.rpc('offerly_figures', { p_workspace_id: workspace, p_days: 7 }),
  )
  const {
    viewsByDay,
    seconds,
    sections: parts,
    ...rest
  } = figures as Record<string, never> & {
    viewsByDay: { sales: number }[]
    seconds: number
    sections: { title: string; readers: number }[]
  }
  expect(viewsByDay).toHaveLength(7)
  expect(viewsByDay.at(-1)).toMatchObject({ docs: 0, sales: 6 })
  expect(seconds).toBeGreaterThanOrEqual(70)
  expect(seconds).toBeLessThan(80)
  expect(parts).toMatchObject([{ title: 'Why us', readers: 2 }])
  expect(rest).toEqual({
    totalViews: 6,
    uniqueSessions: 2,
    totalDownloads: 1,
    viewsByPage: [{ page: 'sales', count: 6 }],
    referrerBreakdown: ['Google', 'Direct', 'LinkedIn', 'Other', 'netflix.com'].map((name) => ({
      name,
      value: 1,
    })),
    downloadsByDoc: [{ name: 'Spring', downloads: 1, format: 'pdf' }],
  })
  const [own] = await ok(owner.client.rpc('offerly_link_figures', { p_workspace_id: workspace }))
  expect(own).toMatchObject({ link_id: link, views: 6 })
})
