/*
 * Runs machine translation end to end, with a test backend and a local model server that gives
 * prepared answers. A file with three texts goes through the due work first; then single segments
 * are translated on request. Along the way it checks the glossary, the protection of placeholders
 * and human work, the place of a text, the translation memory and who may ask.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { openModelServer } from '../../../../tests/ground/modelServer.ts'

let backend: TestBackend
let model: Awaited<ReturnType<typeof openModelServer>>

beforeAll(async () => {
  // The model's reply is a JSON text with one list of translations, in the order of the texts.
  const says = (...translations: string[]) => ({ text: JSON.stringify({ translations }) })
  // The first key is the glossary pair entered below, the second a source text, and the third a
  // context given with a segment. The server must be open before the backend, which needs its
  // address.
  model = await openModelServer({
    'invoice = Rechnung': says('Rechnung öffnen', 'Du hast Nachrichten'),
    'Close it': says('Schließ es'),
    'A command': says('Öffnen', 'Offen'),
  })
  backend = await openTestBackend({ AI_BASE_URL: model.url, AI_MODEL: 'small' })
})
afterAll(async () => {
  await backend.close()
  await model.close()
})

it('translates a file with its terms, leaves out what lost a tag, and touches nothing that somebody wrote', async () => {
  const ann = await backend.user('ann')
  const workspace_id = await backend.workspace(ann)
  const db = ann.client
  // The casts let one helper call functions by a plain string, and throwOnError makes a failed
  // step end the test there.
  const rpc = async (name: string, args: object) =>
    (await db.rpc(name as never, args as never).throwOnError()).data as never
  const { data: project } = await db
    .from('versalo_projects')
    .insert({ workspace_id, name: 'Shop', source_language: 'en', target_languages: ['de'] })
    .select()
    .single()
    .throwOnError()
  await db
    .from('versalo_glossary_terms')
    .insert({
      workspace_id,
      source_term: 'invoice',
      target_term: 'Rechnung',
      source_language: 'en',
      target_language: 'de',
    })
    .throwOnError()
  const p_file_id = await rpc('versalo_begin_file', {
    p_project_id: project.id,
    p_languages: ['de'],
    p_file: {
      name: 'a',
      original_name: 'a.json',
      file_type: 'text',
      file_size: 1,
      storage_path: `${project.id}/a`,
      source_language: 'en',
    },
  })
  const texts = ['Open the invoice', 'You have %d messages', 'Mine']
  // Units are numbered from 1. Only "Mine" comes with a German target, so it counts as translated
  // before the machine begins.
  const p_units = texts.map((source, i) => ({
    number: i + 1,
    source,
    words: 1,
    chars: 1,
    ...(source === 'Mine' && { target: 'Meins', in: 'de' }),
  }))
  await rpc('versalo_add_units', { p_file_id, p_units })
  await rpc('versalo_open_file', { p_file_id, p_count: 3 })
  const { data: translation } = await db.from('versalo_translations').select('id').single()

  await rpc('versalo_start_machine', { p_translation_id: translation!.id })
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const { data: segments } = await db
    .from('versalo_segments')
    .select('id, target_text, status, revision_type')
    .order('segment_number')
    .throwOnError()
  // The second answer, "Du hast Nachrichten", has lost the %d of its source, so that segment stays
  // empty and untranslated. "Meins" is left as it was.
  expect(segments).toMatchObject([
    { target_text: 'Rechnung öffnen', status: 'draft', revision_type: 'mt' },
    { target_text: '', status: 'untranslated' },
    { target_text: 'Meins', status: 'translated' },
  ])
  const { data: run } = await db
    .from('versalo_machine_runs')
    .select('status, total, done, left_out')
    .single()
  // The total is 2 and not 3, as the text that already had a translation isn't part of the run:
  // one was kept and one left out.
  expect(run).toEqual({ status: 'done', total: 2, done: 1, left_out: 1 })

  // Takes the user as an argument, so the same request can be made by the owner and by a stranger.
  const ask = async (who: typeof ann) => {
    const { data, error } = await who.client.functions.invoke('versalo-translate', {
      body: {
        segments: [{ id: segments[0]!.id, source_text: 'Close it' }],
        sourceLang: 'en',
        targetLang: 'de',
      },
    })
    return error ? 'refused' : data
  }
  expect(await ask(ann)).toEqual({
    translations: [{ id: segments[0]!.id, translation: 'Schließ es' }],
  })
  // What the same words mean elsewhere is no answer here, nor anywhere else.
  const [first, second] = segments!.map(({ id }) => id)
  // The memory is given "Auf" for "Open" at full quality. Both segments below have the same source
  // but a context, so they must get the model's answers and not this entry.
  const memory = { p_workspace_id: workspace_id, p_from: 'en', p_to: 'de' }
  const p_pairs = [{ source: 'Open', target: 'Auf', quality: 100 }]
  await backend.service.rpc('remember_translations', { ...memory, p_pairs }).throwOnError()
  const { data: placed } = await ann.client.functions.invoke('versalo-translate', {
    body: {
      segments: [
        { id: first, source_text: 'Open', context_after: 'A command' },
        { id: second, source_text: 'Open', context_before: 'door' },
      ],
      sourceLang: 'en',
      targetLang: 'de',
    },
  })
  // One source, two translations: each answer has to stay with the id of its own segment.
  expect(placed).toEqual({
    translations: [
      { id: first, translation: 'Öffnen' },
      { id: second, translation: 'Offen' },
    ],
  })
  // The memory still holds only "Auf": answers that were made for one place aren't kept for
  // others.
  const known = await db
    .from('versalo_translation_memory')
    .select('target_text')
    .eq('source_text', 'Open')
  expect(known.data).toEqual([{ target_text: 'Auf' }])

  // Nobody else's budget pays.
  expect(await ask(await backend.user('eve'))).toBe('refused')
})
