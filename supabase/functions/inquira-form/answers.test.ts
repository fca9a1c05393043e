import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

const storage = {
  STORAGE_URL: 'https://store.example/orvane-hub',
  STORAGE_KEY_ID: 'key',
  STORAGE_SECRET: 'secret',
}
let backend: TestBackend
let ann: TestUser
let ben: TestUser
let cat: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend(storage)
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  cat = await backend.user('cat')
  workspace_id = await backend.workspace(ann, [
    [ben, 'admin'],
    [cat, 'editor'],
  ])
})
afterAll(() => backend.close())

/** As the page calls: without a key. */
async function call(body: object) {
  const response = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/inquira-form', {
      method: 'POST',
      body: JSON.stringify(body),
    }),
  )
  return { status: response.status, body: await response.json() }
}

const colour = { id: 'colour', type: 'dropdown', title: 'Colour', options: ['Red', 'Blue'] }
const questions = [
  { id: 'name', type: 'short_text', title: 'Your name', required: true },
  { ...colour, required: false },
  { id: 'why', type: 'short_text', title: 'Why red?', required: true },
]
/** Only who likes red is asked why. */
const logic_rules = {
  rules: [
    {
      id: 'r',
      matchType: 'all',
      action: 'skip',
      targetId: 'why',
      conditions: [{ questionId: 'colour', operator: 'is_not', value: 'Red' }],
    },
  ],
}

async function publish(values: object = {}) {
  const { data } = await cat.client
    .from('inquira_forms')
    .insert({ workspace_id, title: 'Kites', questions, logic_rules, ...values })
    .select('id')
    .single()
    .throwOnError()
  const again = async () => {
    const form = await cat.client.rpc('inquira_publish', { p_form_id: data.id }).throwOnError()
    return form.data as unknown as { slug: string; version_id: string }
  }
  const { slug } = await again()
  const { body } = await call({ slug })
  return { id: data.id, slug, version: body.version as string, publish: again }
}

const newVisit = () => `${randomUUID()}-${randomUUID()}`

type Form = Awaited<ReturnType<typeof publish>>
const send = (form: Form, answers: object, more: object = {}) =>
  call({
    slug: form.slug,
    version: form.version,
    visit: newVisit(),
    step: 1,
    isFinal: true,
    language: 'en',
    answers,
    ...more,
  })

const stored = async (form: Form, who = cat) =>
  (
    await who.client
      .from('inquira_responses')
      .select('answers, partial, respondent, version_id')
      .eq('form_id', form.id)
      .order('submitted_at')
  ).data ?? []

it('takes an answer once, however often a broken connection sends it', async () => {
  const form = await publish()
  const visit = newVisit()
  const answers = { name: 'Ida', colour: 'Blue', why: 'nobody asked' }
  await send(form, { name: 'Ida' }, { visit, isFinal: false })
  expect(await stored(form)).toMatchObject([{ partial: true, answers: { name: 'Ida' } }])

  const replies = await Promise.all([1, 2, 3].map(() => send(form, answers, { visit, step: 2 })))
  expect(replies.map(({ body }) => body)).toEqual(Array(3).fill({ isSent: true }))
  // What was sent stands: neither a late step nor anybody who knows the visit changes it.
  await send(form, { name: 'Eve' }, { visit, step: 1, isFinal: false })
  expect((await send(form, { name: 'Eve' }, { visit, step: 9 })).body).toEqual({ isSent: true })
  expect(await stored(form)).toMatchObject([
    { partial: false, respondent: 'Ida', answers: { name: 'Ida', colour: 'Blue' } },
  ])
  expect((await stored(form))[0]!.answers).not.toHaveProperty('why')
})

it('checks again what the page has checked', async () => {
  const form = await publish()
  const refused = [
    await send(form, { colour: 'Blue' }),
    await send(form, { name: 'Ida', colour: 'Red' }),
  ]
  expect(refused.map(({ status, body }) => [status, body.questionId])).toEqual([
    [422, 'name'],
    [422, 'why'],
  ])
  // No such choice, and no such question.
  await send(form, { name: 'Ida', colour: 'Green', admin: true })
  expect((await stored(form)).map(({ answers }) => answers)).toEqual([{ name: 'Ida' }])
})

it('shows visitors what was published, and lets them finish what they began', async () => {
  const form = await publish()
  const change = (values: object) =>
    cat.client.from('inquira_forms').update(values).eq('id', form.id).throwOnError()
  await change({
    title: 'Secret plans',
    questions: [
      questions[0],
      { ...colour, options: ['Crimson', 'Blue'], optionKeys: ['Red', 'Blue'] },
    ],
    settings: { submissionAlertRecipients: 'cat@example.com' },
  })
  const draft = await call({ slug: form.slug })
  expect(draft.body.form.title).toBe('Kites')

  await form.publish()
  const { body: latest } = await call({ slug: form.slug })
  expect(latest.form).toMatchObject({
    title: 'Secret plans',
    questions: [{}, { options: ['Crimson', 'Blue'] }],
  })
  expect(JSON.stringify(latest)).not.toContain('cat@example.com')
  const { body: begun } = await call({ slug: form.slug, version: form.version })
  expect(begun.form.questions).toHaveLength(3)

  // The old answer keeps its words, and both count for the same option.
  await send(form, { name: 'Ida', colour: 'Red', why: 'It shines' })
  await send({ ...form, version: latest.version }, { name: 'Ole', colour: 'Crimson' })
  const { data } = await cat.client
    .rpc('inquira_count_answers', { p_form_id: form.id, p_question_id: 'colour' })
    .throwOnError()
  expect(data.map(({ value }) => value).sort()).toEqual(['Crimson', 'Red'])
})

it('is closed in the trash and once it is closed, but for who has sent already', async () => {
  const form = await publish()
  const visit = newVisit()
  await send(form, { name: 'Ida' }, { visit })
  await cat.client.from('inquira_trash').insert({ form_id: form.id }).throwOnError()
  expect((await call({ slug: form.slug })).body.code).toBe('closed')
  expect((await send(form, { name: 'Late' })).body.code).toBe('closed')
  await cat.client.from('inquira_trash').delete().eq('form_id', form.id).throwOnError()
  expect((await send(form, { name: 'Ole' })).status).toBe(200)
  await cat.client.rpc('inquira_close', { p_form_id: form.id }).throwOnError()
  expect((await send(form, { name: 'Late' })).body.code).toBe('closed')
  expect((await send(form, { name: 'Ida' }, { visit, step: 2 })).body).toEqual({ isSent: true })
})

it('keeps answers and their files from colleagues who are not on the author’s list', async () => {
  const file = {
    id: 'cv',
    type: 'file_upload',
    title: 'CV',
    validation: { allowedFileTypes: ['.pdf'] },
  }
  const form = await publish({ questions: [questions[0], file], logic_rules: {} })
  const visit = newVisit()
  const wish = (name: string, size = 1000) =>
    call({ slug: form.slug, version: form.version, visit, question: 'cv', file: { name, size } })
  expect((await wish('run.exe')).status).toBe(415)
  expect((await wish('cv.pdf', 11 * 1024 * 1024)).status).toBe(413)
  const { body: upload } = await wish('my cv.pdf')
  expect(upload).toMatchObject({ contentType: 'application/octet-stream' })
  await send(form, { name: 'Ida', cv: upload.id }, { visit })
  // Somebody else's file is none of this visit.
  await send(form, { name: 'Eve', cv: upload.id })
  const [own, other] = (await stored(form)).map(({ answers }) => answers as Record<string, string>)
  expect(own!.cv).toMatch(/^https:\/\/store\.example\/orvane-hub\/.+\/my cv\.pdf$/)
  expect(other).toEqual({ name: 'Eve' })

  const path = own!.cv!.split('/orvane-hub/')[1]!
  const mayRead = async ({ client }: TestUser) => [
    (await client.rpc('may_use_files', { p_paths: [path] })).data,
    (await client.from('inquira_forms').select('id').eq('id', form.id)).data?.length,
  ]
  const read = async (who: TestUser) => [...(await mayRead(who)), (await stored(form, who)).length]
  expect([await read(cat), await read(ben)]).toEqual([
    [true, 1, 2],
    [false, 0, 0],
  ])
  await cat.client.from('inquira_members').insert({ workspace_id, user_id: ben.id }).throwOnError()
  expect(await read(ben)).toEqual([true, 1, 2])
  const changed = await ben.client
    .from('inquira_forms')
    .update({ title: 'Mine' })
    .eq('id', form.id)
    .select()
  expect(changed.data).toEqual([])
  const written = await cat.client
    .from('inquira_responses')
    .update({ answers: {} })
    .eq('form_id', form.id)
    .select()
  expect(written.data ?? []).toEqual([])
})

it('passes the forms of somebody who left on to who edits them', async () => {
  const dan = await backend.user('dan')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: dan.id, role: 'editor' })
  const { data } = await dan.client
    .from('inquira_forms')
    .insert({ workspace_id, questions })
    .select('id')
    .single()
    .throwOnError()
  await dan.client
    .from('inquira_members')
    .insert({ workspace_id, user_id: ben.id, role: 'editor' })
    .throwOnError()
  await dan.client
    .from('workspace_members')
    .delete()
    .match({ workspace_id, user_id: dan.id })
    .throwOnError()
  const { data: form } = await ben.client
    .from('inquira_forms')
    .select('user_id')
    .eq('id', data.id)
    .single()
  expect(form?.user_id).toBe(ben.id)
})
