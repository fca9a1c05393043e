/*
 * Checks API keys, webhooks and tests between versions of a form, in a workspace where Ben is an
 * editor beside Ann. publish makes and publishes a form through a user's client, and answer fills
 * it in as a new visitor through inquira-form. The tests share rows and depend on their order: the
 * last one needs the webhooks made in the second, and it removes Ben, whose forms the first one
 * uses.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  workspace_id = await backend.workspace(ann, [[ben, 'editor']])
})
afterAll(() => backend.close())

const question = { id: 'name', type: 'short_text', title: 'Name', required: true }

/**
 * Inserts the form and then publishes it. The version_id belongs to this publishing; publishing
 * the same form again gives another.
 */
async function publish({ client }: TestUser, title: string, questions: object[] = [question]) {
  const { data } = await client
    .from('inquira_forms')
    .insert({ workspace_id, title, questions: questions as never })
    .select('id')
    .single()
    .throwOnError()
  const form = await client.rpc('inquira_publish', { p_form_id: data.id }).throwOnError()
  return form.data as unknown as { id: string; slug: string; version_id: string }
}

/**
 * Sends no authorization header, so the call comes from a visitor who isn't signed in.
 */
const post = (name: string, body: object) =>
  backend.app.fetch(
    new Request(`http://backend.test/functions/v1/${name}`, {
      method: 'POST',
      body: JSON.stringify(body),
    }),
  )

/**
 * Shared by all tests here, so that each answer counts as a visit of its own.
 */
let visits = 0
async function answer(form: { slug: string }, answers: object, isFinal = true) {
  visits += 1
  // The first is "visit-", 39 zeros and a 1, which makes 46 characters.
  const visit = `visit-${String(visits).padStart(40, '0')}`
  // The first call tells which version this visitor gets, and the second hands the answers in
  // under it. The version is returned too, so that a test can see which one was served.
  const { version } = await (await post('inquira-form', { slug: form.slug })).json()
  const step = { slug: form.slug, version, visit, step: 1, isFinal, answers, language: 'en' }
  const response = await post('inquira-form', step)
  return { status: response.status, version }
}

it('opens the forms of a key’s maker, and no colleague’s', async () => {
  const own = await publish(ann, 'Own')
  const other = await publish(ben, 'Other')
  await answer(own, { name: 'Ida' })
  await answer(other, { name: 'Bo' })
  const make = (p_permissions: string[]) =>
    ann.client
      .rpc('inquira_make_key', { p_workspace_id: workspace_id, p_name: 'CRM', p_permissions })
      .throwOnError()
  const { data: key } = await make(['read'])
  // Uses the key that may read unless another is passed, so the calls below name a key where the
  // key matters.
  const ask = async (path: string, method = 'GET', bearer = key) => {
    const response = await backend.app.fetch(
      new Request(`http://backend.test/functions/v1/inquira-api/${path}`, {
        method,
        headers: { authorization: `Bearer ${bearer}` },
      }),
    )
    return { status: response.status, body: await response.json() }
  }
  expect((await ask('forms')).body.forms).toMatchObject([{ title: 'Own' }])
  const { body } = await ask(`forms/${own.id}/responses`)
  expect(body.responses).toMatchObject([
    { respondent: 'Ida', answers: [{ question: 'Name', answer: 'Ida' }] },
  ])
  // Reading a colleague's form gives an empty list, while closing it with a key that may write
  // gives a 404 further down.
  expect((await ask(`forms/${other.id}/responses`)).body.responses).toEqual([])
  const [{ id }] = body.responses
  // 403 stands for a known key without the permission, and 401 for a key that isn't known.
  expect((await ask(`responses/${id}`, 'DELETE')).status).toBe(403)
  expect((await ask('forms', 'GET', 'inquira_wrong')).status).toBe(401)
  expect((await ask(`forms/${own.id}/close`, 'POST')).status).toBe(403)
  const { data: writing } = await make(['write'])
  expect((await ask(`forms/${other.id}/close`, 'POST', writing)).status).toBe(404)
  expect((await ask(`forms/${own.id}/close`, 'POST', writing)).body.form.status).toBe('closed')
  // The form is closed by now, so this answer must be refused. Publishing it again on the next
  // line puts it back.
  expect((await answer(own, { name: 'Late' })).status).not.toBe(200)
  expect((await ask(`forms/${own.id}/publish`, 'POST', writing)).body.form.status).toBe('published')
  const { data: deleting } = await make(['delete'])
  expect((await ask(`responses/${id}`, 'DELETE', deleting)).status).toBe(200)
  // Ida's was the one response to this form, since the late one was refused, so nothing is left.
  expect((await ask(`forms/${own.id}/responses`)).body.responses).toEqual([])
})

it('tells the webhooks of a form’s author alone', async () => {
  const hook = ({ client }: TestUser) =>
    client
      .rpc('inquira_make_webhook', {
        p_workspace_id: workspace_id,
        p_name: 'Hook',
        p_url: 'https://hooks.example.com/a',
        p_events: ['submission.created'],
      })
      .throwOnError()
  // Both make the same webhook for the same event, so they differ in nothing but their maker.
  await hook(ann)
  await hook(ben)
  await answer(await publish(ann, 'Told'), { name: 'Ida' })
  // Reads all deliveries as the database's owner. toMatchObject also compares the length of the
  // list, so a delivery to Ben's webhook would fail the test.
  const { rows } = await backend.context.engine.asOwner((db) =>
    db.query<{ created_by: string; payload: { response: { respondent: string } } }>(
      'select w.created_by, d.payload from webhook_deliveries d join inquira_webhooks w on w.id = d.webhook_id',
    ),
  )
  expect(rows).toMatchObject([{ created_by: ann.id, payload: { response: { respondent: 'Ida' } } }])
})

it('shares visitors out among the versions of a running test', async () => {
  const form = await publish(ann, 'Tested')
  // A changed title, published again, gives the form a second version to test against the first.
  await ann.client
    .from('inquira_forms')
    .update({ questions: [{ ...question, title: 'Your name' }] as never })
    .eq('id', form.id)
    .throwOnError()
  const { data: later } = await ann.client
    .rpc('inquira_publish', { p_form_id: form.id })
    .throwOnError()
  const second = (later as unknown as { version_id: string }).version_id
  // Shares of 100 and 0 take chance out of it: while the test runs, a visitor must get variant a.
  const share = (version_id: string, trafficPercent: number, id: string) => ({
    id,
    version_id,
    trafficPercent,
  })
  const { data: test } = await ann.client
    .from('inquira_tests')
    .insert({
      workspace_id,
      form_id: form.id,
      name: 'Wording',
      variants: [share(form.version_id, 100, 'a'), share(second, 0, 'b')] as never,
    })
    .select('id')
    .single()
    .throwOnError()
  // Before the test runs, the version published last is served.
  expect((await answer(form, { name: 'Before' })).version).toBe(second)
  const run = (p_status: string, more = {}) =>
    ann.client.rpc('inquira_run_test', { p_id: test.id, p_status, ...more }).throwOnError()
  await run('running')
  expect((await answer(form, { name: 'Within' })).version).toBe(form.version_id)
  const { data: figures } = await ann.client
    .rpc('inquira_test_figures', { p_workspace_id: workspace_id })
    .throwOnError()
  // The answer "Within" is the one submission to the first version so far, as "Before" went to the
  // second. The number of views is left open.
  expect(figures.find(({ version_id }) => version_id === form.version_id)).toMatchObject({
    views: expect.any(Number),
    submissions: 1,
  })
  // Variant a is the older version, so being served after the end shows that the winner counts and
  // not the latest publishing.
  await run('completed', { p_winner: 'a' })
  expect((await answer(form, { name: 'After' })).version).toBe(form.version_id)
})

it('passes webhooks on with the forms of an author who leaves, and has them wait for a look', async () => {
  const members = backend.service.from('workspace_members')
  await members.delete().match({ workspace_id, user_id: ben.id }).throwOnError()
  // False sorts before true in PostgreSQL, so the stopped webhook comes first. The query is sent
  // when it is awaited below, after Ben's removal.
  const hooks = ann.client.from('inquira_webhooks').select('name, is_active').order('is_active')
  // Ann now sees two: her own, still active, and the one that was Ben's, switched off.
  expect((await hooks).data).toEqual([
    { name: 'Hook', is_active: false },
    { name: 'Hook', is_active: true },
  ])
  // The single notice shows that Ann is told of the webhook that stopped, and not of her own.
  const told = ann.client.from('notices').select('title, place').eq('event', 'webhook_stopped')
  expect((await told).data).toEqual([{ title: '“Hook” stopped', place: 'webhooks' }])
})
