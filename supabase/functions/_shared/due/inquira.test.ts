import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import { openMailServer } from '../../../../tests/ground/mailServer.ts'

let backend: TestBackend
let server: Awaited<ReturnType<typeof openMailServer>>
let ann: TestUser
let workspace_id: string

beforeAll(async () => {
  server = await openMailServer()
  backend = await openTestBackend({ PAGE_URL: 'https://forms.example.com', ...server.settings })
  ann = await backend.user('ann')
  workspace_id = await backend.workspace(ann)
})
afterAll(async () => {
  await backend.close()
  await server.close()
})

const sql = async <Row>(text: string, params?: unknown[]) =>
  (await backend.context.engine.asOwner((db) => db.query<Row>(text, params))).rows
const work = async () => {
  await sql(
    `update due_work set due_at = now() where status = 'waiting' and kind <> 'inquira-care'`,
  )
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
}
const letters = (address: string) =>
  server.lettersTo(address).map((letter) => letter.replace(/=\r\n/g, '').replaceAll('=3D', '='))

async function publish(values: object = {}) {
  const questions = [
    { id: 'name', type: 'short_text', title: 'Name', required: true },
    { id: 'mail', type: 'email', title: 'Where do you read?', required: false },
    { id: 'stars', type: 'rating', title: 'Stars', required: false },
  ]
  const row = { workspace_id, title: 'Kites', questions: questions as never, ...values }
  const { data } = await ann.client
    .from('inquira_forms')
    .insert(row)
    .select('id')
    .single()
    .throwOnError()
  const form = await ann.client.rpc('inquira_publish', { p_form_id: data.id }).throwOnError()
  return form.data as unknown as { id: string; slug: string; version_id: string }
}
type Form = Awaited<ReturnType<typeof publish>>

async function answer(form: Form, answers: object, more: object = {}) {
  const step = {
    slug: form.slug,
    version: form.version_id,
    visit: `${randomUUID()}${randomUUID()}`,
    step: 1,
    isFinal: true,
    answers,
    language: 'en',
    ...more,
  }
  const response = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/inquira-form', {
      method: 'POST',
      body: JSON.stringify(step),
    }),
  )
  expect(response.status).toBe(200)
  return step.visit
}

const addRule = (event: string, steps: object[], more: object = {}) =>
  ann.client
    .from('rules')
    .insert({
      workspace_id,
      app: 'inquira',
      name: event,
      event,
      is_active: true,
      steps: steps as never,
      ...more,
    })
    .throwOnError()
const act = (action: string, settings: object) => ({
  kind: 'act',
  id: randomUUID(),
  action,
  settings,
})

it('tells of several answers in one letter, and of none twice', async () => {
  const form = await publish({
    settings: { submissionAlertRecipients: 'desk@example.com, nobody' },
  })
  for (const name of ['Ida', 'Bo', 'Mei']) await answer(form, { name })
  await work()
  expect(letters('desk@example.com')).toEqual([expect.stringContaining('3 new answers')])
  await work()
  expect(letters('desk@example.com')).toHaveLength(1)
  await answer(form, { name: 'Zoe' })
  await work()
  expect(letters('desk@example.com')[1]).toContain('1 new answer')
})

it('tells whoever is named later of what comes in from then on', async () => {
  const form = await publish()
  for (const name of ['Ida', 'Bo', 'Mei']) await answer(form, { name })
  await sql(
    `update inquira_forms set settings = '{"submissionAlertRecipients": "late@example.com"}' where id = $1`,
    [form.id],
  )
  await answer(form, { name: 'Zoe' })
  await work()
  expect(letters('late@example.com')).toEqual([expect.stringContaining('1 new answer')])
})

it('keeps news for whoever has had many letters until they may have another', async () => {
  const form = await publish({ settings: { submissionAlertRecipients: 'busy@example.com' } })
  for (let i = 0; i < 7; i += 1) {
    await answer(form, { name: `Visitor ${i}` })
    await work()
  }
  // A colleague hears at once, and only once, of what the other one has to wait for.
  await sql(
    `update inquira_forms set settings = settings || '{"submissionAlertRecipients": "free@example.com, busy@example.com"}' where id = '${form.id}'`,
  )
  await answer(form, { name: 'Ida' })
  await work()
  const before = letters('busy@example.com').length
  expect(before).toBeLessThan(7)
  await sql(`update app.letters set since = since - interval '2 hours'`)
  await work()
  const late = letters('busy@example.com').slice(before).join('')
  expect(late).toContain(`${8 - before} new answer`)
  expect(late).toContain('Ida')
  expect(letters('free@example.com')).toHaveLength(1)
})

it('carries nobody’s advertisement to an address that a visitor typed', async () => {
  const form = await publish()
  await addRule(
    'submitted',
    [
      act('send_email', {
        subject: 'Thank you',
        message: 'Dear {{name}}, see https://our.example',
      }),
    ],
    {
      filter: {
        logic: 'and',
        conditions: [{ field: 'custom_fields.stars', operator: 'greater_than', value: '3' }],
      },
    },
  )
  await answer(form, {
    name: 'Win now at www.spam.example or spam.example/x',
    mail: 'victim@example.com',
    stars: 5,
  })
  await answer(form, { name: 'Ole', mail: 'ole@example.com', stars: 2 })
  await work()
  await work()
  const [letter = ''] = letters('victim@example.com')
  expect(letter).toContain('https://our.example')
  expect(letter).not.toContain('spam')
  expect(letters('ole@example.com')).toEqual([])
})

it('acts on no answer that somebody never gave', async () => {
  const form = await publish()
  const unhappy = { field: 'custom_fields.stars', operator: 'less_than', value: '3' }
  await addRule(
    'submitted',
    [act('send_email', { subject: 'We are sorry', message: 'Tell us.' })],
    {
      filter: { logic: 'and', conditions: [unhappy] },
      scope_id: form.id,
    },
  )
  await answer(form, { name: 'Kai', mail: 'kai@example.com', stars: 1 })
  await answer(form, { name: 'Lou', mail: 'lou@example.com' })
  await work()
  await work()
  expect([letters('kai@example.com').length, letters('lou@example.com').length]).toEqual([1, 0])
})

it('ends what a partial answer set off once it becomes whole', async () => {
  const form = await publish()
  await addRule('partial', [
    { kind: 'wait', id: 'wait', days: 1, hours: 0 },
    act('send_email', { subject: 'Come back', message: 'Your answers are still there.' }),
  ])
  const half = { isFinal: false }
  const visit = await answer(form, { name: 'Ida', mail: 'ida@example.com' }, half)
  await answer(form, { name: 'Bo', mail: 'bo@example.com' }, half)
  await sql(`update inquira_responses set submitted_at = now() - interval '2 hours' where partial`)
  await backend.service.rpc('inquira_care').throwOnError()
  await work()
  await answer(form, { name: 'Ida', mail: 'ida@example.com' }, { visit, step: 2 })
  await sql('update rule_runs set due_at = now()')
  await work()
  await work()
  expect([letters('ida@example.com'), letters('bo@example.com').length]).toEqual([[], 1])
})

it('deletes forms after thirty days in the trash, and answers that are older than they may be', async () => {
  const [old, kept] = [await publish(), await publish({ settings: { retentionDays: 30 } })]
  await answer(old, { name: 'Ida' })
  await answer(kept, { name: 'Bo' })
  await answer(kept, { name: 'Mei' })
  await ann.client.from('inquira_trash').insert({ form_id: old.id }).throwOnError()
  await sql(`update inquira_trash set deleted_at = now() - interval '31 days'`)
  await sql(
    `update inquira_responses set submitted_at = now() - interval '31 days' where respondent = 'Bo' and form_id = $1`,
    [kept.id],
  )
  await backend.service.rpc('inquira_care').throwOnError()
  const { data } = await ann.client
    .from('inquira_responses')
    .select('respondent')
    .in('form_id', [old.id, kept.id])
  expect(data).toEqual([{ respondent: 'Mei' }])
  expect((await ann.client.from('inquira_forms').select('id').eq('id', old.id)).data).toEqual([])
})

it('deletes as many answers as there are, in parts that keep nobody waiting', async () => {
  const [old, trashed] = [await publish({ settings: { retentionDays: 30 } }), await publish()]
  for (const { id, version_id } of [old, trashed]) {
    await sql(
      `insert into inquira_responses (workspace_id, form_id, version_id, visit, partial, submitted_at)
       select $1, $2, $3, n::text, false, now() - interval '31 days' from generate_series(1, 2500) n`,
      [workspace_id, id, version_id],
    )
  }
  await ann.client.from('inquira_trash').insert({ form_id: trashed.id }).throwOnError()
  // The author doesn't wait for thirty days.
  const remove = async () =>
    (await ann.client.rpc('inquira_remove_answers', { p_form_id: trashed.id })).data
  expect([await remove(), await remove(), await remove()]).toEqual([2000, 500, 0])
  const care = async () => (await backend.service.rpc('inquira_care')).data
  expect([await care(), await care()]).toEqual([true, false])
  expect(await sql('select id from inquira_responses where form_id = $1', [old.id])).toEqual([])
})

it('has no place left for those who come after answers were deleted for their age', async () => {
  const form = await publish({ settings: { retentionDays: 30, mostResponses: 2 } })
  await answer(form, { name: 'Ida' })
  await answer(form, { name: 'Bo' })
  await sql(
    `update inquira_responses set submitted_at = now() - interval '31 days' where form_id = $1`,
    [form.id],
  )
  await backend.service.rpc('inquira_care').throwOnError()
  const { data } = await ann.client
    .rpc('inquira_counts', { p_workspace_id: workspace_id })
    .throwOnError()
  const counted = data.find(({ form_id }) => form_id === form.id)
  expect(counted).toMatchObject({ responses: 0, expired: 2 })
  const open = () => backend.service.rpc('inquira_open', { p_slug: form.slug, p_network: 'n' })
  expect((await open()).data).toBeNull()
  // Opened for the next year, it begins anew.
  await ann.client.rpc('inquira_close', { p_form_id: form.id }).throwOnError()
  await ann.client.rpc('inquira_publish', { p_form_id: form.id }).throwOnError()
  expect((await open()).data).not.toBeNull()
})

it('knows whoever answers again, and forgets them with their answers', async () => {
  const form = await publish()
  await answer(form, { name: 'Zora Quill', mail: 'zora@example.net' })
  await answer(form, { name: 'Zora Quill-Berg', mail: 'Zora@example.net' })
  const answers = () =>
    ann.client.from('inquira_responses').select('id').eq('form_id', form.id).throwOnError()
  const { data: both } = await answers()
  const made = both.map(({ id }) =>
    ann.client.rpc('inquira_do', { p_response_id: id, p_action: 'add_contact' }).throwOnError(),
  )
  expect((await Promise.all(made)).map(({ data }) => data).sort()).toEqual([false, true])
  const ids = both.map(({ id }) => id)
  await ann.client.from('inquira_responses').delete().in('id', ids).throwOnError()
  expect(await sql('select id from history where record_id = any ($1)', [ids])).toEqual([])
})
