import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'
import { openJsonServer } from '../../../tests/ground/jsonServer.ts'
import { speakerIn } from '../_shared/recordings/transcribe.ts'

let backend: TestBackend
let speech: Awaited<ReturnType<typeof openJsonServer>>
let ann: TestUser
let ben: TestUser
let workspace_id: string
/** What the recogniser hears next. */
let said: string[] = []
const heard: string[] = []

beforeAll(async () => {
  speech = await openJsonServer(({ path, text }) => {
    if (path.endsWith('/chat/completions')) {
      const tasks = [{ text: 'Send the offer', assignee: 'Kwame' }]
      return { choices: [{ message: { content: JSON.stringify({ tasks }) } }] }
    }
    heard.push(text)
    const next = said.shift()
    if (next === 'broken') throw 503
    if (next === 'refused') throw 400
    return { text: next ?? '' }
  })
  backend = await openTestBackend({
    AI_BASE_URL: speech.url,
    AI_MODEL: 'none',
    ALLOW_LOCAL_CALLS: 'true',
  })
  ;[ann, ben] = await Promise.all([backend.user('ann'), backend.user('ben')])
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
  await backend.service
    .from('app_settings')
    .upsert({
      key: 'ai_model_config',
      value: { speech: { service: 'own', model: 'bare', pricePerMinute: 0.01 } },
    })
    .throwOnError()
})
afterAll(async () => {
  await backend.close()
  await speech.close()
})

/** So many seconds of a tone, as the simplest of all sound files. */
function toneOf(seconds: number): Uint8Array<ArrayBuffer> {
  const rate = 8000
  const size = seconds * rate * 2
  const file = Buffer.alloc(44 + size)
  file.write('RIFF', 0)
  file.writeUInt32LE(36 + size, 4)
  file.write('WAVEfmt ', 8)
  for (const [value, place] of [
    [16, 16],
    [rate, 24],
    [rate * 2, 28],
  ] as const)
    file.writeUInt32LE(value, place)
  for (const [value, place] of [
    [1, 20],
    [1, 22],
    [2, 32],
    [16, 34],
  ] as const)
    file.writeUInt16LE(value, place)
  file.write('data', 36)
  file.writeUInt32LE(size, 40)
  for (let i = 0; i < size / 2; i++)
    file.writeInt16LE(Math.round(Math.sin(i / 5) * 8000), 44 + i * 2)
  return new Uint8Array(file)
}

const sign = async (client: TestUser['client'], asked: object) => {
  const { data, error } = await client.functions.invoke('s3-presign', {
    body: { workspaceId: workspace_id, app: 'gatheron', ...asked },
  })
  return { ...data, refused: error !== null }
}

/** Stores a file in parts, the first of them twice, as after a lost answer. */
async function store({ client, id }: TestUser, name: string, file: Uint8Array<ArrayBuffer>) {
  const key = `${id}/${name}`
  const { uploadId } = await sign(client, {
    action: 'begin',
    key,
    contentType: 'audio/wav',
    size: file.length,
  })
  const half = Math.ceil(file.length / 2)
  for (const [number, from] of [
    [1, 0],
    [1, 0],
    [2, half],
  ] as const) {
    const part = file.slice(from, from + half)
    const { uploadUrl } = await sign(client, {
      action: 'part',
      key,
      uploadId,
      number,
      size: part.length,
    })
    const sent = await backend.app.fetch(
      new Request(uploadUrl, {
        method: 'PUT',
        body: part,
        headers: { 'content-length': String(part.length) },
      }),
    )
    expect(sent.status).toBe(200)
  }
  expect((await sign(client, { action: 'parts', key, uploadId })).parts).toHaveLength(2)
  await sign(client, { action: 'end', key, uploadId })
  // The answer got lost, and the page asks again.
  expect((await sign(client, { action: 'end', key, uploadId })).refused).toBe(false)
  return key
}

async function record(person: TestUser, more: object = {}, file = toneOf(50)) {
  const file_url = await store(person, `${crypto.randomUUID()}.wav`, file)
  const row = { workspace_id, title: 'Board', file_url, mime_type: 'audio/wav', ...more }
  const { data } = await person.client
    .from('gatheron_recordings')
    .insert(row)
    .select()
    .single()
    .throwOnError()
  return data
}
const listen = async ({ client }: TestUser, key: string) => {
  const { signedUrl } = await sign(client, { action: 'get', key })
  return (
    signedUrl &&
    new Uint8Array(await (await backend.app.fetch(new Request(signedUrl))).arrayBuffer())
  )
}

/** Has a recording written down, and does what is due until that has ended. */
async function transcribe({ client }: TestUser, recording_id: string) {
  const asked = client.functions.invoke('gatheron-transcribe', { body: { recording_id } })
  let isDone = false
  void asked.finally(() => {
    isDone = true
  })
  while (!isDone) {
    await backend.context.engine.asOwner((db) =>
      db.query(
        `update due_work set due_at = now() where status = 'waiting' and kind = 'gatheron-transcribe'`,
      ),
    )
    await backend.service.functions.invoke('run-due-work')
    await new Promise((done) => setTimeout(done, 100))
  }
  return (await asked).data
}
const textOf = async (id: string) => {
  const { data } = await ann.client
    .from('gatheron_segments')
    .select('text, start_time, transcript:gatheron_transcripts!inner(id, recording_id)')
    .eq('transcript.recording_id', id)
    .order('position')
    .throwOnError()
  return data
}

it('puts no words into the mouth of another person', () => {
  const later = ['A', 'speaker_01', 'SPEAKER B', 'Kwame'].map((label) => speakerIn(label, 600))
  expect(later).toEqual([
    'A (from 00:10:00)',
    'speaker_01 (from 00:10:00)',
    'SPEAKER B (from 00:10:00)',
    'Kwame',
  ])
  expect(speakerIn('A', 0)).toBe('A')
})

it('goes on where a recording could not be written down, and pays for nothing twice', async () => {
  const recording = await record(ann)
  heard.length = 0
  said = ['Half of it.', 'refused']
  expect(await transcribe(ann, recording.id)).toBeNull()
  said = ['The rest.']
  await transcribe(ann, recording.id)
  expect((await textOf(recording.id)).map(({ text }) => text)).toEqual(['Half of it.', 'The rest.'])
  expect(heard).toHaveLength(3)
}, 60_000)

it('keeps a file whole that came in parts, and writes down all of it, also after a failure', async () => {
  const file = toneOf(50)
  const recording = await record(ann, {}, file)
  expect(await listen(ann, recording.file_url)).toEqual(file)
  heard.length = 0
  said = ['We begin.', 'broken', 'Kwame sends the offer.']
  expect(await transcribe(ann, recording.id)).toMatchObject({ is_ready: true, segments_count: 2 })
  const segments = await textOf(recording.id)
  expect(segments.map(({ text }) => text)).toEqual(['We begin.', 'Kwame sends the offer.'])
  // Bare text gets its time from its place: the second piece begins where the first has ended.
  expect(segments[1]!.start_time).toBeGreaterThan(14)
  // One call that failed, and none paid twice.
  expect(heard).toHaveLength(3)

  // Written down anew, it keeps what people made of it.
  const transcript_id = segments[0]!.transcript.id
  await ann.client
    .from('gatheron_highlights')
    .insert({ transcript_id, timestamp_start: 0, timestamp_end: 5 })
    .throwOnError()
  const itemsOf = async () =>
    (
      await ann.client
        .from('gatheron_action_items')
        .select('text, status')
        .eq('recording_id', recording.id)
        .throwOnError()
    ).data
  expect(await itemsOf()).toEqual([{ text: 'Send the offer', status: 'pending' }])
  await ann.client
    .from('gatheron_action_items')
    .update({ status: 'done' })
    .eq('recording_id', recording.id)
    .throwOnError()
  said = ['We start.', 'Kwame sends the offer.']
  await transcribe(ann, recording.id)
  expect((await textOf(recording.id)).map(({ text }) => text)).toEqual([
    'We start.',
    'Kwame sends the offer.',
  ])
  const marked = await ann.client
    .from('gatheron_highlights')
    .select('id')
    .eq('transcript_id', transcript_id)
  expect(marked.data).toHaveLength(1)
  expect(await itemsOf()).toEqual([{ text: 'Send the offer', status: 'done' }])
  // Heard wrong, and put right: it doesn't stand there twice from then on.
  await ann.client
    .from('gatheron_action_items')
    .update({ text: 'Send the draft' })
    .eq('recording_id', recording.id)
    .throwOnError()
  said = ['We start.', 'Kwame sends the offer.']
  await transcribe(ann, recording.id)
  expect(await itemsOf()).toEqual([{ text: 'Send the draft', status: 'done' }])
}, 60_000)

it('finds a word in a language that puts no blanks between them', async () => {
  const recording = await record(ann)
  said = ['来週の取締役会で提案書とAPIの資料を送ります。', '']
  await transcribe(ann, recording.id)
  for (const search_query of ['提案書 取締役', '提案書　取締役', 'api', 'ＡＰＩ']) {
    const found = await ann.client
      .rpc('gatheron_search_transcripts', { search_query })
      .throwOnError()
    expect(found.data.map(({ recording_id }) => recording_id)).toEqual([recording.id])
  }
}, 60_000)

it('finds words whose accents somebody leaves out, or writes', async () => {
  const recording = await record(ann)
  said = ['Der Müller schickt den Café-Entwurf, отчёт готов.', '']
  await transcribe(ann, recording.id)
  for (const search_query of ['muller cafe', 'Müller entwürf', 'отчет', 'ОТЧЁТ']) {
    const found = await ann.client
      .rpc('gatheron_search_transcripts', { search_query })
      .throwOnError()
    expect(
      found.data.map(({ recording_id }) => recording_id),
      search_query,
    ).toEqual([recording.id])
  }
}, 60_000)

it('lets nobody hear, read or find what its author keeps, until they share it', async () => {
  const recording = await record(ann, { title: 'Salaries', is_private: true })
  said = ['The salaries of the directors.', '']
  await transcribe(ann, recording.id)
  const found = async ({ client }: TestUser) =>
    (
      await client
        .rpc('gatheron_search_transcripts', { search_query: 'director sala' })
        .throwOnError()
    ).data.length
  const seen = async ({ client }: TestUser) => {
    const tables = await Promise.all([
      client.from('gatheron_recordings').select('id').eq('id', recording.id),
      client.from('gatheron_transcripts').select('id').eq('recording_id', recording.id),
    ])
    return tables.map(({ data }) => data?.length)
  }
  expect([await found(ann), await seen(ann)]).toEqual([1, [1, 1]])
  expect([await found(ben), await seen(ben), await listen(ben, recording.file_url)]).toEqual([
    0,
    [0, 0],
    undefined,
  ])
  // Nor by a recording of one's own that names the file.
  const theft = await ben.client
    .from('gatheron_recordings')
    .insert({ workspace_id, title: 'Mine', file_url: recording.file_url })
  expect(theft.error?.code).toBe('42501')

  const share = { recording_id: recording.id, shared_with_email: ben.email, is_public: false }
  await ann.client.from('gatheron_shared_recordings').insert(share).throwOnError()
  expect([await found(ben), await seen(ben)]).toEqual([1, [1, 1]])
  expect(await listen(ben, recording.file_url)).toBeTruthy()

  await ann.client.rpc('delete_recordings', { p_ids: [recording.id] }).throwOnError()
  expect([await found(ann), await seen(ben)]).toEqual([0, [0, 0]])
  expect(await listen(ben, recording.file_url)).toBeFalsy()
}, 60_000)

it('hands what somebody kept to themselves to the owner once they leave', async () => {
  const eve = await backend.user('eve')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: eve.id, role: 'editor' })
    .throwOnError()
  const recording = await record(eve, { is_private: true })
  const seen = async ({ client }: TestUser) =>
    (await client.from('gatheron_recordings').select('id').eq('id', recording.id)).data?.length
  expect([await seen(ann), await seen(eve)]).toEqual([0, 1])
  await eve.client.from('workspace_members').delete().eq('user_id', eve.id).throwOnError()
  expect([await seen(ann), await seen(ben), await seen(eve)]).toEqual([1, 0, 0])
  expect(await listen(ann, recording.file_url)).toBeTruthy()
  const removed = await ann.client.rpc('delete_recordings', { p_ids: [recording.id] })
  expect(removed.data).toBe(1)
}, 30_000)

it('removes whatever was deleted a day ago, with its files, and goes on with what was taken back', async () => {
  const [gone, back] = [await record(ann), await record(ann)]
  const sql = async (text: string) =>
    (await backend.context.engine.asOwner((db) => db.query<{ n: number }>(text))).rows
  await sql(`update gatheron_recordings set status = 'transcribing' where id = '${back.id}'`)
  await ann.client.rpc('delete_recordings', { p_ids: [gone.id, back.id] }).throwOnError()
  await backend.service.rpc('gatheron_care').throwOnError()
  const lost = async ({ client }: TestUser) =>
    (await client.rpc('deleted_recordings', { p_workspace_id: workspace_id }).throwOnError()).data
      .map(({ id }) => id)
      .filter((id) => [gone.id, back.id].includes(id)).length
  expect([await lost(ann), await lost(ben)]).toEqual([2, 0])
  await ann.client.rpc('restore_recordings', { p_ids: [back.id] }).throwOnError()
  await sql(`insert into gatheron_recordings (workspace_id, title, file_url, created_by)
    select '${workspace_id}', 'Old', '${ann.id}/old' || i, '${ann.id}' from generate_series(1, 120) i`)
  await sql(`update gatheron_recordings set deleted_at = now() - interval '2 days'
    where id = '${gone.id}' or title = 'Old'`)
  await backend.service.rpc('schedule_work', { p_kind: 'gatheron-care' }).throwOnError()
  said = ['We go on.', '']
  for (let run = 0; run < 3; run += 1) await backend.service.functions.invoke('run-due-work')
  const left = `select count(*)::int as n from gatheron_recordings where deleted_at < now() - interval '1 day'`
  const files = `select count(*)::int as n from storage.objects where name like '%${gone.file_url}'`
  expect([await sql(left), await sql(files)]).toEqual([[{ n: 0 }], [{ n: 0 }]])
  expect((await textOf(back.id)).map(({ text }) => text)).toEqual(['We go on.'])
}, 60_000)

it('plays by link until that ends', async () => {
  const recording = await record(ann)
  const shared = { recording_id: recording.id, is_public: true }
  const { data: link } = await ann.client
    .from('gatheron_shared_recordings')
    .insert(shared)
    .select()
    .single()
    .throwOnError()
  const open = () =>
    backend.app.fetch(
      new Request('http://backend.test/functions/v1/gatheron-shared', {
        method: 'POST',
        body: JSON.stringify({ token: link.token }),
      }),
    )
  expect((await open()).status).toBe(200)
  await ann.client.from('gatheron_shared_recordings').delete().eq('id', link.id).throwOnError()
  expect((await open()).status).toBe(404)
}, 30_000)
