/*
 * Runs the form endpoint against a test backend: requests go through the app's fetch as a visitor
 * would send them, while signed-in users and the service client prepare and inspect the rows
 * behind it. One backend, one workspace and its users are opened once and shared, so each test
 * creates its own forms. A form is inserted and published, answers are posted for its slug and
 * version, and what was kept is read back as one of the users. The last test deletes the
 * workspace's owner, so nothing that needs her can come after it.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type AnswerCount, summarize } from '../../../src/lib/forms/summary.ts'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

/**
 * The file test expects stored addresses to begin with this URL and cuts them at its last part, so
 * both have to change together.
 */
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
  // The roles matter later: cat writes the forms unless a test says otherwise, and ben, though an
  // admin, has to be kept out of them until he is on a form's list.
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
  // The reply is read as JSON whatever its status, so refusals need a JSON body too, or the parse
  // would throw before any status could be compared.
  return { status: response.status, body: await response.json() }
}

/**
 * Kept apart from the list because later tests spread it and change its words, with optionKeys
 * saying which earlier option each new one stands for.
 */
const colour = { id: 'colour', type: 'dropdown', title: 'Colour', options: ['Red', 'Blue'] }
/**
 * The first entry is also taken by index elsewhere, so the name has to stay first. With the rule
 * below, a name with Blue is complete, and so is a name alone, since no colour isn't Red either; a
 * name with Red still lacks its why.
 */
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

async function publish(values: object = {}, author = cat) {
  // Values replace whole columns of the defaults, so a caller that swaps the questions keeps the
  // default rule unless it passes logic_rules as well.
  const { data } = await author.client
    .from('inquira_forms')
    .insert({ workspace_id, title: 'Kites', questions, logic_rules, ...values })
    .select('id')
    .single()
    .throwOnError()
  // Publishes whatever the form's row holds at that moment, so a test first updates the row and
  // then calls this for a new version.
  const again = async () => {
    const form = await author.client.rpc('inquira_publish', { p_form_id: data.id }).throwOnError()
    return form.data as unknown as { slug: string; version_id: string }
  }
  const { slug } = await again()
  const { body } = await call({ slug })
  // The version stays that of the first publication, even after publish is called again. A test
  // that needs the newer one takes it from the reply of call or of publish.
  return { id: data.id, slug, version: body.version as string, publish: again }
}

/**
 * Two UUIDs and a hyphen make 36 + 1 + 36 = 73 characters, within the 32 to 100 that the endpoint
 * accepts.
 */
const newVisit = () => `${randomUUID()}-${randomUUID()}`

type Form = Awaited<ReturnType<typeof publish>>
/**
 * Each call is a visit of its own, sent as final, unless more says otherwise: it is spread last
 * and so wins. Tests that repeat a visit have to pass the same one each time.
 */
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

/**
 * Reads with the rights of the given user, so the list holds what that user may see. A failed
 * query gives an empty list as well. Rows come oldest first, which lets tests take them by
 * position.
 */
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

  // Three final saves of the same visit and step race each other, as when a page hears no reply
  // and tries again. Each has to be told that the answer was sent, while only one row may come of
  // it.
  const replies = await Promise.all([1, 2, 3].map(() => send(form, answers, { visit, step: 2 })))
  expect(replies.map(({ body }) => body)).toEqual(Array(3).fill({ isSent: true }))
  // What was sent stands: neither a late step nor anybody who knows the visit changes it.
  await send(form, { name: 'Eve' }, { visit, step: 1, isFinal: false })
  // Step 9 is higher than the step 2 that was stored, so the step count alone would let this
  // through. It is the final mark that has to hold, and the reply doesn't show that nothing was
  // changed.
  expect((await send(form, { name: 'Eve' }, { visit, step: 9 })).body).toEqual({ isSent: true })
  expect(await stored(form)).toMatchObject([
    { partial: false, respondent: 'Ida', answers: { name: 'Ida', colour: 'Blue' } },
  ])
  // This needs a check of its own, as toMatchObject lets extra keys pass. Blue skips the question,
  // so the answer to it is dropped although the page sent one.
  expect((await stored(form))[0]!.answers).not.toHaveProperty('why')
})

it('checks again what the page has checked', async () => {
  const form = await publish()
  const refused = [
    await send(form, { colour: 'Blue' }),
    await send(form, { name: 'Ida', colour: 'Red' }),
  ]
  // Blue skips the why, so the missing name is the mistake in the first. Red brings the why back,
  // so the second fails there although its name is given.
  expect(refused.map(({ status, body }) => [status, body.questionId])).toEqual([
    [422, 'name'],
    [422, 'why'],
  ])
  // No such choice, and no such question.
  await send(form, { name: 'Ida', colour: 'Green', admin: true })
  // A single row also shows that the two refused sends left nothing behind. With Green dropped no
  // colour is left, so the why is skipped and the name is enough.
  expect((await stored(form)).map(({ answers }) => answers)).toEqual([{ name: 'Ida' }])
})

it('stores all that people filled in, and says so where it is too much', async () => {
  const texts = Array.from({ length: 30 }, (_, i) => ({
    ...questions[0],
    id: `t${i}`,
    type: 'long_text',
  }))
  const matrix = { matrixRows: ['Speed', 'Price'], matrixColumns: ['Good', 'Bad'] }
  const form = await publish({
    questions: [
      ...texts.map((text) => ({ ...text, required: false })),
      { id: 'half', type: 'matrix', title: 'How was it?', required: false, validation: matrix },
      { id: 'odd', type: 'matrix', title: 'Odd', required: false, validation: { matrixRows: 5 } },
      // From a file that somebody made to keep the server busy.
      { id: 'far', type: 'scale', title: 'Far', required: false, validation: { scaleMax: 1e12 } },
    ],
    logic_rules: {},
  })
  // 30 texts of 20,000 letters make 600,000, well above the 350,000 that the endpoint takes for
  // one visitor; 17 of them would still fit.
  const much = Object.fromEntries(texts.map(({ id }) => [id, 'x'.repeat(20_000)]))
  expect((await send(form, much)).status).toBe(413)
  // Pasted half an emoji.
  expect((await call({ slug: 'a\ud83d' })).status).toBe(400)
  // Neither the matrix whose rows are a number instead of a list nor the scale that reaches to
  // 1e12 may keep the other answers from being stored.
  await send(form, { half: { 1: 0 }, far: 7, odd: { 0: 1 } })
  expect(await stored(form)).toMatchObject([{ answers: { half: { 1: 0 }, far: 7 } }])
})

it('counts every answer, also where hardly two are alike', async () => {
  const amount = { id: 'amount', type: 'number', title: 'Amount', required: true }
  const form = await publish({ questions: [amount], logic_rules: {} })
  // 1200 different values are more than the 1000 rows that Supabase's API returns at once by
  // default, so a count cut off there would show in the summary.
  const rows = Array.from({ length: 1200 }, (_, i) => ({
    workspace_id,
    form_id: form.id,
    version_id: form.version,
    visit: `visit ${i}`,
    partial: false,
    answers: { amount: String(i) },
  }))
  // The rows go straight into the table, past the endpoint and its limit on how many answers one
  // network may send.
  await backend.service.from('inquira_responses').insert(rows).throwOnError()
  const { data } = await cat.client
    .rpc('inquira_count_answers', { p_form_id: form.id, p_question_id: 'amount' })
    .throwOnError()
  const summary = summarize(amount, new Map(), data as unknown as AnswerCount[])
  // The answers are the numbers 0 to 1199, stored as text, so their average is (0 + 1199) / 2 =
  // 599.5.
  expect(summary).toMatchObject({ people: 1200, average: 599.5, least: 0, most: 1199 })
})

it('publishes no two options that answers couldn’t tell apart', async () => {
  // The keys differ, so it is the equal words alone that have to be refused. The refusal arrives
  // as a rejection because publish uses throwOnError.
  const twice = { ...colour, options: ['Red', 'Red'], optionKeys: ['a', 'b'] }
  await expect(publish({ questions: [twice] })).rejects.toThrow('Two options of “Colour”')
})

it('shows visitors what was published, and lets them finish what they began', async () => {
  const form = await publish()
  const change = (values: object) =>
    cat.client.from('inquira_forms').update(values).eq('id', form.id).throwOnError()
  // This changes only the form's row. Crimson carries the key Red, which makes it the old option
  // under a new name, not another one.
  await change({
    title: 'Secret plans',
    questions: [
      questions[0],
      { ...colour, options: ['Crimson', 'Blue'], optionKeys: ['Red', 'Blue'] },
    ],
    settings: { submissionAlertRecipients: 'cat@example.com' },
  })
  // Visitors still get the published copy, so the new title has to wait for the next publication.
  const draft = await call({ slug: form.slug })
  expect(draft.body.form.title).toBe('Kites')

  await form.publish()
  const { body: latest } = await call({ slug: form.slug })
  expect(latest.form).toMatchObject({
    title: 'Secret plans',
    questions: [{}, { options: ['Crimson', 'Blue'] }],
  })
  // The whole reply is searched as text, so the address would be found wherever it slipped in, not
  // just among the settings.
  expect(JSON.stringify(latest)).not.toContain('cat@example.com')
  // A page that was opened earlier names its version and gets back the three questions it began
  // with, though two are published by now.
  const { body: begun } = await call({ slug: form.slug, version: form.version })
  expect(begun.form.questions).toHaveLength(3)

  // The old answer keeps its words, and both count for the same option.
  await send(form, { name: 'Ida', colour: 'Red', why: 'It shines' })
  // The newer version has no why, so a name and a colour complete it. The call before it answers
  // the first version, where Red still asks for one.
  await send({ ...form, version: latest.version }, { name: 'Ole', colour: 'Crimson' })
  const { data } = await cat.client
    .rpc('inquira_count_answers', { p_form_id: form.id, p_question_id: 'colour' })
    .throwOnError()
  expect((data as { value: string }[]).map(({ value }) => value).sort()).toEqual(['Crimson', 'Red'])
})

it('has something to publish once a form speaks another language', async () => {
  const form = await publish()
  // A form is ahead when its row changed after its last publication. Languages and translations
  // live in tables of their own, so writing there has to move the form's updated_at too.
  const isAhead = async () => {
    const { data } = await cat.client
      .from('inquira_forms')
      .select('updated_at, published_at')
      .eq('id', form.id)
      .single()
      .throwOnError()
    return data.updated_at > data.published_at!
  }
  expect(await isAhead()).toBe(false)
  const spoken = { form_id: form.id, language_code: 'de' }
  await cat.client
    .from('inquira_form_languages')
    .insert({ ...spoken, language_name: 'German', native_name: 'Deutsch' })
    .throwOnError()
  expect(await isAhead()).toBe(true)
  // Publishing in between sets the form level again; otherwise the next check would pass because
  // of the language and say nothing of the translation.
  await form.publish()
  await cat.client
    .from('inquira_translations')
    .upsert({ ...spoken, string_key: 'form.title', string_value: 'Drachen' })
    .throwOnError()
  expect(await isAhead()).toBe(true)
  await form.publish()
  const { body } = await call({ slug: form.slug })
  // Translations reach the page by language code first and then by the key of the text.
  expect(body.translations).toEqual({ de: { 'form.title': 'Drachen' } })
})

it('makes a contact of an answer, with all that it tells', async () => {
  const contactFields = ['first_name', 'email', 'phone', 'company'].map((key) => ({
    key,
    label: key,
    visible: true,
    required: false,
  }))
  const who = {
    id: 'who',
    type: 'contact_info',
    title: 'Who are you?',
    validation: { contactFields },
  }
  const form = await publish({ questions: [who], logic_rules: {} })
  // A phone number is answered in parts. The contact has to get one text of them, the country
  // code, a space and the number, and iso is left out.
  const phone = { countryCode: '+49', iso: 'DE', number: '30 1234567' }
  const told = { first_name: 'Ida', email: 'ida@mill.example', phone, company: 'Mill' }
  expect((await send(form, { who: told })).status).toBe(200)
  const { data: response } = await cat.client
    .from('inquira_responses')
    .select('id')
    .eq('form_id', form.id)
    .single()
    .throwOnError()
  await cat.client
    .rpc('inquira_do', { p_response_id: response.id, p_action: 'add_contact' })
    .throwOnError()
  const { data } = await cat.client
    .from('dealwright_contacts')
    .select('name, phone, company')
    .eq('email', 'ida@mill.example')
  // The list is compared whole, so exactly one contact may come of the answer, and a first name
  // alone has to do as its name.
  expect(data).toEqual([{ name: 'Ida', phone: '+49 30 1234567', company: 'Mill' }])
})

it('lets workflows go on meaning an option that was worded anew', async () => {
  const form = await publish()
  // Workflows refer to a question by its id but to an option by its words, which is why new words
  // have to be carried into their filters.
  const condition = (value: string) => ({
    field: 'custom_fields.colour',
    operator: 'equals',
    value,
  })
  const rule = { workspace_id, app: 'inquira', scope_id: form.id, name: 'Reds', event: 'submitted' }
  const conditions = [condition('Red'), condition('Blue')]
  await cat.client
    .from('rules')
    .insert({ ...rule, filter: { logic: 'or', conditions } })
    .throwOnError()
  // What was red is blue now, and blue has another name.
  const worded = { ...colour, options: ['Blue', 'Navy “1”'], optionKeys: ['Red', 'Blue'] }
  await cat.client
    .from('inquira_forms')
    .update({ questions: [questions[0], worded] as never })
    .eq('id', form.id)
    .throwOnError()
  await form.publish()
  const { data } = await cat.client.from('rules').select('filter').eq('scope_id', form.id).single()
  // Both conditions have to be translated from their old words in one go. One after the other, Red
  // would become Blue and then “Navy” with the rest, and both conditions would mean the same
  // option.
  expect(data?.filter).toEqual({
    logic: 'or',
    conditions: [condition('Blue'), condition('Navy “1”')],
  })
})

it('is closed in the trash and once it is closed, but for who has sent already', async () => {
  const form = await publish()
  // Kept for the end of the test, where the same visitor sends once more after the form was
  // closed.
  const visit = newVisit()
  await send(form, { name: 'Ida' }, { visit })
  // A delete that the row policies don't allow raises no error but removes nothing, so the
  // returned ids tell whether the form is gone.
  const remove = async () =>
    (await cat.client.from('inquira_forms').delete().eq('id', form.id).select('id')).data
  expect(await remove()).toEqual([])
  await cat.client.from('inquira_trash').insert({ form_id: form.id }).throwOnError()
  expect((await call({ slug: form.slug })).body.code).toBe('closed')
  expect((await send(form, { name: 'Late' })).body.code).toBe('closed')
  await cat.client.from('inquira_trash').delete().eq('form_id', form.id).throwOnError()
  // Out of the trash the form takes answers again without being published anew.
  expect((await send(form, { name: 'Ole' })).status).toBe(200)
  await cat.client.rpc('inquira_close', { p_form_id: form.id }).throwOnError()
  expect((await send(form, { name: 'Late' })).body.code).toBe('closed')
  // A new visit is refused just above, but this one sent its answer while the form was open and is
  // told so, not that it came too late.
  expect((await send(form, { name: 'Ida' }, { visit, step: 2 })).body).toEqual({ isSent: true })
  await cat.client.from('inquira_trash').insert({ form_id: form.id }).throwOnError()
  // The same delete that did nothing at the start works once the form lies in the trash.
  expect(await remove()).toEqual([{ id: form.id }])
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
  // Asks only for a place to upload to and sends no file, so the sizes here are what the page
  // claims.
  const wish = (name: string, size = 1000) =>
    call({ slug: form.slug, version: form.version, visit, question: 'cv', file: { name, size } })
  expect((await wish('run.exe')).status).toBe(415)
  // The question sets no limit of its own, so the endpoint's default of 10 MB applies and 11 MB
  // are refused.
  expect((await wish('cv.pdf', 11 * 1024 * 1024)).status).toBe(413)
  const { body: former } = await wish('draft.pdf')
  await send(form, { name: 'Ida', cv: former.id }, { visit, isFinal: false })
  const { body: upload } = await wish('my cv.pdf')
  expect(upload).toMatchObject({ contentType: 'application/octet-stream' })
  // The final step names the second file in place of the draft, so only the second may end up tied
  // to the response.
  await send(form, { name: 'Ida', cv: upload.id }, { visit, step: 2 })
  // What was replaced before it was sent is kept no longer than a file that never was.
  const { data: held } = await backend.service
    .from('inquira_files')
    .select('name, response_id')
    .eq('form_id', form.id)
    .order('name')
    .throwOnError()
  expect(held.map(({ name, response_id }) => [name, response_id !== null])).toEqual([
    ['draft.pdf', false],
    ['my cv.pdf', true],
  ])
  // Somebody else's file is none of this visit.
  await send(form, { name: 'Eve', cv: upload.id })
  // Oldest first, so Ida's row comes before Eve's. Eve named an id that her visit doesn't have, so
  // the answer is left out, and as the question is optional the rest is taken.
  const [own, other] = (await stored(form)).map(({ answers }) => answers as Record<string, string>)
  expect(own!.cv).toMatch(/^https:\/\/store\.example\/orvane-hub\/.+\/my cv\.pdf$/)
  expect(other).toEqual({ name: 'Eve' })

  const path = own!.cv!.split('/orvane-hub/')[1]!
  const mayRead = async ({ client }: TestUser) => [
    (await client.rpc('may_use_files', { p_paths: [path] })).data,
    (await client.from('inquira_forms').select('id').eq('id', form.id)).data?.length,
  ]
  // Gives three things at once: whether the file may be read, how many forms are seen and how many
  // answers. For cat that is true, 1 and 2.
  const read = async (who: TestUser) => [...(await mayRead(who)), (await stored(form, who)).length]
  expect([await read(cat), await read(ben)]).toEqual([
    [true, 1, 2],
    [false, 0, 0],
  ])
  const { data: found } = await cat.client
    .from('inquira_responses')
    .select('id')
    .eq('form_id', form.id)
    .limit(1)
    .single()
    .throwOnError()
  // Errors are returned here, not thrown, as the two users are told apart by the kind of error
  // they get.
  const asTask = ({ client }: TestUser) =>
    client.rpc('inquira_do', { p_response_id: found.id, p_action: 'create_task' })
  // For ben the response doesn't seem to exist, and PostgREST answers PT404 as a plain 404. Cat
  // passes that check and fails only at the next, for want of a project.
  expect([(await asTask(ben)).error?.code, (await asTask(cat)).error?.message]).toEqual([
    'PT404',
    'Workstep has no project yet that the task could go to.',
  ])
  // No role is given, and the row lets ben read the form, its answers and its file. The update
  // that follows still changes nothing for him.
  await cat.client.from('inquira_members').insert({ workspace_id, user_id: ben.id }).throwOnError()
  expect(await read(ben)).toEqual([true, 1, 2])
  const changed = await ben.client
    .from('inquira_forms')
    .update({ title: 'Mine' })
    .eq('id', form.id)
    .select()
  expect(changed.data).toEqual([])
  // Not even the form's author may rewrite what a visitor answered. The empty list stands for an
  // error as well as for no row changed.
  const written = await cat.client
    .from('inquira_responses')
    .update({ answers: {} })
    .eq('form_id', form.id)
    .select()
  expect(written.data ?? []).toEqual([])
})

it('passes the forms of somebody who left on to who edits them', async () => {
  const dan = await backend.user('dan')
  // Dan joins only for this test and leaves in the middle of it, so the shared users keep their
  // places for the tests that follow.
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: dan.id, role: 'editor' })
  const { data } = await dan.client
    .from('inquira_forms')
    .insert({
      workspace_id,
      questions,
      settings: { submissionAlertRecipients: 'desk@example.com,Dan@example.com' },
    })
    .select('id')
    .single()
    .throwOnError()
  // The role of editor is what makes ben the one to take over when dan goes.
  await dan.client
    .from('inquira_members')
    .insert({ workspace_id, user_id: ben.id, role: 'editor' })
    .throwOnError()
  const rule = { workspace_id, app: 'inquira', name: 'Thanks', event: 'submitted', is_active: true }
  await dan.client
    .from('rules')
    .insert({ ...rule, scope_id: data.id })
    .throwOnError()
  await dan.client
    .from('workspace_members')
    .delete()
    .match({ workspace_id, user_id: dan.id })
    .throwOnError()
  const { data: form } = await ben.client
    .from('inquira_forms')
    .select('user_id, settings')
    .eq('id', data.id)
    .single()
  // Dan's address is found in spite of its capital letter and gives way to ben's, while the shared
  // desk stays as it was.
  expect(form).toEqual({
    user_id: ben.id,
    settings: { submissionAlertRecipients: 'desk@example.com, ben@example.com' },
  })
  // A workflow acts in the name of whoever answers for it, so it waits until they do.
  const { data: passed } = await ben.client.from('rules').select('name, is_active, problem')
  // The query isn't narrowed to this form, so ben may not see rules on forms that others have kept
  // from him either.
  expect(passed).toEqual([
    { name: 'Thanks', is_active: false, problem: expect.stringContaining('has left') },
  ])
  const { data: told } = await ben.client.from('notices').select('title')
  expect(told).toEqual([{ title: '“Thanks” stopped' }])
})

it('gives every visitor one of the versions that a test compares', async () => {
  const form = await publish()
  const first = await form.publish()
  await cat.client
    .from('inquira_forms')
    .update({ title: 'Kites!' })
    .eq('id', form.id)
    .throwOnError()
  const second = await form.publish()
  const variants = [first, second].map(({ version_id }, i) => ({
    id: String(i),
    name: `Variant ${i}`,
    trafficPercent: 50,
    version_id,
  }))
  const test = { workspace_id, form_id: form.id, name: 'Sign', variants }
  const { data } = await cat.client
    .from('inquira_tests')
    .insert(test)
    .select('id')
    .single()
    .throwOnError()
  // Returned without waiting for it, so the caller can still add throwOnError.
  const run = (p_status: string) => cat.client.rpc('inquira_run_test', { p_id: data.id, p_status })
  await run('running').throwOnError()
  const seen = new Set<string>()
  // If each visit is drawn evenly, the chance that 30 of them miss one of two versions is 2 ×
  // 0.5^30, about one in 500 million.
  for (let visitor = 0; visitor < 30; visitor++) {
    const { status, body } = await call({ slug: form.slug })
    expect(status).toBe(200)
    seen.add(body.version)
  }
  // Comparing the whole set also rules out a third version.
  expect(seen).toEqual(new Set([first.version_id, second.version_id]))
  // What is published now would reach nobody.
  await expect(form.publish()).rejects.toThrow(/Pause or end it/)
  // Pausing the test is enough to lift the block; it needn't be ended.
  await run('paused').throwOnError()
  await form.publish()
})

it('passes them on as well when their author’s account is deleted, and keeps the trash closed', async () => {
  const eve = await backend.user('eve')
  await backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: eve.id, role: 'editor' })
    .throwOnError()
  // Both forms are written and published by eve, and only one goes to the trash, so her leaving
  // has to carry over two different states.
  const [live, trashed] = [await publish({}, eve), await publish({}, eve)]
  await eve.client.from('inquira_trash').insert({ form_id: trashed.id }).throwOnError()
  await backend.service.auth.admin.deleteUser(eve.id)

  const { data } = await ann.client
    .from('inquira_forms')
    .select('id')
    .in('id', [live.id, trashed.id])
  expect(data).toHaveLength(2)
  expect((await call({ slug: live.slug })).status).toBe(200)
  // 410 is what the endpoint answers for a closed form: changing hands must not bring a form back
  // from the trash.
  expect((await call({ slug: trashed.slug })).status).toBe(410)

  // The workspace's owner goes as well, and its admin is left.
  await backend.service.auth.admin.deleteUser(ann.id)
  // No step here puts ben on a list for these forms, and being an admin didn't show him cat's form
  // earlier, so they have to reach him by being passed on.
  const left = await ben.client.from('inquira_forms').select('id').in('id', [live.id, trashed.id])
  expect(left.data).toHaveLength(2)
})
