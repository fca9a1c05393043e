/*
 * Checks, against a test backend, who may read, change, comment on, restore and share a deck. Four
 * signed-in people share one setup: an owner, an editor, a viewer and a stranger, and each test
 * opens decks of its own in the owner's workspace. Requests go through each person's own client,
 * so the database's rules decide; the service client appears only where a test looks at or
 * prepares the backend's own tables. Shared links are tested through the backend's HTTP functions,
 * since their readers have no account.
 */
import { randomUUID } from 'node:crypto'
import { globSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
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
let folder: string

beforeAll(async () => {
  // Picture addresses in the tests below start with this same address, which is what marks them as
  // files of the store.
  const storage = { STORAGE_URL: 'https://store.example/orvane-hub' }
  backend = await openTestBackend({ ...storage, STORAGE_KEY_ID: 'key', STORAGE_SECRET: 'secret' })
  // Mails are files there while no server is set.
  folder = await mkdtemp(join(tmpdir(), 'decks-'))
  // The test of the personal link reads its code from a mail in this folder.
  backend.context.folder = folder
  ;[ann, ben, vic, eve] = (await Promise.all(['ann', 'ben', 'vic', 'eve'].map(backend.user))) as [
    TestUser,
    TestUser,
    TestUser,
    TestUser,
  ]
  // Ann owns the workspace, Ben edits and Vic only views. The tests rely on these three roles.
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
  // Eve has a workspace too, so what refuses her is that she isn't a member of this one, not that
  // she has none.
  await backend.workspace(eve)
})
afterAll(async () => {
  await backend.close()
  await rm(folder, { recursive: true })
})

/**
 * Spread first into an element, so that a test can override single fields, as with `x` or
 * `rotation` further down.
 */
const place = { x: 0, y: 0, width: 100, height: 50, rotation: 0, locked: false, style: {} }
const text = (id: string, words: string) => ({
  ...place,
  id,
  type: 'text',
  content: { text: words },
})

/**
 * Ann inserts both rows with her own rights. The notes are there to be looked for later: a
 * restored version must have them, and a shared link must not.
 */
async function openDeck(elements: object[] = [text('a', 'One'), text('b', 'Two')]) {
  const deck = { id: randomUUID(), workspace_id, title: 'Results' }
  await ann.client.from('deckora_presentations').insert(deck).throwOnError()
  const slide = { id: randomUUID(), presentation_id: deck.id, elements, notes: 'Only for me' }
  await ann.client
    .from('deckora_slides')
    .insert(slide as never)
    .throwOnError()
  return { deck: deck.id, slide: slide.id }
}
/**
 * Sends changed fields together with the values the writer saw before. The answer is returned and
 * not thrown, so that a test can look at its `error`; a fresh change id keeps each call a change
 * of its own.
 */
const change = (who: TestUser, deck: string, slide: string, fields: object, before: object) =>
  who.client.rpc('change_kept_rows', {
    p_list: 'deckora_slides',
    p_scope: deck,
    p_change_id: randomUUID(),
    p_change: { changed: { [slide]: fields }, before: { [slide]: before } } as never,
    p_author: who.id,
    p_writer: 'tab',
  })
/**
 * Reads as Ann unless somebody else is given, so the same question can show what another person is
 * allowed to see.
 */
const slidesOf = async (deck: string, { client } = ann) =>
  (await client.from('deckora_slides').select().eq('presentation_id', deck).order('position')).data!

it('brings together what two people do on one slide, and lets nobody else in', async () => {
  const { deck, slide } = await openDeck()
  // The paths name an element by its id, not by its place in the list: `elements.a.x` is the `x`
  // of element `a`.
  const [moved, written] = ['elements.a.x', 'elements.a.content.text']
  expect((await change(ann, deck, slide, { [moved]: 40 }, { [moved]: 0 })).error).toBeNull()
  expect(
    (await change(ben, deck, slide, { [written]: 'Once' }, { [written]: 'One' })).error,
  ).toBeNull()
  // Vic may read the slide and Eve may not, but neither may write. Their `before` is 40, the value
  // that stands there by now, so the refusal can't come from an outdated value.
  for (const who of [vic, eve]) {
    expect((await change(who, deck, slide, { [moved]: 90 }, { [moved]: 40 })).error).toBeTruthy()
  }
  // Both changes survived: `x` is 40 from Ann and the text is "Once" from Ben, though neither sent
  // the other's field. The refused 90 left no trace.
  expect(await slidesOf(deck, vic)).toMatchObject([
    { elements: [{ id: 'a', x: 40, content: { text: 'Once' } }, { id: 'b' }] },
  ])
  // A stranger's read isn't an error; it just finds no rows.
  expect(await slidesOf(deck, eve)).toEqual([])
  // Nor does an editor carry it off to a deck that colleagues can't open.
  const own = { id: randomUUID(), workspace_id: await backend.workspace(ben), title: 'Mine' }
  await ben.client.from('deckora_presentations').insert(own).throwOnError()
  const move = (presentation_id: string) =>
    ben.client.from('deckora_slides').update({ presentation_id }).eq('id', slide)
  // 42501 is the code of Postgres for insufficient privilege. Ben may write in both decks, so it
  // is the move between workspaces that is refused.
  expect((await move(own.id)).error?.code).toBe('42501')
  expect(await slidesOf(deck)).toHaveLength(1)
  const { deck: next } = await openDeck()
  // Within one workspace the same move goes through. The new deck came with a slide of its own,
  // which makes two.
  await move(next).throwOnError()
  expect(await slidesOf(next)).toHaveLength(2)
})

it('lets everybody comment in their own name, and nobody rewrite a colleague', async () => {
  const { deck, slide } = await openDeck()
  const comments = (who: TestUser) => who.client.from('deckora_comments')
  const comment = { presentation_id: deck, slide_id: slide, content: 'Why?' }
  // Vic may comment, as the insert two steps on shows, but not under Ann's id.
  expect((await comments(vic).insert({ ...comment, user_id: ann.id })).error).toBeTruthy()
  expect((await comments(eve).insert(comment)).error).toBeTruthy()
  const { data: own } = await comments(vic).insert(comment).select('id').single().throwOnError()
  // An editor who rewrites the words gets an error, while his delete merely touches no rows. That
  // silent case is why `useDeckComments` checks the ids that come back.
  expect((await comments(ben).update({ content: 'Because' }).eq('id', own.id)).error).toBeTruthy()
  expect((await comments(ben).delete().eq('id', own.id).select('id')).data).toEqual([])
  // Resolving is open to colleagues, although the words are not.
  expect(
    (await comments(ben).update({ resolved: true }).eq('id', own.id).select('id')).data,
  ).toHaveLength(1)
  // A slide that was deleted comes back with what was said about it.
  await ann.client.from('deckora_slides').delete().eq('id', slide).throwOnError()
  // The comment has to outlive its slide; if it went along, there would be nothing left to show
  // once the slide is put back.
  expect((await comments(vic).select('id').eq('presentation_id', deck)).data).toHaveLength(1)
})

it('brings a version back, and keeps what it replaces', async () => {
  const { deck, slide } = await openDeck()
  const save = (who: TestUser, p_label = '') =>
    who.client.rpc('deckora_save_version', { p_presentation_id: deck, p_label })
  // Neither a viewer nor a stranger can save a version, and their attempts use up no number: Ben's
  // is still the first.
  expect((await save(vic)).error).toBeTruthy()
  expect((await save(eve)).error).toBeTruthy()
  const { data: first } = await save(ben).throwOnError()
  expect(first).toMatchObject({ version_number: 1, label: 'Version 1' })
  // The deck now differs both ways: the saved slide is gone and another has come. A restore has to
  // bring back the one and take away the other.
  await ann.client.from('deckora_slides').delete().eq('id', slide).throwOnError()
  const later = { presentation_id: deck, elements: [text('c', 'Later')], position: 3 }
  await ann.client
    .from('deckora_slides')
    .insert(later as never)
    .throwOnError()
  const restore = (who: TestUser, p_version_id: string) =>
    who.client.rpc('deckora_restore', { p_version_id })
  const { id } = first as { id: string }
  expect((await restore(vic, id)).error).toBeTruthy()
  // Restoring returns the id of a version that holds what was replaced, so that the restore can
  // itself be undone.
  const kept = await restore(ben, id).throwOnError()
  // The slide returns under its old id and with its notes, not as a copy.
  expect(await slidesOf(deck)).toMatchObject([{ id: slide, notes: 'Only for me' }])
  // Going back to the kept version shows the slide with element `c` again.
  await restore(ben, kept.data).throwOnError()
  expect(await slidesOf(deck)).toMatchObject([{ elements: [{ id: 'c' }] }])
})

it('takes no element that would stop every page that shows it', async () => {
  const { deck } = await openDeck()
  const whole = text('a', 'One')
  const group = { ...whole, type: 'group' }
  for (const broken of [
    null,
    { ...whole, style: null },
    { ...group, content: { children: [5] } },
  ]) {
    // A sound element stands beside the broken one, and Ben may insert slides here. So one bad
    // element, even a bad child inside a group, is enough to refuse the whole row.
    const slide = { presentation_id: deck, elements: [whole, broken] } as never
    expect((await ben.client.from('deckora_slides').insert(slide)).error).toBeTruthy()
  }
})

/**
 * Hands the request straight to the app, without a network. The body comes back as raw text, so
 * that a test can search all of it, whatever field a leak would sit in.
 */
async function openLink(body: object, session?: string) {
  const response = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/deckora-shared-deck', {
      method: 'POST',
      headers: session ? { authorization: `Bearer ${session}` } : {},
      body: JSON.stringify(body),
    }),
  )
  return { status: response.status, text: await response.text() }
}

it('shows by link what stands on the slides: no notes, no names, and no files from elsewhere', async () => {
  const image = (id: string, path: string) => ({
    ...place,
    id,
    type: 'image',
    content: { src: `https://store.example/orvane-hub/${workspace_id}/${path}` },
  })
  const { deck } = await openDeck([text('a', 'Hello')])
  // The path contains the deck's id, so the deck has to exist first; its elements are replaced
  // further down.
  const own = `deckora/images/${deck}/a.png`
  const group = {
    ...place,
    id: 'g',
    type: 'group',
    content: { children: [image('p', own), image('q', 'scrivana/payslips/ben.png')] },
  }
  // An address outside the store. If it were passed on, opening the link would tell that host who
  // is looking.
  const who = { ...place, id: 'w', type: 'image', content: { src: 'https://evil.example/who.png' } }
  const aside = { ...text('x', 'Put aside'), x: 1920 }
  // Turned by a quarter, the group's right side lies above the slide.
  const turned = {
    ...place,
    ...{ id: 't', type: 'group', width: 800, rotation: -90 },
    content: {
      children: [text('y', 'Seen'), { ...text('z', 'Put above'), x: 700 }],
      dataSource: { type: 'list', items: [{ label: 'Not drawn' }] },
    },
  }
  await ann.client
    .from('deckora_slides')
    .update({ elements: [text('a', 'Hello'), group, who, aside, turned] } as never)
    .eq('presentation_id', deck)
  const shares = (person: TestUser) => person.client.from('deckora_shares')
  const share = { presentation_id: deck } as never
  // A viewer can neither create a link nor, below, see the one that Ben made.
  expect((await shares(vic).insert(share)).error).toBeTruthy()
  const { data: link } = await shares(ben).insert(share).select().single().throwOnError()
  expect((await shares(vic).select('id')).data).toEqual([])
  // One at a time, or nobody knows which are open.
  expect((await shares(ann).insert(share)).error).toBeTruthy()
  // No session is sent: a link that names no person opens by its token alone.
  const { status, text: shown } = await openLink({ token: link.token })
  expect(status).toBe(200)
  expect(shown).toContain('Hello')
  // The group turns about its middle, (400, 25). "Seen" has its middle at x 50, 350 to the left,
  // and lands at y 375, on the slide. "Put above" has its middle at x 750, 350 to the right, and
  // lands at y -325, out of sight.
  expect(shown).toContain('Seen')
  // The question mark demands that a query follows the path, so the bare stored address wouldn't
  // pass.
  expect(shown).toContain(`${own}?`)
  const notes = ['Only for me', 'Put aside', 'Put above', 'Not drawn']
  // "payslip" stands for the second picture of the group: it lies in the same workspace, but not
  // in the deck's folder.
  for (const secret of [...notes, 'payslip', 'evil.example', ann.id, ben.id]) {
    expect(shown).not.toContain(secret)
  }
  // A link that ran out answers 410 while its row exists, and 404 once the row is deleted.
  await shares(ben).update({ expires_at: '2020-01-01T00:00:00Z' }).eq('id', link.id).throwOnError()
  expect((await openLink({ token: link.token })).status).toBe(410)
  await shares(ben).delete().eq('id', link.id).throwOnError()
  expect((await openLink({ token: link.token })).status).toBe(404)
})

it('opens for one person once they proved their address, who may then comment', async () => {
  const { deck, slide } = await openDeck()
  const email = 'kim@customer.example'
  const share = { presentation_id: deck, email, permission: 'comment' } as never
  const { data: link } = await ann.client
    .from('deckora_shares')
    .insert(share)
    .select()
    .single()
    .throwOnError()
  const { token } = link
  const comment = { slideId: slide, content: 'Looks good' }
  // The token of a personal link isn't enough, neither to look nor to comment.
  expect((await openLink({ token })).status).toBe(401)
  expect((await openLink({ token, comment })).status).toBe(401)
  const call = (name: string, body: object) =>
    backend.app.fetch(
      new Request(`http://backend.test/functions/v1/${name}`, {
        method: 'POST',
        body: JSON.stringify(body),
      }),
    )
  await call('deckora-deck-code', { token, email })
  // The mail may be written after the answer has come. Until then no file is found and the read
  // throws, which makes `waitFor` try again. The code is the six digits that fill an HTML element.
  const code = await vi.waitFor(() => {
    const [mail] = globSync(join(folder, 'mail/*.html'))
    return />(\d{6})</.exec(readFileSync(mail!, 'utf8'))![1]!
  })
  // Token, address and code together are exchanged for a session, which the next request carries.
  const { sessionToken } = (await (
    await call('deckora-deck-session', { token, email, code })
  ).json()) as { sessionToken: string }
  expect((await openLink({ token, comment }, sessionToken)).status).toBe(200)
  // The comment is signed with the proven address and has no user id, since its author has no
  // account.
  const { data } = await ann.client.from('deckora_comments').select().eq('presentation_id', deck)
  expect(data).toMatchObject([{ author_email: email, user_id: null, content: 'Looks good' }])
})

it('keeps the pictures of a template apart from the deck that it was made of', async () => {
  const id = randomUUID()
  const path = `${workspace_id}/deckora/images/${id}/a.png`
  const may = async (who: TestUser) =>
    (await who.client.rpc('may_use_files', { p_paths: [path], p_write: false })).data
  // The path lies in a folder named by an id that no template has yet, so even Ben can't use it.
  expect(await may(ben)).toBe(false)
  const src = `https://store.example/orvane-hub/${path}`
  const slides = [{ elements: [{ ...place, id: 'a', type: 'image', content: { src } }] }]
  const templates = ben.client.from('deckora_user_templates')
  await templates.insert({ id, name: 'Ours', theme: {}, slides }).throwOnError()
  // Once the template exists, its maker may use the file. Ann may not, though she owns the
  // workspace.
  expect([await may(ben), await may(ann)]).toEqual([true, false])
  // No real file was uploaded, so its record is put in by hand. Deleting the template must then
  // leave a job that names this very path.
  await backend.service.from('stored_uploads').insert({ path, size: 1 }).throwOnError()
  await templates.delete().eq('id', id).throwOnError()
  const { data: work } = await backend.service.from('due_work').select('kind, payload')
  expect(work).toContainEqual({ kind: 'deckora-remove-files', payload: { paths: [path] } })
})
