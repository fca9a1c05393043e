/*
 * Runs the board tables, the shared-board function and the restore procedure against a test
 * backend, to check who may do what. All tests share one workspace, where ann inserts the boards,
 * ben is an editor and vic a viewer, while eve stands outside it. Each test makes its own board
 * through openBoard, so no test depends on the rows of another. A refusal shows in one of three
 * ways, as an error, as an empty list or as a row that has not changed, and each check reads the
 * one that fits.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let vic: TestUser
let eve: TestUser
let workspace_id: string

// The backend must be open before users can be made. Promise.all keeps the order of the names, so
// the four variables are filled by position.
beforeAll(async () => {
  // The picture addresses in the link test begin with this URL, so the two must change together.
  const storage = { STORAGE_URL: 'https://store.example/orvane-hub' }
  backend = await openTestBackend({ ...storage, STORAGE_KEY_ID: 'key', STORAGE_SECRET: 'secret' })
  ;[ann, ben, vic, eve] = (await Promise.all(['ann', 'ben', 'vic', 'eve'].map(backend.user))) as [
    TestUser,
    TestUser,
    TestUser,
    TestUser,
  ]
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
  // Eve gets a workspace of her own, so she is refused as an outsider to this one and not as
  // somebody without any.
  await backend.workspace(eve)
})
afterAll(() => backend.close())

/**
 * The first test relies on x being 0: it names 0 as the value before each move and expects it
 * after the refused ones.
 */
const place = { type: 'sticky', x: 0, y: 0, width: 180, height: 140 }

/**
 * The given values come last and so replace the defaults, as the link test does with id and title.
 * A failed insert throws, so no test goes on with half a board.
 */
async function openBoard(values: object = {}) {
  const row = { id: randomUUID(), workspace_id, title: 'Plan', ...values }
  // The board goes in first, since the note refers to it by board_id.
  await ann.client.from('slatewell_boards').insert(row).throwOnError()
  const note = { id: randomUUID(), board_id: row.id, ...place, content: { text: 'One' } }
  await ann.client.from('slatewell_elements').insert(note).throwOnError()
  return { board: row.id, note: note.id }
}
/**
 * Reads with the rights of the user passed in, or of ann if none is, so the result is what that
 * user may see. Sorting by x gives the rows a steady order for comparing.
 */
const elementsOf = async (board: string, { client } = ann) =>
  (
    await client
      .from('slatewell_elements')
      .select('id, x, content')
      .eq('board_id', board)
      .order('x')
  ).data!

it('lets editors draw, and everybody in the workspace look and comment in their own name', async () => {
  const { board, note } = await openBoard()
  // Each call is a change with an id of its own. The before value of 0 still holds when ben moves
  // the note, because the tries of vic and eve must have left it there.
  const moveBy = (who: TestUser, x: number) =>
    who.client.rpc('change_kept_rows', {
      p_list: 'slatewell_elements',
      p_scope: board,
      p_change_id: randomUUID(),
      p_change: { changed: { [note]: { x } }, before: { [note]: { x: 0 } } },
      p_author: who.id,
      p_writer: 'tab',
    })
  expect((await moveBy(vic, 10)).error).toBeTruthy()
  expect((await moveBy(eve, 20)).error).toBeTruthy()
  // The same write, now straight to the table. Its result is not looked at; the next line finds x
  // still at 0, so neither 10 nor 30 got through, and also shows that vic can read the board.
  await vic.client.from('slatewell_elements').update({ x: 30 }).eq('id', note)
  expect(await elementsOf(board, vic)).toMatchObject([{ x: 0 }])
  expect((await moveBy(ben, 40)).error).toBeNull()
  expect(await elementsOf(board)).toMatchObject([{ x: 40 }])
  expect(await elementsOf(board, eve)).toEqual([])

  const comments = (who: TestUser) => who.client.from('slatewell_comments')
  const comment = { id: randomUUID(), board_id: board, x: 1, y: 1, text: 'Why?' }
  // Vic may comment, but not under the id of ann. Eve fails below even with her own id, since the
  // board is not in her workspace.
  expect((await comments(vic).insert({ ...comment, author_id: ann.id })).error).toBeTruthy()
  expect((await comments(eve).insert({ ...comment, author_id: eve.id })).error).toBeTruthy()
  await comments(ann)
    .insert({ ...comment, author_id: ann.id })
    .throwOnError()
  // Selecting the id returns the rows that the update touched. An update that reaches no row gives
  // an empty list and no error, so the list is what has to be checked.
  const settled = await comments(vic).update({ resolved: true }).eq('id', comment.id).select('id')
  expect(settled.data).toEqual([])
  // The database knows the board.
  const replyOf = ({ id }: TestUser) =>
    ({ comment_id: comment.id, text: 'Because', author_id: id }) as never
  const replies = (who: TestUser) => who.client.from('slatewell_comment_replies')
  expect((await replies(eve).insert(replyOf(eve))).error).toBeTruthy()
  await replies(vic).insert(replyOf(vic)).throwOnError()
  // No reply was sent with a board_id, so the value found here was filled in by the database. The
  // single entry also shows that the reply of eve was not stored.
  expect((await replies(ben).select('text, board_id')).data).toEqual([
    { text: 'Because', board_id: board },
  ])
})

/**
 * Sends no sign-in of any user, as a guest would. The body comes back as raw text, so a check can
 * find a word anywhere in the answer.
 */
async function openLink(slug: string | null) {
  const response = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/slatewell-shared-board', {
      method: 'POST',
      body: JSON.stringify({ slug }),
    }),
  )
  return { status: response.status, text: await response.text() }
}

it('shows by link what is drawn, and neither people nor files from elsewhere', async () => {
  // Cutting nine characters drops the first eight digits and the hyphen of the random id. The
  // fixed start makes the end of the slug predictable, while the rest stays unique.
  const id = `3f9a2c1e-${randomUUID().slice(9)}`
  const { board } = await openBoard({ id, title: 'Q3 Planning: Roadmap & Risks!', is_public: true })
  const own = `${workspace_id}/slatewell/images/${board}/a.png`
  // Lies in the same workspace but under another app, so a check of the workspace alone would let
  // it through.
  const payslip = `${workspace_id}/scrivana/payslips/ben.png`
  const image = (path: string) => ({
    ...place,
    board_id: board,
    type: 'image',
    content: { src: `https://store.example/orvane-hub/${path}` },
  })
  await ben.client
    .from('slatewell_elements')
    .insert([image(own), image(payslip)])
    .throwOnError()
  await ann.client
    .from('slatewell_comments')
    .insert({ board_id: board, x: 1, y: 1, text: 'Not for guests', author_id: ann.id })
    .throwOnError()

  const { data } = await ann.client.from('slatewell_boards').select('public_slug').eq('id', id)
  const slug = data![0]!.public_slug
  // The title in small letters, with each run of other characters turned into one hyphen and none
  // left from the final mark, then the first eight characters of the id.
  expect(slug).toBe('q3-planning-roadmap-risks-3f9a2c1e')
  const { status, text } = await openLink(slug)
  expect(status).toBe(200)
  expect(text).toContain('One')
  // The question mark shows that the picture's address is handed out with a query after its path,
  // not as it was stored.
  expect(text).toContain(`${own}?`)
  for (const secret of ['payslip', 'Not for guests', ann.id, ben.id]) {
    expect(text).not.toContain(secret)
  }

  const change = (values: object) =>
    ann.client.from('slatewell_boards').update(values).eq('id', id).throwOnError()
  // The board is still marked public here, so the 404 comes from the date alone. The next change
  // removes the date, so that 404 comes from is_public alone.
  await change({ public_until: '2020-01-01T00:00:00Z' })
  expect((await openLink(slug)).status).toBe(404)
  await change({ public_until: null, is_public: false })
  expect((await openLink(slug)).status).toBe(404)
  // Opened again, it is where people have it in their mails.
  await change({ is_public: true, title: 'Another name' })
  // The title changed in the same update, so this also proves that the slug is not made again from
  // a new title.
  expect((await openLink(slug)).status).toBe(200)
})

it('brings a snapshot back, and keeps what it replaces', async () => {
  const { board, note } = await openBoard()
  const snapshots = ben.client.from('slatewell_snapshots')
  const { data: saved } = await snapshots
    .insert({
      board_id: board,
      name: 'Before lunch',
      snapshot_data: {
        elements: [{ id: note, ...place, board_id: board, content: { text: 'One' } }],
        connectors: [],
      },
    })
    .select('id')
    .single()
    .throwOnError()
  // One element goes and another comes, so a restore has to bring something back and also take
  // something away.
  await ann.client.from('slatewell_elements').delete().eq('id', note).throwOnError()
  const later = { ...place, board_id: board, x: 500, content: { text: 'After lunch' } }
  await ann.client.from('slatewell_elements').insert(later).throwOnError()

  const restore = (who: TestUser, p_snapshot_id: string) =>
    who.client.rpc('slatewell_restore', { p_snapshot_id })
  expect((await restore(vic, saved.id)).error).toBeTruthy()
  // The call answers with the id of a new snapshot, which holds what stood on the board just
  // before. Restoring that one further down undoes the first restore.
  const kept = await restore(ben, saved.id).throwOnError()
  expect(await elementsOf(board)).toMatchObject([{ id: note, content: { text: 'One' } }])
  await restore(ben, kept.data).throwOnError()
  expect(await elementsOf(board)).toMatchObject([{ content: { text: 'After lunch' } }])
})
