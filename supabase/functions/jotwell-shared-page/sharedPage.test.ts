/*
 * Runs the functions behind page links against a test backend, from the request down to the
 * database rows. Ann owns the workspace and Ben edits in it; both are made once and shared by the
 * tests, so each test creates its own pages. Pages and links are written through a user's own
 * client, which puts the access rules to the test, while links are read by requests that carry a
 * token and no sign-in. The tests cover when a link stops working, which files are signed, and
 * what a shared table reveals.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Json } from '#lib/database.generated.ts'
import type { SharedPage } from '#lib/richText/sharedPage.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspaceId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  // Ann makes the workspace and Ben joins as an editor, so a test can compare what two members may
  // do with one page.
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

/**
 * Sends no authorization header, as somebody who has nothing but the link would.
 */
const ask = async (name: string, body: object) => {
  const response = await backend.app.request(`/functions/v1/${name}`, {
    method: 'POST',
    body: JSON.stringify(body),
    headers: { 'content-type': 'application/json' },
  })
  return { status: response.status, answer: await response.json() }
}
const read = async (token: string) => {
  const { status, answer } = await ask('jotwell-shared-page', { token })
  return { status, page: answer as SharedPage }
}

/**
 * The last argument is spread over the row, so a test can set other columns, such as the space.
 */
async function makePage(title: string, content: Json[] = [], by = ann, more = {}) {
  const row = {
    workspace_id: workspaceId,
    title,
    content_tiptap: { type: 'doc', content },
    ...more,
  }
  const { data, error } = await by.client.from('pages').insert(row).select('id').single()
  if (error) throw error
  return data.id
}
/**
 * Inserts as the given user and throws when the database refuses, which lets a test expect a
 * rejection.
 */
async function share(pageId: string, by = ann) {
  const { data, error } = await by.client
    .from('page_links')
    .insert({ page_id: pageId })
    .select('id, token')
    .single()
  if (error) throw error
  return data
}

it('opens one page by its link until it is revoked, thrown away or made private', async () => {
  const pageId = await makePage('Handbook')
  // Ben makes this link to Ann's page. That matters below, where he can no longer see the page.
  const first = await share(pageId, ben)
  expect((await read(first.token)).page.title).toBe('Handbook')
  expect((await read('guessed')).status).toBe(404)

  await ann.client.from('pages').update({ deleted_at: new Date().toISOString() }).eq('id', pageId)
  expect((await read(first.token)).status).toBe(404)
  // The link row was not touched, so restoring the page brings the same token back to life.
  await ann.client.from('pages').update({ deleted_at: null }).eq('id', pageId)
  expect((await read(first.token)).status).toBe(200)

  // Moved below a page that only Ann sees, whatever its own space says.
  const secret = await makePage('Secret', [], ann, { space: 'private' })
  // Only the parent changes. The page is now as private as the one above it, and Ben's link ends
  // with his view of the page.
  await ann.client.from('pages').update({ parent_id: secret }).eq('id', pageId)
  expect((await read(first.token)).status).toBe(404)
  await expect(share(pageId, ben)).rejects.toThrow()

  // The same page opens through a link of Ann's, because she can still see it. So the outcome
  // depends on who made the link as well as on the page.
  const own = await share(pageId)
  expect((await read(own.token)).status).toBe(200)
  // Ben's own first link still exists, yet he is not shown it either, as it belongs to a page that
  // is hidden from him.
  expect((await ben.client.from('page_links').select()).data).toEqual([])
  await ann.client.from('page_links').delete().eq('id', own.id)
  expect((await read(own.token)).status).toBe(404)
})

it('ends the links of private pages whose owner has left the workspace', async () => {
  const dan = await backend.user('dan')
  const member = { workspace_id: workspaceId, user_id: dan.id }
  // Dan is added and removed with the service client, so the test does not depend on what members
  // may do to each other.
  await backend.service.from('workspace_members').insert({ ...member, role: 'editor' })
  const { token } = await share(await makePage('Plans', [], dan, { space: 'private' }), dan)
  expect((await read(token)).status).toBe(200)
  // Neither the page nor the link is changed here; the missing membership alone must end the link.
  await backend.service.from('workspace_members').delete().match(member)
  expect((await read(token)).status).toBe(404)
})

it('signs only the files that the page shows, and none that has rules of its own', async () => {
  // Builds a key in the order workspace, app, file, which is what the function is asked to sign.
  const path = (app: string, key: string, owner = workspaceId) => `${owner}/${app}/${key}`
  const image = (app: string, key: string, owner = workspaceId) => ({
    type: 'image',
    attrs: { 'data-s3-workspace': owner, 'data-s3-app': app, 'data-s3-key': key },
  })
  // A workspace id that belongs to no page here, for a picture that claims to come from elsewhere.
  const elsewhere = crypto.randomUUID()
  // An address on another host: the file is recognised by the path at its end, and the new address
  // is signed for that path.
  const url = `http://old.example/storage/v1/s3/orvane-hub/${path('jotwell', 'attachments/a.pdf')}`
  const pageId = await makePage('Pictures', [
    image('editor/images', '1-a.png'),
    { type: 'file', attrs: { url } },
    image('sharewick', 'company/deed.pdf'),
    image('editor/images', '1-a.png', elsewhere),
    image('jotwell', '../sharewick/company/deed.pdf'),
  ])
  const { token } = await share(pageId)
  const shown = [path('editor/images', '1-a.png'), path('jotwell', 'attachments/a.pdf')]
  // The first of these is not on the page at all. The other three are on it, but lie in an app
  // with its own rules, in another workspace, or behind a path that climbs out of its app.
  const others = [
    path('editor/images', '2-other.png'),
    path('sharewick', 'company/deed.pdf'),
    path('editor/images', '1-a.png', elsewhere),
    path('jotwell', '../sharewick/company/deed.pdf'),
  ]
  const { answer } = await ask('jotwell-public-asset', { token, keys: [...shown, ...others] })
  const { items } = answer as { items: { key: string; signedUrl?: string; error?: string }[] }
  // Items come back in the order of the keys asked for, so the signed ones must equal the shown
  // list exactly.
  expect(items.filter(({ signedUrl }) => signedUrl).map(({ key }) => key)).toEqual(shown)
  expect(new URL(items[0]!.signedUrl!).searchParams.get('X-Amz-Expires')).toBe('300')
  // 9000 seconds is over the limit of 300, and the request is refused instead of being shortened.
  const longer = { token, keys: shown, expiresIn: 9000 }
  expect((await ask('jotwell-public-asset', longer)).status).toBe(400)
})

it('shows a table as its view does, without hidden columns or tables of other pages', async () => {
  const db = ann.client
  const addTable = async (pageId: string, name: string) =>
    (await db.from('databases').insert({ page_id: pageId, name }).select('id').single()).data!.id
  const pageId = await makePage('Hiring')
  const tableId = await addTable(pageId, 'Candidates')
  // This table hangs on another page, so it must stay out even though the shared page embeds it.
  const otherId = await addTable(await makePage('Salaries'), 'Bands')
  const column = (name: string, type: string, position: number, more = {}) => ({
    id: crypto.randomUUID(),
    database_id: tableId,
    name,
    type,
    position,
    is_title: false,
    options: {},
    ...more,
  })
  const title = column('Name', 'title', 0, { is_title: true })
  const score = column('Score', 'number', 1)
  const notes = column('Notes', 'text', 2)
  // Its target is the table of the other page, so the column has to disappear although the view
  // does not hide it.
  const band = column('Band', 'relation', 3, { options: { relatedDatabaseId: otherId } })
  await db.from('database_properties').insert([title, score, notes, band])
  const row = (name: string, points: number) => ({
    database_id: tableId,
    data: { [title.id]: name, [score.id]: points, [notes.id]: 'confidential' },
  })
  await db.from('database_rows').insert([row('Lin', 4), row('Omar', 9), row('Eve', 1)])
  // Keeps scores above 2: Lin with 4 and Omar with 9 pass, Eve with 1 does not.
  const filter = {
    id: 'root',
    operator: 'and',
    filters: [{ id: 'a', propertyId: score.id, operator: 'greater_than', value: 2 }],
  }
  // The view has the id of its table, which is how the function finds the view to show.
  const { error } = await db.from('database_views').insert({
    id: tableId,
    database_id: tableId,
    filter,
    sorts: [{ propertyId: score.id, direction: 'desc' }],
    hidden_property_ids: [notes.id],
  })
  expect(error).toBeNull()
  const table = (databaseId: string) => ({ type: 'inlineDatabase', attrs: { databaseId } })
  const document = { type: 'doc', content: [table(tableId), table(otherId)] }
  await db.from('pages').update({ content_tiptap: document }).eq('id', pageId)

  const { token } = await share(pageId)
  const { page } = await read(token)
  // Sorted by falling score, Omar stands before Lin although he was inserted after him. Notes is
  // hidden by the view, and Band and the second table draw on the other page.
  expect(page.tables).toEqual({
    [tableId]: {
      name: 'Candidates',
      columns: [
        { name: 'Name', isNumber: false },
        { name: 'Score', isNumber: true },
      ],
      rows: [
        ['Omar', '9'],
        ['Lin', '4'],
      ],
      rowCount: 2,
    },
  })

  // All rows count, however many there are, and the best of them may stand last.
  const more = Array.from({ length: 6000 }, (_, n) => ({ ...row(`No. ${n}`, 3), position: n + 1 }))
  // Zoe has the best score and the last position, so she comes first only if the rows are read to
  // the end before sorting.
  more.push({ ...row('Zoe', 10), position: 9000 })
  for (const part of [more.slice(0, 3000), more.slice(3000)]) {
    expect((await db.from('database_rows').insert(part)).error).toBeNull()
  }
  const { tables } = (await read(token)).page
  // 6000 new rows with 3 points, Zoe, Omar and Lin make 6003; Eve is still filtered out. That is
  // more than one read of 5000 brings.
  expect([tables[tableId]!.rowCount, tables[tableId]!.rows[0]]).toEqual([6003, ['Zoe', '10']])
})
