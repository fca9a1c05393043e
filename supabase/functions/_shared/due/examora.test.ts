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
  backend = await openTestBackend({ PAGE_URL: 'https://tests.example.com', ...server.settings })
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
    `update due_work set due_at = now() where status = 'waiting' and kind <> 'examora-care'`,
  )
  expect((await backend.service.functions.invoke('run-due-work')).error).toBeNull()
}
const letters = (address: string) =>
  server.lettersTo(address).map((letter) => letter.replace(/=\r\n/g, '').replaceAll('=3D', '='))

async function assessment(title: string, { client } = ann, workspace = workspace_id) {
  const question = {
    type: 'true_false',
    content: { text: 'Water is wet' },
    options: [
      { label: 'True', is_correct: true },
      { label: 'False', is_correct: false },
    ],
  }
  const { data: test } = await client
    .rpc('examora_save_test', {
      p_workspace_id: workspace,
      p_test: { title, duration_minutes: 30 },
      p_questions: [question] as never,
    })
    .throwOnError()
  const row = { workspace_id: workspace, title, tests: [{ test_id: test.id, weight: 100 }] }
  const { data } = await client
    .from('examora_assessments')
    .insert(row)
    .select('id')
    .single()
    .throwOnError()
  return data.id
}

async function invite(
  assessmentId: string,
  names: string[],
  days = 14,
  { client } = ann,
  workspace = workspace_id,
) {
  const people = names.map((name) => ({ name, email: `${name.toLowerCase()}@outside.example` }))
  await client
    .rpc('examora_add_candidates', { p_workspace_id: workspace, p_people: people })
    .throwOnError()
  const { data: candidates } = await client
    .from('examora_candidates')
    .select('id')
    .in('name', names)
    .throwOnError()
  await client
    .rpc('examora_invite', {
      p_assessment_id: assessmentId,
      p_candidate_ids: candidates.map(({ id }) => id),
      p_expires_at: new Date(Date.now() + days * 86_400_000).toISOString(),
      p_subject: 'Your test: {{assessment_name}}',
      p_body: 'Hi {{candidate_name}},\n\n{{assessment_link}}\n\nIt takes {{duration}} minutes.',
    })
    .throwOnError()
}
interface Invitation {
  id: string
  token: string
  candidate_id: string
  status: string
  sent_at: string | null
  ended_by: string | null
  ends_at: Date
}
const invitation = async (name: string) =>
  (
    await sql<Invitation>(
      'select i.* from examora_invitations i join examora_candidates c on c.id = candidate_id where c.name = $1',
      [name],
    )
  )[0]!
const begin = (token: string) =>
  backend.service.rpc('examora_begin', { p_token: token, p_device: 'Phone' }).throwOnError()

it('invites by a letter with a link, which counts as sent once the mail server has it', async () => {
  server.replies.set('gone@outside.example', '550 nobody here')
  await invite(await assessment('Basics'), ['Ida', 'Gone'])
  expect((await invitation('Ida')).sent_at).toBeNull()
  await work()
  await work()
  const { token, sent_at } = await invitation('Ida')
  const [letter = ''] = letters('ida@outside.example')
  expect(letter).toContain('Subject: Your test: Basics')
  expect(letter).toContain(`Reply-To: ${ann.email}`)
  expect(letter).toContain('It takes 30 minutes.')
  expect(letter).toContain(`https://tests.example.com/quiz/${token}`)
  expect(sent_at).not.toBeNull()
  expect((await invitation('Gone')).sent_at).toBeNull()
  const unsent = async () => {
    await work()
    const { data } = await ann.client
      .from('examora_messages')
      .select('status, problem')
      .neq('status', 'sent')
    return data
  }
  await expect
    .poll(unsent)
    .toEqual([
      { status: expect.stringMatching(/bounced|failed/), problem: expect.stringContaining('550') },
    ])
})

it('ends a test by the clock, and moves the end of a running one for whoever needs more time', async () => {
  await invite(await assessment('Clock'), ['Bo', 'Mei'])
  for (const name of ['Bo', 'Mei']) await begin((await invitation(name)).token)
  const { id, token, ends_at } = await invitation('Mei')
  await backend.service
    .rpc('examora_ask', {
      p_token: token,
      p_accommodations: ['extra_time'],
      p_reason: 'I read slowly',
      p_has_papers: false,
    })
    .throwOnError()
  const { data: asked } = await ann.client
    .from('examora_requests')
    .select('id')
    .eq('invitation_id', id)
    .single()
    .throwOnError()
  const decision = { p_id: asked.id, p_status: 'approved', p_notes: '', p_factor: 1.5 }
  await ann.client.rpc('examora_decide_request', decision).throwOnError()
  expect(Number((await invitation('Mei')).ends_at) - Number(ends_at)).toBe(15 * 60_000)

  await sql(`update examora_invitations set ends_at = ends_at - interval '31 minutes'`)
  await work()
  expect(await invitation('Bo')).toMatchObject({ status: 'completed', ended_by: 'time' })
  expect(await invitation('Mei')).toMatchObject({ status: 'started', ended_by: null })
})

it('lets an admin think again about a request until the test begins', async () => {
  await invite(await assessment('Again asked'), ['Nora'])
  const { id, token } = await invitation('Nora')
  const p_accommodations = ['extra_time']
  const ask = { p_token: token, p_accommodations, p_reason: '', p_has_papers: false }
  await backend.service.rpc('examora_ask', ask).throwOnError()
  const [request] = await sql<{ id: string }>(
    'select id from examora_requests where invitation_id = $1',
    [id],
  )
  const decide = async (p_status: string, p_was: string, p_factor = 1) => {
    const decision = { p_id: request!.id, p_notes: '', p_status, p_was, p_factor }
    return (await ann.client.rpc('examora_decide_request', decision)).error?.message
  }
  expect(await decide('denied', 'pending')).toBeUndefined()
  expect(await decide('approved', 'pending')).toContain('decided on this already')
  expect(await decide('approved', 'denied', 5)).toBeUndefined()
  expect(await decide('approved', 'approved', 2)).toBeUndefined()
  await begin(token)
  const minutes = 'select extract(epoch from ends_at - started_at)::int / 60 as minutes'
  expect(await sql(`${minutes} from examora_invitations where id = $1`, [id])).toEqual([
    { minutes: 60 },
  ])
  expect(await decide('denied', 'approved')).toContain('Their test has begun.')
})

it('reminds once before an invitation expires, and ends it then', async () => {
  await invite(await assessment('Care'), ['Zoe'], 2)
  // A young workspace reaches a few people a day: nobody is reminded of what still waits for its turn.
  await sql(`update examora_invitations set created_at = now() - interval '2 days'`)
  await backend.service.rpc('examora_care').throwOnError()
  await work()
  expect(letters('zoe@outside.example')).toEqual([expect.stringContaining('Your test')])
  await sql(
    `update examora_invitations set created_at = now() - interval '2 days', sent_at = now() - interval '2 days'`,
  )
  for (const _ of [1, 2]) {
    await backend.service.rpc('examora_care').throwOnError()
    await work()
  }
  expect(letters('zoe@outside.example')).toEqual([
    expect.stringContaining('Your test'),
    expect.stringContaining('Subject: Reminder'),
  ])
  await sql(`update examora_invitations set expires_at = now() where status = 'sent'`)
  await backend.service.rpc('examora_care').throwOnError()
  expect((await invitation('Zoe')).status).toBe('expired')
  const closed = await begin((await invitation('Zoe')).token)
  expect(closed.data).toMatchObject({ state: 'closed' })
})

it('gives whoever is invited again as many days as at first, each time, and calls nobody to a closed test', async () => {
  const id = await assessment('Again')
  await invite(id, ['Kim'], 7)
  await work()
  const resend = async () =>
    ann.client.rpc('examora_resend_invitation', {
      p_id: (await invitation('Kim')).id,
      p_subject: 'Once more',
      p_body: 'Until {{deadline}}: {{assessment_link}}',
    })
  const span = `select extract(day from expires_at - now())::int as days, to_char(expires_at, 'HH24:MI:SS') as hour from examora_invitations where id = $1`
  for (const _ of [1, 2, 3]) {
    await sql(`update examora_invitations set status = 'expired', created_at = created_at - interval '30 days',
      renewed_at = renewed_at - interval '30 days', expires_at = expires_at - interval '30 days' where candidate_name = 'Kim'`)
    await resend().then(({ error }) => expect(error).toBeNull())
    expect(await sql(span, [(await invitation('Kim')).id])).toEqual([{ days: 7, hour: '23:59:59' }])
  }
  // The last of them still waits when the test closes.
  await sql(`update examora_assessments set status = 'closed' where id = $1`, [id])
  await work()
  expect(letters('kim@outside.example')).toHaveLength(1)
  expect((await resend()).error?.message).toContain('is closed')
})

it('keeps the words of a letter as they went out', async () => {
  const id = await assessment('Former name')
  await invite(id, ['Eve'])
  await work()
  await ann.client.from('examora_assessments').update({ title: 'New name' }).eq('id', id)
  const { candidate_id } = await invitation('Eve')
  const { data } = await ann.client
    .from('examora_messages')
    .select('written')
    .eq('candidate_id', candidate_id)
    .single()
  expect(data?.written).toEqual({
    subject: 'Your test: Former name',
    body: 'Hi Eve,\n\n[their own link]\n\nIt takes 30 minutes.',
  })
})

it('asks whoever knows a test from its copy only where that is wished for', async () => {
  const first = await assessment('English')
  await invite(first, ['Pia'])
  const { token, candidate_id } = await invitation('Pia')
  await begin(token)
  const answered = { p_token: token, p_answers: [], p_signals: [], p_is_final: true, p_device: '' }
  await backend.service.rpc('examora_take', answered).throwOnError()
  const translated = await assessment('Deutsch')
  // As a copy of a copy has it.
  await sql(
    `with original as (select q.id from examora_questions q join examora_tests t on t.id = test_id where title = 'English'), between_them as (
      insert into examora_questions (workspace_id, test_id, copied_from, type, content)
      select $1, (select id from examora_tests where title = 'Former name'), id, 'open_ended', '{"text": "?"}' from original returning id)
    update examora_questions set copied_from = between_them.id from between_them where test_id = (select id from examora_tests where title = 'Deutsch')`,
    [workspace_id],
  )
  const stage = () => sql('select status from examora_candidates where id = $1', [candidate_id])
  expect(await stage()).toEqual([{ status: 'completed' }])
  const asked = { p_assessment_id: translated, p_candidate_ids: [candidate_id] }
  expect((await ann.client.rpc('examora_invite', asked)).data).toBe(0)
  expect((await ann.client.rpc('examora_invite', { ...asked, p_again: true })).data).toBe(1)
  const [second] = await sql<{ token: string }>(
    'select token from examora_invitations where assessment_id = $1',
    [translated],
  )
  await begin(second!.token)
  expect(await stage()).toEqual([{ status: 'in_progress' }])
})

it('keeps nobody waiting for what another company has set', async () => {
  const mal = await backend.user('mal')
  const other = await backend.workspace(mal)
  await mal.client.from('workspaces').update({ timezone: 'Factory' }).eq('id', other).throwOnError()
  const days = 999_999_999
  const p_changes = { reminderDays: days, autoDeleteExpired: true, retentionDays: days }
  await mal.client.rpc('examora_save_settings', { p_workspace_id: other, p_changes }).throwOnError()
  const data = { key: 'reminder', subject: 'Hurry '.repeat(100), body: 'Now' }
  await mal.client
    .from('examora_entries')
    .insert({ workspace_id: other, kind: 'letter', data })
    .throwOnError()
  await invite(await assessment('Trap', mal, other), ['Tim'], 2, mal, other)
  await invite(await assessment('Later'), ['Una'], 2)
  await work()
  await sql(
    `update examora_invitations set created_at = now() - interval '2 days', sent_at = now() - interval '2 days'`,
  )
  await backend.service.rpc('examora_care').throwOnError()
  await work()
  expect(letters('una@outside.example')).toHaveLength(2)
  expect(letters('tim@outside.example')).toHaveLength(2)
})

it('does what a team’s rules say', async () => {
  const act = (action: string, settings: object) => ({ kind: 'act', id: action, action, settings })
  const next = await assessment('Second round')
  await ann.client
    .from('rules')
    .insert({
      workspace_id,
      app: 'examora',
      name: 'Go on',
      event: 'submitted',
      is_active: true,
      steps: [
        act('tag_candidate', { tag: 'keen' }),
        act('tell_team', { message: '{{candidate}} took {{assessment}}' }),
        act('write_letter', { letter: 'thank_you' }),
        act('invite', { assessment: next }),
      ] as never,
    })
    .throwOnError()
  await invite(await assessment('First round'), ['Ole'])
  const { token, candidate_id } = await invitation('Ole')
  await begin(token)
  await backend.service
    .rpc('examora_take', {
      p_token: token,
      p_answers: [],
      p_signals: [],
      p_is_final: true,
      p_device: 'Phone',
    })
    .throwOnError()
  for (const _ of [1, 2, 3]) await work()
  const { data } = await ann.client
    .from('examora_candidates')
    .select('tags')
    .eq('id', candidate_id)
    .single()
  expect(data).toEqual({ tags: ['keen'] })
  const { data: told } = await ann.client
    .from('notices')
    .select('message, title')
    .eq('event', 'rule')
  expect(JSON.stringify(told)).toContain('Ole took First round')
  expect(letters('ole@outside.example')).toEqual(
    expect.arrayContaining([
      expect.stringContaining('Subject: Thank you'),
      expect.stringContaining('Second round'),
    ]),
  )
})

it('deletes old candidates only where a workspace wants it, and nobody who was hired', async () => {
  const everybody = ['Old', 'Hired', 'Running', 'New']
  await invite(await assessment('Retention'), everybody)
  await begin((await invitation('Running')).token)
  await sql(`update examora_candidates set status = 'hired' where name = 'Hired'`)
  await sql(`alter table examora_candidates disable trigger user`)
  await sql(
    `update examora_candidates set updated_at = now() - interval '40 days' where name <> 'New'`,
  )
  await sql(`alter table examora_candidates enable trigger user`)
  const years = `created_at = now() - interval '50 days', expires_at = now() - interval '40 days'`
  await sql(`update examora_invitations set ${years} where candidate_name in ('Old', 'Hired')`)
  const left = async () => {
    await backend.service.rpc('examora_care').throwOnError()
    const { data } = await ann.client
      .from('examora_candidates')
      .select('name')
      .in('name', everybody)
      .order('name')
    return data?.map(({ name }) => name)
  }
  expect(await left()).toEqual(['Hired', 'New', 'Old', 'Running'])
  const p_changes = { autoDeleteExpired: true, retentionDays: 30 }
  await ann.client
    .rpc('examora_save_settings', { p_workspace_id: workspace_id, p_changes })
    .throwOnError()
  expect(await left()).toEqual(['Hired', 'New', 'Running'])
  const { data } = await ann.client
    .from('history')
    .select('record_title')
    .eq('event', 'deleted')
    .throwOnError()
  expect(data).toEqual([{ record_title: 'A former candidate' }])
  expect(await sql(`select from history where history::text like '%Old%'`)).toEqual([])
})

it('ends a place in the team with that in the workspace, for good', async () => {
  const eva = await backend.user('eva')
  const place = { workspace_id, user_id: eva.id }
  const join = (role: 'editor' | 'viewer') =>
    backend.service
      .from('workspace_members')
      .insert({ ...place, role })
      .throwOnError()
  await assessment('Selling')
  await join('editor')
  await ann.client
    .from('examora_team_members')
    .insert({ ...place, role: 'manager' })
    .throwOnError()
  const seen = async () =>
    (await eva.client.from('examora_assessments').select().throwOnError()).data.length > 0
  expect(await seen()).toBe(true)
  await ann.client.from('workspace_members').delete().match(place).throwOnError()
  await join('viewer')
  expect(await seen()).toBe(false)
})

it('sends a letter to its writer first, and counts what went out by each way', async () => {
  const letter = { p_subject: 'Hello {{candidate_name}}', p_body: 'Hi {{candidate_name}}' }
  const asked = { p_workspace_id: workspace_id, ...letter }
  const eve = await backend.user('eve')
  const refused = await eve.client.rpc('examora_try_letter', asked)
  expect(refused.error?.code).toBe('42501')
  await ann.client.rpc('examora_try_letter', asked).throwOnError()
  await work()
  await expect.poll(() => letters(ann.email).join()).toContain('Test: Hello Ida')

  const figures = await ann.client.rpc('examora_notice_figures', { p_workspace_id: workspace_id })
  expect(figures.data).toMatchObject({ webhooks: { failed: 0 } })
  expect(Object.keys(figures.data as object).sort()).toEqual(['letters', 'notices', 'webhooks'])
})

it('writes to nobody whose test was deleted before their letter had its turn', async () => {
  const id = await assessment('Short idea')
  await invite(id, ['Lou'])
  await ann.client.from('examora_assessments').delete().eq('id', id).throwOnError()
  await work()
  expect(letters('lou@outside.example')).toEqual([])
})

it('tells HR once of somebody who was hired, and again when that happens a second time', async () => {
  const hr = await backend.user('hr')
  const member = { workspace_id, user_id: hr.id, role: 'admin' as const }
  await backend.service.from('workspace_members').insert(member).throwOnError()
  const person = { workspace_id, name: 'Twice', email: 'twice@outside.example' }
  const { data: candidate } = await ann.client
    .from('examora_candidates')
    .insert(person)
    .select('id')
    .single()
    .throwOnError()
  const told = async () => {
    const p_candidate_id = candidate.id
    await ann.client.rpc('examora_ask_to_hire', { p_candidate_id }).throwOnError()
    const notices = hr.client.from('notices').select('id').eq('event', 'asked')
    return (await notices.throwOnError()).data.length
  }
  expect([await told(), await told()]).toEqual([1, 1])
  await sql(`update examora_hires set created_at = created_at - interval '300 days'`)
  expect(await told()).toBe(2)
})
