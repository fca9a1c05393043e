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

const call = async (who: TestUser, name: string, args: object) => {
  const { data, error } = await who.client.rpc(name as never, args as never)
  if (error) throw new Error(error.message)
  return data as never
}

/** A file with these texts, and the translation that people work on. */
async function fileWith(texts: string[], languages = ['de'], more: object[] = []) {
  const { data: project } = await ann.client
    .from('versalo_projects')
    .insert({
      workspace_id: workspaceId,
      name: 'Shop',
      source_language: 'en',
      target_languages: languages,
    })
    .select()
    .single()
    .throwOnError()
  const fileId = await call(ann, 'versalo_begin_file', {
    p_project_id: project.id,
    p_languages: languages,
    p_file: {
      name: 'a',
      original_name: 'a.json',
      file_type: 'text',
      file_size: 10,
      storage_path: `${project.id}/a.json`,
      source_language: 'en',
    },
  })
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
  await call(ann, 'versalo_open_file', {
    p_file_id: fileId,
    p_count: texts.length * languages.length,
  })
  const { data } = await ann.client
    .from('versalo_translations')
    .select()
    .eq('file_id', fileId)
    .throwOnError()
  return {
    projectId: project.id,
    fileId: fileId as string,
    id: data.find(({ language }) => language === languages[0])!.id,
  }
}

const segmentsOf = async (id: string) =>
  (
    await ann.client
      .from('versalo_segments')
      .select('id, target_text, status, review_status')
      .eq('translation_id', id)
      .order('segment_number')
      .throwOnError()
  ).data

const change = (who: TestUser, scope: string, changed: object, more: object = {}) =>
  call(who, 'change_kept_rows', {
    p_list: 'versalo_segments',
    p_scope: scope,
    p_change_id: randomUUID(),
    p_change: { changed, ...more },
    p_author: who.id,
  })

const memory = async () =>
  (
    await ann.client
      .from('versalo_translation_memory')
      .select('source_text, target_text')
      .eq('workspace_id', workspaceId)
      .order('target_text')
      .throwOnError()
  ).data

it('counts along, remembers what is confirmed, and takes out what is corrected', async () => {
  const { id } = await fileWith(['Open the file', 'Close'])
  const [first] = await segmentsOf(id)
  const write = (fields: object) => change(ann, id, { [first!.id]: fields })
  await write({ target_text: 'Öfne die Datei', status: 'draft' })
  await write({ status: 'confirmed' })
  expect(await memory()).toEqual([{ source_text: 'Open the file', target_text: 'Öfne die Datei' }])
  // Other words aren't confirmed by what was said of the old ones.
  await write({ target_text: 'Öffne die Datei' })
  expect((await segmentsOf(id))[0]).toMatchObject({ status: 'translated' })
  await write({ status: 'confirmed' })
  expect(await memory()).toEqual([{ source_text: 'Open the file', target_text: 'Öffne die Datei' }])
  await write({ status: 'locked' })
  await expect(write({ target_text: 'x' })).rejects.toThrow('locked')

  const { data: counts } = await ann.client
    .from('versalo_translations')
    .select('untranslated, draft, translated, confirmed, locked, untranslated_words, locked_words')
    .eq('id', id)
    .single()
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
  expect(day).toEqual([{ confirmed: 1, translated: 1, tm_added: 2 }])

  const { data: revisions } = await ann.client
    .from('versalo_segment_revisions')
    .select('previous_text, new_text')
    .eq('segment_id', first!.id)
    .order('created_at')
  expect(revisions).toEqual([
    { previous_text: '', new_text: 'Öfne die Datei' },
    { previous_text: 'Öfne die Datei', new_text: 'Öffne die Datei' },
  ])
})

it('forgets a confirmation that is taken back', async () => {
  const { id } = await fileWith(['Quit'])
  const [segment] = await segmentsOf(id)
  const pairs = async () =>
    (await memory())?.filter(({ source_text }) => source_text === 'Quit').length
  await change(ann, id, { [segment!.id]: { target_text: 'Quitt', status: 'confirmed' } })
  expect(await pairs()).toBe(1)
  await change(ann, id, { [segment!.id]: { status: 'draft' } }, { is_undo: true })
  expect(await pairs()).toBe(0)
})

it('fills in what the memory knows, as a proposal where the words may mean something else', async () => {
  const { id } = await fileWith(['Shut', 'Shut', 'Shut'], ['de'], [{}, {}, { before: 'door' }])
  const [first] = await segmentsOf(id)
  await change(ann, id, { [first!.id]: { target_text: 'Schließen', status: 'confirmed' } })
  expect(await call(ben, 'versalo_fill_known', { p_translation_id: id })).toBe(2)
  expect((await segmentsOf(id))?.map(({ status }) => status)).toEqual([
    'confirmed',
    'translated',
    'draft',
  ])
})

it('lets no confirmation and no verdict land on words that came a moment before', async () => {
  const { id } = await fileWith(['Save'])
  const [segment] = await segmentsOf(id)
  await change(ann, id, { [segment!.id]: { target_text: 'Sichern', status: 'translated' } })
  await change(ben, id, { [segment!.id]: { target_text: 'Speichern', status: 'draft' } })
  const outcome = await change(
    ann,
    id,
    { [segment!.id]: { status: 'confirmed' } },
    {
      before: { [segment!.id]: { target_text: 'Sichern', status: 'translated' } },
      together: [['target_text', 'status']],
    },
  )
  expect(outcome).toMatchObject({ disputed: { [segment!.id]: { target_text: 'Speichern' } } })
  const review = (p_text: string) =>
    call(ben, 'versalo_review', {
      p_segment_id: segment!.id,
      p_text,
      p_verdict: 'approved',
      p_comment: '',
    })
  await expect(review('Sichern')).rejects.toThrow('changed a moment ago')
  await review('Speichern')
  // Ben translated it himself; Ann is named.
  await ben.client
    .from('versalo_segment_comments')
    .insert({ segment_id: segment!.id, comment_text: 'Fine, @ann?' } as never)
    .throwOnError()
  const { data: notices } = await ann.client.from('notices').select('event, place').throwOnError()
  expect(notices).toEqual([{ event: 'commented', place: `editor/${id}?segment=${segment!.id}` }])
  expect(await segmentsOf(id)).toMatchObject([
    { target_text: 'Speichern', status: 'draft', review_status: 'approved' },
  ])
})

it('finds similar sentences and the terms in a text, in the own workspace only', async () => {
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
  expect(await add()).toBe(0)
  const find = (who: TestUser, p_text: string) =>
    call(who, 'versalo_find_matches', {
      p_workspace_id: workspaceId,
      p_from: 'en',
      p_to: 'fr',
      p_text,
    })
  expect(await find(ben, 'Open the setting of your accounts')).toMatchObject([
    { source_text: pairs[0]!.source },
  ])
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
  expect(await terms(ben)).toMatchObject([{ target_term: 'facture' }])
  const search = (who: TestUser, p_term: string) =>
    call(who, 'versalo_concordance', { p_workspace_id: workspaceId, p_term, p_in: 'tm' })
  expect(await search(ben, 'LAST inv')).toHaveLength(1)
  expect(await search(ben, '%')).toHaveLength(0)
  const eve = await backend.user('eve')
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
  expect(await mayUse('a.json', false)).toBe(true)
  expect(await mayUse('a.json', true)).toBe(false)
  expect(await mayUse('new.json', true)).toBe(true)
  const begin = (storage_path: string) =>
    call(ann, 'versalo_begin_file', {
      p_project_id: projectId,
      p_languages: ['de'],
      p_file: { name: 'a', original_name: 'a.txt', file_type: 'text', file_size: 1, storage_path },
    })
  for (const path of [`${projectId}/../../../other/a.txt`, `${projectId}/..`, 'other/a.txt']) {
    await expect(begin(path)).rejects.toThrow('in this project')
  }
})

it('removes a file with all its texts, and leaves the memory', async () => {
  const { fileId, id } = await fileWith(['One', 'Two'], ['de', 'fr'])
  const before = await memory()
  await call(ben, 'versalo_remove_file', { p_file_id: fileId })
  expect(await segmentsOf(id)).toEqual([])
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
  const left = await backend.service.from('versalo_segments').select('id').eq('translation_id', id)
  expect(left.data).toEqual([])
  expect(await memory()).toEqual(before)
})
