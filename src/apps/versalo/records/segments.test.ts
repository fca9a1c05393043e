/*
 * Tests the database side of files, segments, memory, glossary and reviews through a running test
 * backend, as two members of one workspace. The helpers bring in a file in the steps the database
 * asks for (begin, add units, open) and then change its segments. Backend and workspace are shared
 * by all tests and nothing is cleared in between, so the memory grows from test to test. The order
 * therefore matters, and a new test does best with words or a language of its own.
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
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspaceId = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

/**
 * The client hands errors back instead of throwing. Thrown here, they stop a test whose set-up
 * failed and let `rejects.toThrow` look at the message. The `never` lets a result fit wherever it
 * is used.
 */
const call = async (who: TestUser, name: string, args: object) => {
  const { data, error } = await who.client.rpc(name as never, args as never)
  if (error) throw new Error(error.message)
  return data as never
}

async function newProject(target_languages: string[]): Promise<string> {
  const project = { workspace_id: workspaceId, name: 'Shop', source_language: 'en' }
  const { data } = await ann.client
    .from('versalo_projects')
    .insert({ ...project, target_languages })
    .select()
    .single()
    .throwOnError()
  return data.id
}

/** A file with these texts, and the translation that people work on. */
async function fileWith(
  texts: string[],
  languages = ['de'],
  more: object[] = [],
  former?: { projectId: string; fileId: string },
) {
  // With `former` the file goes into the project of the old one, under another path, as its next
  // version.
  const projectId = former?.projectId ?? (await newProject(languages))
  const fileId = await call(ann, 'versalo_begin_file', {
    p_project_id: projectId,
    p_languages: languages,
    p_file: {
      name: 'a',
      original_name: 'a.json',
      file_type: 'text',
      file_size: 10,
      storage_path: `${projectId}/${former ? 'b' : 'a'}.json`,
      source_language: 'en',
    },
  })
  // Numbers start at 1. What `more` has for a text is spread last, so it can add fields or replace
  // these; a missing entry adds nothing.
  const units = texts.map((source, i) => ({
    number: i + 1,
    source,
    words: source.split(' ').length,
    chars: source.length,
    ...more[i],
  }))
  await call(ann, 'versalo_add_units', { p_file_id: fileId, p_units: units })
  // Nobody sees half a file, and what is sent twice counts once.
  expect((await ben.client.from('versalo_files').select().eq('id', fileId)).data).toEqual([])
  await call(ann, 'versalo_add_units', { p_file_id: fileId, p_units: units })
  // Counts one segment for each text and language: two texts in `de` and `fr` make 4, even though
  // the units were sent twice.
  await call(ann, 'versalo_open_file', {
    p_file_id: fileId,
    p_count: texts.length * languages.length,
    p_former_id: former?.fileId,
  })
  const { data } = await ann.client
    .from('versalo_translations')
    .select()
    .eq('file_id', fileId)
    .throwOnError()
  // `id` is the translation into the first language; the others have to be looked up.
  return {
    projectId,
    fileId: fileId as string,
    id: data.find(({ language }) => language === languages[0])!.id,
  }
}

/**
 * Sorted by number, since the tests take segments apart by their position.
 */
const segmentsOf = async (id: string) =>
  (
    await ann.client
      .from('versalo_segments')
      .select('id, target_text, status, review_status')
      .eq('translation_id', id)
      .order('segment_number')
      .throwOnError()
  ).data

/**
 * `changed` maps segment ids to their new fields, and each call is a change with its own id.
 * `more` carries what goes beside it, such as `is_undo` or the `before` that the author saw.
 */
const change = (who: TestUser, scope: string, changed: object, more: object = {}) =>
  call(who, 'change_kept_rows', {
    p_list: 'versalo_segments',
    p_scope: scope,
    p_change_id: randomUUID(),
    p_change: { changed, ...more },
    p_author: who.id,
  })

/**
 * Covers the whole workspace in all languages, so it also holds what earlier tests confirmed.
 */
const memory = async () =>
  (
    await ann.client
      .from('versalo_translation_memory')
      .select('source_text, target_text')
      .eq('workspace_id', workspaceId)
      .order('target_text')
      .throwOnError()
  ).data

// Has to stay the first test: it compares the whole memory and the figures of the day, to which
// later tests add.
it('counts along, remembers what is confirmed, and takes out what is corrected', async () => {
  const { id } = await fileWith(['Open the file', 'Close'])
  const [first] = await segmentsOf(id)
  const write = (fields: object) => change(ann, id, { [first!.id]: fields })
  await write({ target_text: 'Öfne die Datei', status: 'draft' })
  await write({ status: 'confirmed' })
  expect(await memory()).toEqual([{ source_text: 'Open the file', target_text: 'Öfne die Datei' }])
  // Other words aren't confirmed by what was said of the old ones.
  await write({ target_text: 'Öffne die Datei' })
  // Only the text was sent, yet the status fell from confirmed to translated.
  expect((await segmentsOf(id))[0]).toMatchObject({ status: 'translated' })
  await write({ status: 'confirmed' })
  // The misspelt pair is replaced, not joined by the right one.
  expect(await memory()).toEqual([{ source_text: 'Open the file', target_text: 'Öffne die Datei' }])
  await write({ status: 'locked' })
  await expect(write({ target_text: 'x' })).rejects.toThrow('locked')

  const { data: counts } = await ann.client
    .from('versalo_translations')
    .select('untranslated, draft, translated, confirmed, locked, untranslated_words, locked_words')
    .eq('id', id)
    .single()
  // "Close" is the one untranslated word, and "Open the file" gives the three locked ones.
  expect(counts).toEqual({
    untranslated: 1,
    draft: 0,
    translated: 0,
    confirmed: 0,
    locked: 1,
    untranslated_words: 1,
    locked_words: 3,
  })
  // One segment was translated today, however often it was corrected.
  const { data: day } = await ann.client
    .from('versalo_daily_figures')
    .select('confirmed, translated, tm_added')
  // The segment counts once as confirmed and translated, while `tm_added` is 2 because each of the
  // two confirmations brought a new pair.
  expect(day).toEqual([{ confirmed: 1, translated: 1, tm_added: 2 }])

  const { data: revisions } = await ann.client
    .from('versalo_segment_revisions')
    .select('previous_text, new_text')
    .eq('segment_id', first!.id)
    .order('created_at')
  // Five changes went through, but the three that touched only the status left no revision.
  expect(revisions).toEqual([
    { previous_text: '', new_text: 'Öfne die Datei' },
    { previous_text: 'Öfne die Datei', new_text: 'Öffne die Datei' },
  ])
})

it('forgets a confirmation that is taken back', async () => {
  const { id } = await fileWith(['Quit'])
  const [segment] = await segmentsOf(id)
  // Looks at "Quit" alone, as the memory still holds the pair of the test before.
  const pairs = async () =>
    (await memory())?.filter(({ source_text }) => source_text === 'Quit').length
  await change(ann, id, { [segment!.id]: { target_text: 'Quitt', status: 'confirmed' } })
  expect(await pairs()).toBe(1)
  // `is_undo` marks the change as one that takes back the confirmation, and the pair goes with it.
  await change(ann, id, { [segment!.id]: { status: 'draft' } }, { is_undo: true })
  expect(await pairs()).toBe(0)
})

it('fills in what the memory knows, as a proposal where the words may mean something else', async () => {
  // The third one says the same but has `before`, so its surroundings differ from those of the
  // first.
  const { id } = await fileWith(['Shut', 'Shut', 'Shut'], ['de'], [{}, {}, { before: 'door' }])
  const [first] = await segmentsOf(id)
  await change(ann, id, { [first!.id]: { target_text: 'Schließen', status: 'confirmed' } })
  // Fills the second and the third. The second matches in its surroundings too and becomes
  // translated; the third becomes only a draft.
  expect(await call(ben, 'versalo_fill_known', { p_translation_id: id })).toBe(2)
  expect((await segmentsOf(id))?.map(({ status }) => status)).toEqual([
    'confirmed',
    'translated',
    'draft',
  ])
})

it('takes nothing that only a model wrote for read, and no own work for known', async () => {
  const { id } = await fileWith(['Share register', 'Cap table'])
  const known = () => call(ann, 'versalo_known_segments', { p_translation_id: id })
  const place = { p_workspace_id: workspaceId, p_from: 'en', p_to: 'de' }
  const p_pairs = [{ source: 'Share register', target: 'Aktienbuch' }]
  // Puts in a pair through the service, without anybody confirming it. That is why the segment
  // filled from it below is a draft.
  await backend.service.rpc('remember_translations', { ...place, p_pairs }).throwOnError()
  await call(ann, 'versalo_fill_known', { p_translation_id: id })
  const [first, second] = await segmentsOf(id)
  expect(first).toMatchObject({ target_text: 'Aktienbuch', status: 'draft' })
  await change(ann, id, { [second!.id]: { target_text: 'Beteiligungen', status: 'confirmed' } })
  // Only the segment filled from the memory counts as known. The second has its pair in the memory
  // too, but from Ann's own work in this very file.
  expect(await known()).toEqual([first!.id])
  // Differs from "Cap table" in a capital and a space at the end, and is still recognised.
  const other = await fileWith(['Cap Table '])
  expect(await call(ann, 'versalo_known_segments', { p_translation_id: other.id })).toHaveLength(1)

  // A term that came later asks the model again, and a confirmed pair stays.
  const recall = async () =>
    (
      await backend.service
        .rpc('recall_translations', { ...place, p_texts: ['Share register', 'Cap table'] })
        .throwOnError()
    ).data
  expect(await recall()).toHaveLength(2)
  await ann.client
    .from('versalo_glossary_terms')
    .insert(
      ['register', 'table'].map((source_term) => ({
        workspace_id: workspaceId,
        source_term,
        target_term: 'Register',
        source_language: 'en',
        target_language: 'de',
      })),
    )
    .throwOnError()
  // Both texts contain one of the new terms. The pair from the model is no longer recalled, while
  // the one that Ann confirmed is.
  expect(await recall()).toEqual([{ source: 'Cap table', target: 'Beteiligungen' }])
})

it('goes on in a newer version of a file, and in more languages', async () => {
  // Three segments for three fates in the next version: "Save" stays as it is, "Open" gets another
  // wording, and "Quit" is dropped.
  const old = await fileWith(['Save', 'Open', 'Quit'], ['de'], [{}, { before: 'menu' }, {}])
  const [save, open, quit] = await segmentsOf(old.id)
  await change(ann, old.id, { [save!.id]: { target_text: 'Speichern', status: 'confirmed' } })
  await change(ann, old.id, { [open!.id]: { target_text: 'Öffnen', status: 'translated' } })
  await change(ann, old.id, { [quit!.id]: { target_text: 'Beenden', status: 'translated' } })
  await call(ben, 'versalo_review', {
    p_segment_id: save!.id,
    p_text: 'Speichern',
    p_verdict: 'approved',
    p_comment: 'Short and good',
  })
  const sent = { translation_id: old.id, format: 'xliff12' }
  await ann.client.from('versalo_exports').insert(sent).throwOnError()
  // Called twice below, for the upload that is opened and for one that breaks off, both with the
  // same path.
  const begin = () =>
    call(ann, 'versalo_begin_file', {
      p_project_id: old.projectId,
      p_languages: ['de'],
      p_file: {
        name: 'a',
        original_name: 'a.json',
        file_type: 'text',
        file_size: 10,
        storage_path: `${old.projectId}/b.json`,
        source_language: 'en',
      },
    })
  const p_file_id = await begin()
  const unit = (number: number, source: string, more: object = {}) => ({
    number,
    source,
    words: 1,
    chars: 1,
    only: 'de',
    ...more,
  })
  // The first unit is new and has no former one. The second follows "Open" with changed words, and
  // the third follows "Save", which has moved from place 1 to 3.
  const p_units = [
    unit(1, 'New'),
    unit(2, 'Open file', { former: open!.id, percent: 44 }),
    unit(3, 'Save', { former: save!.id }),
  ]
  await call(ann, 'versalo_add_units', { p_file_id, p_units })
  const { data: ages } = await backend.service
    .from('versalo_segments')
    .select('updated_at')
    .or(`id.eq.${save!.id},former_id.eq.${save!.id}`)
    .throwOnError()
  // The copy carries the same time as the segment it came from, so being brought over doesn't
  // count as a change.
  expect(ages[0]).toEqual(ages[1])
  // Somebody still worked in the former one.
  await change(ben, old.id, { [save!.id]: { target_text: 'Sichern', status: 'draft' } })
  // Made after the units were added and before the file is opened: the copies are out of date by
  // now, and opening has to bring these edits along.
  await change(ben, old.id, { [open!.id]: { target_text: 'Aufmachen', status: 'translated' } })
  // A first try broke off half way.
  await call(ann, 'versalo_add_units', {
    p_file_id: await begin(),
    p_units: [unit(1, 'Quit', { former: quit!.id })],
  })
  const opening = { p_file_id, p_count: 3 }
  // The version to be replaced must still be there. An unknown id stands for one that somebody
  // else replaced or deleted, and the refusal leaves the upload as it was, so the next call can
  // open it.
  await expect(
    call(ann, 'versalo_open_file', { ...opening, p_former_id: randomUUID() }),
  ).rejects.toThrow('replaced or deleted')
  await call(ann, 'versalo_open_file', { ...opening, p_former_id: old.fileId })
  const { data: files } = await ben.client
    .from('versalo_files')
    .select('id, versalo_translations(id, untranslated, draft)')
    .eq('project_id', old.projectId)
    .throwOnError()
  // Just one file is left to see: the former one has given way, and the upload that broke off
  // doesn't show.
  expect(files).toMatchObject([
    { id: p_file_id, versalo_translations: [{ untranslated: 1, draft: 2 }] },
  ])
  const id = files![0]!.versalo_translations[0]!.id
  // "Aufmachen" was translated but comes over as a draft, because the source now reads "Open
  // file". "Sichern" is the draft that Ben left, not the confirmed "Speichern" that was copied
  // first.
  expect(await segmentsOf(id)).toMatchObject([
    { target_text: '', status: 'untranslated' },
    { target_text: 'Aufmachen', status: 'draft' },
    { target_text: 'Sichern', status: 'draft' },
  ])
  // What was said and written there is told here.
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  // Ben's remark was made on the old segment and now hangs on the new one for "Save". It is due
  // work that brings it over, so that has to run first.
  const { data: said } = await ben.client
    .from('versalo_segment_comments')
    .select('comment_text, versalo_segments(source_text)')
    .eq('translation_id', id)
    .throwOnError()
  expect(said).toEqual([
    { comment_text: 'Short and good', versalo_segments: { source_text: 'Save' } },
  ])
  // The file that went out before is still on its way.
  const { data: exports } = await ben.client.from('versalo_exports').select().throwOnError()
  // The row was added for the old translation and now points to the new one.
  expect(exports).toMatchObject([{ translation_id: id, format: 'xliff12' }])
  // "Quit" may be back in the next version.
  const { data: kept } = await ann.client
    .from('versalo_translation_memory')
    .select('target_text')
    .eq('workspace_id', workspaceId)
    .eq('source_text', 'Quit')
  // "Beenden" was never confirmed and is remembered because its segment has no successor. A single
  // row is expected, which relies on the earlier test having taken its own "Quit" pair out again.
  expect(kept).toEqual([{ target_text: 'Beenden' }])

  await call(ben, 'versalo_begin_languages', { p_file_id, p_languages: ['fr'] })
  // Same numbers and sources as the German units but without `former`, so the French ones start
  // empty.
  const french = p_units.map(({ number, source }) => unit(number, source, { only: 'fr' }))
  await call(ben, 'versalo_add_units', { p_file_id, p_units: french })
  // `p_count` covers only the language that is being added: 3, not the 6 segments that the file
  // has afterwards.
  await call(ben, 'versalo_open_file', { p_file_id, p_count: 3, p_languages: ['fr'] })
  const { data: all } = await ann.client
    .from('versalo_translations')
    .select('language, untranslated')
    .eq('file_id', p_file_id)
    .order('language')
  expect(all).toEqual([
    { language: 'de', untranslated: 1 },
    { language: 'fr', untranslated: 3 },
  ])
  // Nobody puts texts into what is open already.
  await expect(call(ben, 'versalo_add_units', { p_file_id, p_units: french })).rejects.toThrow(
    'isn’t coming in',
  )
})

it('takes the translations that a newer version corrects, but for what was written here', async () => {
  // A translation that comes with the file itself, for the language in `in`.
  const brought = (target: string) => ({ target, in: 'de' })
  const texts = ['Save', 'Open', 'Quit', 'Help']
  const old = await fileWith(
    texts,
    ['de'],
    texts.map((text) => brought(`${text} alt`)),
  )
  const [, open, quit] = await segmentsOf(old.id)
  await change(ann, old.id, { [open!.id]: { target_text: 'Öffnen', status: 'translated' } })
  await change(ann, old.id, { [quit!.id]: { status: 'confirmed' } })
  // Taken in order, so that each text of the next version follows the one at the same place here.
  const former = (await segmentsOf(old.id)).map(({ id }) => ({ former: id }))
  // The first three bring a corrected translation; "Help" brings an empty one.
  const next = await fileWith(
    texts,
    ['de'],
    texts.map((text, i) => ({ ...brought(i < 3 ? `${text} neu` : ''), ...former[i] })),
    old,
  )
  // "Save" was untouched and takes the correction. "Open" was rewritten here and "Quit" confirmed
  // here, so both stay. "Help" keeps its old text, since an empty one corrects nothing.
  expect(await segmentsOf(next.id)).toMatchObject([
    { target_text: 'Save neu', status: 'translated' },
    { target_text: 'Öffnen', status: 'translated' },
    { target_text: 'Quit alt', status: 'confirmed' },
    { target_text: 'Help alt', status: 'translated' },
  ])
})

it('takes a language back, and goes on with it when it is added again', async () => {
  const { id, fileId } = await fileWith(['Save', 'Open'], ['de', 'fr'])
  const languages = async () =>
    (
      await ben.client
        .from('versalo_files')
        .select('segment_count, versalo_translations(language, draft)')
        .eq('id', fileId)
        .single()
        .throwOnError()
    ).data
  const [save] = await segmentsOf(id)
  await change(ann, id, { [save!.id]: { target_text: 'Speichern', status: 'draft' } })
  await call(ben, 'versalo_remove_language', { p_translation_id: id })
  // Two texts in two languages made 4 segments; with German gone, 2 are counted.
  expect(await languages()).toEqual({
    segment_count: 2,
    versalo_translations: [{ language: 'fr', draft: 0 }],
  })
  const { data: last } = await ben.client
    .from('versalo_translations')
    .select()
    .eq('file_id', fileId)
  // French is the last language left, and a file can't be without one.
  await expect(
    call(ben, 'versalo_remove_language', { p_translation_id: last![0]!.id }),
  ).rejects.toThrow('the only one')

  await call(ann, 'versalo_begin_languages', { p_file_id: fileId, p_languages: ['de'] })
  // Only the sources are sent, so a German text that shows up afterwards can only come from what
  // was kept.
  const p_units = ['Save', 'Open'].map((source, i) => ({
    number: i + 1,
    source,
    words: 1,
    chars: 4,
    only: 'de',
  }))
  await call(ann, 'versalo_add_units', { p_file_id: fileId, p_units })
  await call(ann, 'versalo_open_file', { p_file_id: fileId, p_count: 2, p_languages: ['de'] })
  expect(await languages()).toMatchObject({ segment_count: 4 })
  // Read by the id from before the removal: the same translation has come back, with its draft.
  expect(await segmentsOf(id)).toMatchObject([{ target_text: 'Speichern' }, { target_text: '' }])
})

it('is what it was before once it is unlocked', async () => {
  const { id } = await fileWith(['Draft of it'])
  const [segment] = await segmentsOf(id)
  await change(ann, id, { [segment!.id]: { target_text: 'Entwurf', status: 'draft' } })
  await change(ann, id, { [segment!.id]: { status: 'locked' } })
  const rows = await call(ann, 'versalo_read_segments', { p_translation_id: id })
  // Rows come as arrays, and the last value is the status that the segment had before it was
  // locked.
  expect((rows as unknown[][])[0]!.at(-1)).toBe('draft')
})

it('lets no confirmation and no verdict land on words that came a moment before', async () => {
  const { id } = await fileWith(['Save'])
  const [segment] = await segmentsOf(id)
  // Ann saw "Sichern"; Ben then replaced it. What follows acts on what she saw.
  await change(ann, id, { [segment!.id]: { target_text: 'Sichern', status: 'translated' } })
  await change(ben, id, { [segment!.id]: { target_text: 'Speichern', status: 'draft' } })
  // `before` says what Ann had in front of her. `together` ties text and status into one, so that
  // a text changed by Ben holds back her status too, although she didn't touch the words.
  const outcome = await change(
    ann,
    id,
    { [segment!.id]: { status: 'confirmed' } },
    {
      before: { [segment!.id]: { target_text: 'Sichern', status: 'translated' } },
      together: [['target_text', 'status']],
    },
  )
  // The confirmation isn't carried out, and the answer brings the words that stand there now.
  expect(outcome).toMatchObject({ disputed: { [segment!.id]: { target_text: 'Speichern' } } })
  const review = (p_text: string) =>
    call(ben, 'versalo_review', {
      p_segment_id: segment!.id,
      p_text,
      p_verdict: 'approved',
      p_comment: '',
    })
  // The verdict names words that are gone and is refused; with the current ones it goes through.
  await expect(review('Sichern')).rejects.toThrow('changed a moment ago')
  await review('Speichern')
  // Ben translated it himself; Ann is named.
  await ben.client
    .from('versalo_segment_comments')
    .insert({ segment_id: segment!.id, comment_text: 'Fine, @ann?' } as never)
    .throwOnError()
  const { data: notices } = await ann.client
    .from('notices')
    .select('event, place')
    .eq('event', 'commented')
    .throwOnError()
  // The place leads to the editor of the translation, at the segment that was commented on.
  expect(notices).toEqual([{ event: 'commented', place: `editor/${id}?segment=${segment!.id}` }])
  // The approval sets only the review status. The draft stays a draft, which also shows that Ann's
  // confirmation didn't land.
  expect(await segmentsOf(id)).toMatchObject([
    { target_text: 'Speichern', status: 'draft', review_status: 'approved' },
  ])
})

it('finds similar sentences and the terms in a text, in the own workspace only', async () => {
  // Kept under `fr`, away from the German pairs of the other tests. The third has no spaces, so
  // its match can't rest on separate words.
  const pairs = [
    ['Open the settings of your account', 'Öffne die Einstellungen deines Kontos'],
    ['Delete the last invoice', 'Letzte Rechnung löschen'],
    ['打开文件', 'Datei öffnen'],
  ].map(([source, target]) => ({ source, target }))
  const add = () =>
    call(ann, 'versalo_import_memory', {
      p_workspace_id: workspaceId,
      p_from: 'en',
      p_to: 'fr',
      p_pairs: pairs,
    })
  expect(await add()).toBe(3)
  // The number returned is that of the new pairs, so the same import again gives 0.
  expect(await add()).toBe(0)
  const find = (who: TestUser, p_text: string) =>
    call(who, 'versalo_find_matches', {
      p_workspace_id: workspaceId,
      p_from: 'en',
      p_to: 'fr',
      p_text,
    })
  // "setting" and "accounts" each differ by one letter from the stored sentence, which is found
  // all the same, and alone.
  expect(await find(ben, 'Open the setting of your accounts')).toMatchObject([
    { source_text: pairs[0]!.source },
  ])
  // One character longer than the stored text.
  expect(await find(ben, '打开文件夹')).toMatchObject([{ source_text: pairs[2]!.source }])
  await ann.client
    .from('versalo_glossary_terms')
    .insert({
      workspace_id: workspaceId,
      source_term: 'invoice',
      target_term: 'facture',
      source_language: 'en',
      target_language: 'fr',
    })
    .throwOnError()
  const terms = (who: TestUser) =>
    call(who, 'versalo_find_terms', {
      p_workspace_id: workspaceId,
      p_from: 'en',
      p_to: 'fr',
      p_text: 'All Invoices',
    })
  // "Invoices" leads to the term "invoice" in spite of the capital and the plural.
  expect(await terms(ben)).toMatchObject([{ target_term: 'facture' }])
  const search = (who: TestUser, p_term: string) =>
    call(who, 'versalo_concordance', { p_workspace_id: workspaceId, p_term, p_in: 'tm' })
  // A part of the text is enough, whatever its case. The percent sign below is searched for as a
  // character and doesn't stand for any text.
  expect(await search(ben, 'LAST inv')).toHaveLength(1)
  expect(await search(ben, '%')).toHaveLength(0)
  const eve = await backend.user('eve')
  // Wrapped in functions, so that each request starts on its turn, right where its refusal is
  // expected.
  for (const ask of [() => find(eve, 'Open'), () => terms(eve), () => search(eve, 'Open')]) {
    await expect(ask()).rejects.toThrow('not a member')
  }
})

it('keeps originals in their project, and nobody deletes one that is needed', async () => {
  const { projectId } = await fileWith(['One'])
  const mayUse = (name: string, p_write: boolean) =>
    call(ann, 'may_use_files', {
      p_paths: [`${workspaceId}/versalo/${projectId}/${name}`],
      p_write,
    })
  // `a.json` belongs to the file: it can be read but not overwritten or deleted. A name that no
  // file uses is free for writing.
  expect(await mayUse('a.json', false)).toBe(true)
  expect(await mayUse('a.json', true)).toBe(false)
  expect(await mayUse('new.json', true)).toBe(true)
  const begin = (storage_path: string) =>
    call(ann, 'versalo_begin_file', {
      p_project_id: projectId,
      p_languages: ['de'],
      p_file: { name: 'a', original_name: 'a.txt', file_type: 'text', file_size: 1, storage_path },
    })
  // The first two start in the folder of the project but lead out of it with `..`; the third isn't
  // in it at all.
  for (const path of [`${projectId}/../../../other/a.txt`, `${projectId}/..`, 'other/a.txt']) {
    await expect(begin(path)).rejects.toThrow('in this project')
  }
})

it('removes a file with all its texts, and leaves the memory', async () => {
  const { fileId, id } = await fileWith(['One', 'Two'], ['de', 'fr'])
  // Compared with itself later, because earlier tests have left pairs that this one needn't know.
  const before = await memory()
  await call(ben, 'versalo_remove_file', { p_file_id: fileId })
  // Ann sees no segments as soon as the call is through. After the due work has run, the service
  // finds none either.
  expect(await segmentsOf(id)).toEqual([])
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const left = await backend.service.from('versalo_segments').select('id').eq('translation_id', id)
  expect(left.data).toEqual([])
  expect(await memory()).toEqual(before)
})
