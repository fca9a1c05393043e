/*
 * Tries the signing of agreements and the work that follows from it against a test backend, with a
 * local HTTP server receiving webhooks and a temporary folder receiving mail. A case sets up rows
 * as a user or as the service, calls run to have due work done, and then looks at rows, requests
 * or letters. Time passes by rewriting columns such as due_at, not by waiting. The cases share one
 * workspace, its users, the received requests and the queued answers, so their order matters, and
 * several switch off or count past what earlier ones left.
 */
import { createHash, createHmac } from 'node:crypto'
import { globSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type IncomingHttpHeaders, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
/** Owns the workspace; Eve edits beside her, Dan stands in for others. */
let ann: TestUser
let eve: TestUser
let dan: TestUser
let workspace_id: string
let folder: string
let receiver: Server
let address: string
/**
 * In order of arrival. A case that counts requests from the start empties it first.
 */
const received: { headers: IncomingHttpHeaders; body: string }[] = []
/** What the receiver answers next; 200 once it is empty. */
const answers: number[] = []

beforeAll(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // PAGE_URL returns in the case about branding, where the logo in a letter has to be addressed
  // through it.
  backend = await openTestBackend({
    PAGE_URL: 'https://sign.example.com',
    ALLOW_LOCAL_CALLS: 'true',
  })
  folder = await mkdtemp(join(tmpdir(), 'inkseal-'))
  backend.context.folder = folder
  ;[ann, eve, dan] = await Promise.all([
    backend.user('ann'),
    backend.user('eve'),
    backend.user('dan'),
  ])
  workspace_id = await backend.workspace(ann, [
    [eve, 'editor'],
    [dan, 'editor'],
  ])
  // The request is read to its end and recorded before it is answered, so whoever got the answer
  // can rely on finding it in received.
  receiver = createServer(async (request, response) => {
    let body = ''
    for await (const chunk of request) body += chunk
    received.push({ headers: request.headers, body })
    response.writeHead(answers.shift() ?? 200).end()
  })
  // Port 0 lets the system pick a free one, so the address can be put together only once the
  // server listens.
  await new Promise<void>((done) => receiver.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(receiver.address() as AddressInfo).port}`
})
afterAll(async () => {
  receiver.close()
  await backend.close()
  await rm(folder, { recursive: true })
})

/** Fails with the reason instead of going on without the data. */
async function get<T>(asked: PromiseLike<{ data: T; error: { message: string } | null }>) {
  const { data, error } = await asked
  if (error) throw new Error(error.message)
  // The type promises more than is checked: without an error, null passes through. The retention
  // case relies on that when it reads a deleted document.
  return data as NonNullable<T>
}
const run = () => backend.service.functions.invoke('run-due-work')
const read = (id: string) =>
  get(backend.service.from('inkseal_documents').select().eq('id', id).maybeSingle())

/**
 * Ann creates it, and values override the defaults. The signing tokens come back with the signers,
 * and complete needs them to sign without anyone logging in.
 */
async function agreement(
  values: object = {},
  signers: object[] = [{ name: 'Olga', email: 'olga@example.com' }],
) {
  const made = await get(
    ann.client.rpc('inkseal_add_envelope', {
      p_document: { workspace_id, title: 'Lease of the mill', file_url: 'none', ...values },
      p_signers: signers as never,
    }),
  )
  return made as unknown as { id: string; signers: { id: string; signing_token: string }[] }
}

/** Opens an agreement, and has everyone sign. */
async function complete({ id, signers }: Awaited<ReturnType<typeof agreement>>) {
  const { service } = backend
  await get(
    service.rpc('inkseal_open_agreement', {
      p_document_id: id,
      p_path: `${workspace_id}/${id}.pdf`,
      p_sha256: '0'.repeat(64),
      p_file_size: 1,
      p_pages: 1,
      p_user_id: ann.id,
    }),
  )
  // One signer after the other, in the order of the array, and consent before the signature.
  for (const { signing_token: token } of signers) {
    const p_entry = { token, can_mail: false }
    await get(service.rpc('inkseal_consent', { p_entry, p_words: 'I agree.' }))
    await get(
      service.rpc('inkseal_sign', {
        p_entry,
        p_values: {},
        p_signature: 'data:image/png;base64,AAAA',
      }),
    )
  }
}

/**
 * What is in more lands beside config, not in it: conditionBranches and errorHandling belong to
 * the step itself. The label repeats the type, which is why a notice further down begins with
 * “wait:”.
 */
const step = (type: string, config: object = {}, more: object = {}) => ({
  id: crypto.randomUUID(),
  type,
  label: type,
  config,
  ...more,
})
/**
 * Without a trigger_event nothing starts it by itself, and the case inserts a run by hand. Eve
 * creates them, so this also shows that an editor may.
 */
const workflow = async (name: string, steps: object[], trigger_event: string | null = null) =>
  (
    await get(
      eve.client
        .from('inkseal_workflows')
        .insert({ workspace_id, name, steps: steps as never, trigger_event })
        .select()
        .single(),
    )
  ).id
const runsOf = (workflow_id: string) =>
  get(
    eve.client
      .from('inkseal_workflow_runs')
      .select('id, status, document_id, inkseal_workflow_step_results (*)')
      .eq('workflow_id', workflow_id)
      .order('started_at'),
  )

it('tells a webhook what happened, signed, and again after a failure', async () => {
  const secret = 'a secret that only both sides know'
  const webhook = await get(
    ann.client
      .from('inkseal_webhooks')
      .insert({
        workspace_id,
        name: 'Books',
        url: address,
        events: ['agreement.completed'],
        secret,
      })
      .select('id')
      .single(),
  )
  // 42501 is what Postgres answers when a privilege is missing. Even Ann, who has just set the
  // secret, cannot read that column back.
  expect((await ann.client.from('inkseal_webhooks').select('secret')).error?.code).toBe('42501')
  const made = await agreement()
  // Queued before the signing, so that the first delivery meets the failure and the second finds
  // the queue empty and gets 200.
  answers.push(500)
  await complete(made)
  await run()
  const log = () =>
    get(ann.client.from('webhook_deliveries').select().eq('webhook_id', webhook.id).single())
  // As single() demands exactly one row, both attempts have to be counted on the same delivery.
  expect(await log()).toMatchObject({ status: 'pending', status_code: 500, attempts: 1 })
  // Eve gets an empty list, not an error: the rows are filtered away from an editor.
  expect((await eve.client.from('webhook_deliveries').select()).data).toEqual([])

  // The failed delivery waits for a later time; this makes it due now.
  await backend.service
    .from('due_work')
    .update({ due_at: new Date().toISOString() })
    .match({ kind: 'webhook-delivery', status: 'waiting' })
  await run()
  expect(await log()).toMatchObject({ status: 'delivered', status_code: 200, attempts: 2 })
  const [first, second] = received
  // Both attempts carry the same id, by which a receiver can tell a repetition from a new event.
  expect(JSON.parse(second!.body)).toMatchObject({
    id: JSON.parse(first!.body).id,
    event: 'agreement.completed',
    data: { agreement: { id: made.id, status: 'completed' } },
  })
  // The header reads t=<digits>,v1=<hex>. The signature covers the time, a dot and the body
  // exactly as sent, so it is checked against the raw text and not against parsed JSON.
  const [, time, signature] = /^t=(\d+),v1=(.+)$/.exec(
    String(second!.headers['x-webhook-signature']),
  )!
  expect(signature).toBe(
    createHmac('sha256', secret).update(`${time}.${second!.body}`).digest('hex'),
  )
  // Otherwise later agreements would be reported to the same receiver and upset the cases that
  // count requests.
  await ann.client.from('inkseal_webhooks').delete().eq('id', webhook.id)
})

it('opens a workspace to a key that was shown once, up to its limit', async () => {
  const key = await get(
    ann.client.rpc('make_api_key', {
      p_app: 'inkseal',
      p_workspace_id: workspace_id,
      p_name: 'Books',
      p_calls_per_minute: 2,
    }),
  )
  // The key itself is not sent to the database, just its SHA-256 digest in hex.
  const use = (p_app = 'inkseal', sent = key) =>
    backend.service
      .rpc('use_api_key', { p_app, p_digest: createHash('sha256').update(sent).digest('hex') })
      .then(({ data }) => data)
  expect(await use()).toMatchObject({ workspace_id, is_over: false })
  // The right key for another app and a key with one character too many are both answered with
  // null, not with an error.
  expect([await use('gridmere'), await use('inkseal', `${key}0`)]).toEqual([null, null])
  // The limit is 2 a minute: the first use was above, this is the second, and the next one is over
  // it.
  await use()
  expect(await use()).toMatchObject({ is_over: true })
  // Searches whole rows as text, so the key would be found in whichever column it had been kept.
  expect(JSON.stringify((await backend.service.from('api_keys').select()).data)).not.toContain(key)
  const denied = await eve.client.rpc('make_api_key', {
    p_app: 'inkseal',
    p_workspace_id: workspace_id,
    p_name: 'Mine',
  })
  expect(denied.error?.code).toBe('42501')
})

it('does what a workflow says when its event comes, and sets itself off with nothing', async () => {
  const template = await get(
    ann.client
      .from('inkseal_templates')
      .insert({ workspace_id, name: 'Handover', file_url: 'none' })
      .select('id')
      .single(),
  )
  // The agreement is no lease, so the condition takes otherwise, the branch at index 1, “Other”.
  // That skips the first tag step and runs the second. The loop makes the webhook after it run
  // once for each signer.
  const id = await workflow(
    'After signing',
    [
      step(
        'condition',
        { field: 'type', value: 'lease', otherwise: '1' },
        { conditionBranches: [{ label: 'Lease' }, { label: 'Other' }] },
      ),
      step('tag', { tags: 'rental' }),
      step('tag', { tags: 'signed, {{signer_name}}' }),
      step('loop', { signers: 'who have signed' }),
      step('webhook', { url: address }),
      step('assign_team', { member: eve.email }),
      step('transform', { name: 'heard', value: '{{document_name}}' }),
      step('webhook', { url: `${address}/gone` }, { errorHandling: 'continue' }),
      step('create_document', { template: template.id }),
      step('archive'),
    ],
    'completed',
  )
  received.length = 0
  // In the order of the calls: Olga and Piet from the loop get 200, and the address ending in
  // /gone gets 404. That step says continue, so the run goes on after it.
  answers.push(200, 200, 404)
  const made = await agreement({}, [
    { name: 'Olga', email: 'olga@example.com' },
    { name: 'Piet', email: 'piet@example.com' },
  ])
  await complete(made)
  await run()

  const document = await read(made.id)
  const folders = await get(ann.client.from('inkseal_folders').select())
  // The tag step comes before the loop, where {{signer_name}} stands for both names; the list is
  // then split at its commas into separate tags.
  expect(document).toMatchObject({
    tags: ['signed', 'Olga', 'Piet'],
    owner_id: eve.id,
    custom_fields: { heard: 'Lease of the mill' },
    folder_id: folders.find(({ name }) => name === 'Archive')?.id,
  })
  const [ran, ...others] = await runsOf(id)
  expect(others).toEqual([])
  expect(ran?.status).toBe('completed')
  // The query orders the runs but not the results nested in them, so these are sorted here by
  // their time of creation.
  const results = ran!.inkseal_workflow_step_results.toSorted((a, b) =>
    a.created_at.localeCompare(b.created_at),
  )
  // Ten steps leave eleven results, as the looped webhook has two, at index 4 and 5. The skipped
  // tag step is recorded too, and the failed call at index 8 does not keep the run from being
  // completed.
  expect(results.map(({ status }) => status)).toEqual([
    'completed',
    'skipped',
    'completed',
    'completed',
    'completed',
    'completed',
    'completed',
    'completed',
    'failed',
    'completed',
    'completed',
  ])
  expect(results[0]?.branch_taken).toBe('Other')
  // A call from within the loop names its signer; the later one, outside it, has none.
  expect(received.map(({ body }) => JSON.parse(body).signer?.name)).toEqual([
    'Olga',
    'Piet',
    undefined,
  ])

  // What it made is signed in turn, and would make the next one.
  const follower = await get(
    ann.client
      .from('inkseal_documents')
      .select('id, inkseal_signers (id)')
      .eq('title', 'Handover — Lease of the mill')
      .single(),
  )
  // The document made from the template has signers of its own, and complete needs their tokens.
  const tokens = await get(
    backend.service
      .from('inkseal_signers')
      .select('id, signing_token')
      .eq('document_id', follower.id),
  )
  await complete({ id: follower.id, signers: tokens })
  await run()
  expect((await read(follower.id)).status).toBe('completed')
  // Still the one run: completing a document that the workflow made has not started the workflow
  // again.
  expect(await runsOf(id)).toHaveLength(1)
  // Keeps the agreements completed in later cases from starting it.
  await eve.client.from('inkseal_workflows').update({ is_active: false }).eq('id', id)
})

it('waits for the decision of whoever was asked, or of who stands in for them', async () => {
  const id = await workflow('Ask first', [
    step('approve', { approver: ann.email }),
    step('tag', { tags: 'approved' }),
  ])
  const made = await agreement()
  await get(
    eve.client
      .from('inkseal_workflow_runs')
      .insert({ workspace_id, workflow_id: id, document_id: made.id })
      .select(),
  )
  // Takes the run as far as the approval, where it stops until someone decides.
  await run()
  const [asked] = await get(
    ann.client.rpc('inkseal_my_approvals', { p_workspace_id: workspace_id }),
  )
  const decide = (user: TestUser) =>
    user.client.rpc('inkseal_decide_step', { p_id: asked!.id, p_is_approved: true })
  // Eve made the workflow and started the run, but Ann was asked, so Eve may not decide.
  expect((await decide(eve)).error?.code).toBe('42501')
  // Nor can the result be written directly, which would get round the function that checks who
  // decides.
  expect(
    (
      await eve.client
        .from('inkseal_workflow_step_results')
        .update({ status: 'completed' })
        .eq('id', asked!.id)
    ).error?.code,
  ).toBe('42501')
  // The same call succeeds further down, once Ann has named Dan for this very document.
  expect((await decide(dan)).error?.code).toBe('42501')

  await get(
    ann.client
      .from('inkseal_delegations')
      .insert({
        workspace_id,
        delegate_name: 'Dan',
        delegate_email: dan.email,
        scope: 'specific-documents',
        scope_values: [made.id],
      })
      .select(),
  )
  // The data is replaced by true, as just the error matters here.
  await get(decide(dan).then(({ error }) => ({ data: true, error })))
  await run()
  expect((await read(made.id)).tags).toEqual(['approved'])
  const [ran] = await runsOf(id)
  expect(ran).toMatchObject({ status: 'completed' })
  // The step keeps who really decided, Dan, and not Ann in whose place he did it.
  expect(ran?.inkseal_workflow_step_results[0]).toMatchObject({
    output: 'Approved by dan',
    decided_by: dan.id,
  })
})

it('stops, and says why, where whoever was asked leaves before deciding', async () => {
  const lia = await backend.user('lia')
  // Serves both to add Lia and, as a filter, to take her out again.
  const place = { workspace_id, user_id: lia.id }
  await backend.service.from('workspace_members').insert({ ...place, role: 'editor' })
  const id = await workflow('Ask Lia', [step('approve', { approver: lia.email })])
  const { id: document_id } = await agreement()
  await get(
    eve.client
      .from('inkseal_workflow_runs')
      .insert({ workspace_id, workflow_id: id, document_id })
      .select(),
  )
  await run()
  expect(await runsOf(id)).toMatchObject([{ status: 'running' }])
  await backend.service.from('workspace_members').delete().match(place)
  // No due_at is moved here: the next turn has to notice by itself that nobody is left to decide.
  await run()
  expect(await runsOf(id)).toMatchObject([{ status: 'failed' }])
  const told = await get(
    eve.client.from('inkseal_notifications').select().eq('document_id', document_id),
  )
  expect(told.map(({ description }) => description).join()).toMatch(/left before deciding/)
})

it('calls again after an outage, waits until its time, and tells people when it has to give up', async () => {
  // The webhook is tried again after a failure, while the wait ends the run when its time is over,
  // so the tag step is not reached.
  const id = await workflow('Tell the archive', [
    step('webhook', { url: address }, { errorHandling: 'retry' }),
    step('wait', { event: 'signed', amount: '2' }),
    step('tag', { tags: 'never' }),
  ])
  const made = await agreement()
  await get(
    eve.client
      .from('inkseal_workflow_runs')
      .insert({ workspace_id, workflow_id: id, document_id: made.id })
      .select(),
  )
  /** Lets as much time pass as the run waits for. */
  const wake = async () => {
    // The run and the entry in due_work each have a time of their own, and both are moved.
    const due_at = new Date().toISOString()
    await backend.service.from('inkseal_workflow_runs').update({ due_at }).eq('workflow_id', id)
    await backend.service
      .from('due_work')
      .update({ due_at })
      .match({ kind: 'inkseal-workflow', status: 'waiting' })
    await run()
  }
  received.length = 0
  // Two outages and then a success, so three requests in all.
  answers.push(503, 503, 200)
  await run()
  await run()
  // The second turn came at once and sent nothing, because the next attempt was not due yet.
  expect(received).toHaveLength(1)
  // Each waking allows one more attempt: the first gets 503 again, the second 200, after which the
  // run goes on to its wait step.
  await wake()
  await wake()
  expect(received).toHaveLength(3)
  const notices = () =>
    get(ann.client.from('inkseal_notifications').select('title, description').eq('type', 'failed'))
  // Earlier cases leave notices of the same type, so only what comes after these is compared.
  const before = await notices()
  // Moving the time to now ends the wait without the signature it was for.
  await wake()
  const [ran] = await runsOf(id)
  expect(ran?.status).toBe('failed')
  expect((await notices()).slice(before.length)).toEqual([
    {
      title: 'The workflow “Tell the archive” has stopped',
      description: 'wait: It did not happen in time.',
    },
  ])
})

it('hands over the signatures of those who are away, and nobody else’s', async () => {
  const made = await agreement({ document_type: 'nda' }, [
    { name: 'Ann', email: ann.email },
    { name: 'Eve', email: eve.email },
  ])
  const open = (p_document_id: string) =>
    get(
      backend.service
        .rpc('inkseal_open_agreement', {
          p_document_id,
          p_path: 'x.pdf',
          p_sha256: '0'.repeat(64),
          p_file_size: 1,
          p_pages: 1,
          p_user_id: ann.id,
        })
        .then(({ error }) => ({ data: true, error })),
    )
  // The address has a space and a capital letter that are gone in the signer expected below.
  // Nobody is named as the one who delegates; the history shows that it is whoever inserts the
  // row.
  const delegation = {
    workspace_id,
    delegate_name: 'Dan',
    delegate_email: ' Dan@example.com ',
    scope: 'specific-types',
    scope_values: ['nda'],
  }
  // Eve tries to hand over Ann’s signatures by naming her, and is refused.
  const forged = { ...delegation, delegator_id: ann.id }
  expect((await eve.client.from('inkseal_delegations').insert(forged)).error?.code).toBe('42501')

  await get(ann.client.from('inkseal_delegations').insert(delegation).select())
  await backend.service.rpc('inkseal_delegate_signers', { p_document_id: made.id })
  // Ann’s place now has Dan’s name and address, in the same position, while Eve’s stays as it was.
  const signers = await get(
    ann.client
      .from('inkseal_signers')
      .select('name, email')
      .eq('document_id', made.id)
      .order('order_position'),
  )
  expect(signers).toEqual([
    { name: 'Dan', email: 'dan@example.com' },
    { name: 'Eve', email: eve.email },
  ])
  const history = await get(
    ann.client.from('inkseal_audit_trail').select('action, metadata').eq('document_id', made.id),
  )
  expect(history).toContainEqual({
    action: 'delegated',
    metadata: expect.objectContaining({ from: 'Ann', to: 'Dan' }),
  })

  // He reads another one, which tells him for whom; the first entries kept no names.
  const shown = await agreement({ document_type: 'nda' }, [{ name: 'Ann', email: ann.email }])
  await backend.service.rpc('inkseal_delegate_signers', { p_document_id: shown.id })
  await open(shown.id)
  // Dan comes in as a logged-in user with the document’s id, without a signing token.
  const p_entry = { document_id: shown.id, user_id: dan.id }
  expect(await get(backend.service.rpc('inkseal_read_ceremony', { p_entry }))).toMatchObject({
    signer: { name: 'Dan', stands_in_for: 'Ann' },
  })
  // Writes an entry without metadata. It has to come before the delegation is revoked, since it
  // finds its signer by the name Dan, which Ann’s replaces afterwards.
  await backend.context.engine.asOwner((db) =>
    db.query(
      `insert into public.inkseal_audit_trail (document_id, signer_id, action)
       select document_id, id, 'opened' from public.inkseal_signers where document_id = $1 and name = 'Dan'`,
      [made.id],
    ),
  )

  // Expired meanwhile, and perhaps extended once she is back.
  const late = await agreement({ document_type: 'nda' }, [{ name: 'Ann', email: ann.email }])
  await backend.service.rpc('inkseal_delegate_signers', { p_document_id: late.id })
  // Nothing is sent yet: the query goes out when it is awaited, with the filter that the next line
  // adds.
  const ended = backend.service.from('inkseal_documents').update({ status: 'expired' })
  await get(ended.eq('id', late.id).select())

  // Back from her holiday, she signs herself, and gets a link that works.
  await get(
    ann.client
      .from('inkseal_delegations')
      .update({ status: 'revoked' })
      .eq('workspace_id', workspace_id)
      .eq('scope', 'specific-types')
      .select(),
  )
  // Opened only after the revocation, so that it is Ann the next turn writes to.
  await open(made.id)
  await run()
  const back = await get(
    backend.service
      .from('inkseal_signers')
      .select('name, email, notified_at, mail_error')
      .eq('document_id', made.id)
      .order('order_position')
      .limit(1)
      .single(),
  )
  expect(back).toMatchObject({ name: 'Ann', email: ann.email, mail_error: expect.any(String) })
  const events = await get(ann.client.rpc('inkseal_audit_events', { p_workspace_id: workspace_id }))
  // Expects two entries, the one inserted by hand and the one from Dan’s reading. Both must still
  // name him, although Ann is the signer again. Within this case the name read hides the helper
  // declared at the top.
  const read = events.filter(({ action }) => action === 'opened' || action === 'viewed')
  expect(read.map(({ actor }) => actor)).toEqual(Array(2).fill('Dan <dan@example.com>'))
  const signersOfLate = backend.service.from('inkseal_signers').select('name, mail_error')
  // Ann has her place back on the expired agreement as well, but with no trace of a letter, unlike
  // on the open one.
  expect(await get(signersOfLate.eq('document_id', late.id))).toEqual([
    { name: 'Ann', mail_error: null },
  ])

  await get(
    ann.client
      .from('inkseal_delegation_policies')
      .insert({ workspace_id, name: 'Short', rule: { kind: 'most_days', days: 14 } })
      .select(),
  )
  // The same delegation was accepted before the policy existed. It has no end, so a limit of 14
  // days rules it out.
  const endless = await ann.client.from('inkseal_delegations').insert(delegation).select()
  expect(endless.error?.message).toBe('Here a delegation ends after at most 14 days.')
})

it('shows what a retention policy would take, then takes that and no running agreement', async () => {
  const files = ann.client.storage.from('inkseal-documents')
  // Returns the public address for file_url. The path, workspace and then name, is the one looked
  // for after the deletion.
  const stored = async (name: string) => {
    const path = `${workspace_id}/${name}.pdf`
    await get(files.upload(path, new Blob(['%PDF']), { contentType: 'application/pdf' }))
    return files.getPublicUrl(path).data.publicUrl
  }
  // The order of the keys counts, because the titles left at the end are compared in that order.
  // Running is the one never signed; needed is the one another document refers to.
  const made = {
    old: await agreement({ title: 'Old', document_type: 'offer', file_url: await stored('old') }),
    held: await agreement({ title: 'Held', document_type: 'deed' }),
    running: await agreement({ title: 'Running', document_type: 'offer' }),
    fresh: await agreement({ title: 'Fresh', document_type: 'offer' }),
    personal: await agreement({ title: 'For Olga', document_type: 'letter' }),
    needed: await agreement({ title: 'Only copy', document_type: 'offer' }),
  }
  for (const one of [made.old, made.held, made.fresh, made.personal, made.needed]) {
    await complete(one)
  }
  const document = { workspace_id, title: 'Offer', agreement_id: made.needed.id }
  const paper = await get(
    backend.service.from('scrivana_documents').insert(document).select('id').single(),
  )
  // Leaves the signer’s name and address in step results and planned work, where the anonymizing
  // has to find them too.
  const letters = await workflow('Write to them', [
    step('email', { to: 'signers', subject: 'Thanks', message: 'Hello {{signer_name}}' }),
  ])
  await get(
    eve.client
      .from('inkseal_workflow_runs')
      .insert({ workspace_id, workflow_id: letters, document_id: made.personal.id })
      .select(),
  )
  await run()
  // A hundred days, which is past the 90 of “Clear out”.
  const past = new Date(Date.now() - 100 * 24 * 3_600_000).toISOString()
  await backend.service
    .from('inkseal_documents')
    .update({ completed_at: past, created_at: past })
    .in('id', [made.old.id, made.held.id, made.needed.id])
  // Has only its creation moved, as it was never completed; being old alone must not get it
  // deleted.
  await backend.service
    .from('inkseal_documents')
    .update({ created_at: past })
    .eq('id', made.running.id)

  const policies = await get(
    ann.client
      .from('inkseal_retention_policies')
      .insert([
        {
          workspace_id,
          name: 'Clear out',
          action: 'delete',
          retention_days: 90,
          document_types: [],
          legal_hold: false,
          is_active: false,
        },
        {
          workspace_id,
          name: 'Lawsuit',
          action: 'archive',
          retention_days: 1,
          legal_hold: true,
          document_types: ['deed'],
          // Begins at once all the same.
          is_active: false,
        },
        {
          workspace_id,
          name: 'Forget people',
          action: 'anonymize',
          retention_days: 1,
          legal_hold: false,
          document_types: ['letter'],
          is_active: true,
        },
      ])
      .select(),
  )
  // Its document_types are empty, which means no restriction: the preview lists a deed beside the
  // offers.
  const id = policies.find(({ name }) => name === 'Clear out')!.id
  const preview = await get(ann.client.rpc('inkseal_retention_preview', { p_policy_id: id }))
  // Lists what is old enough along with the reason that keeps it, null where nothing does. The
  // fresh, the running and the personal one are not in it.
  expect(preview.map(({ title, held_by }) => [title, held_by]).sort()).toEqual([
    ['Held', 'Under a legal hold'],
    ['Old', null],
    ['Only copy', 'The signed copy of a document in Scrivana'],
  ])
  // Two days are enough for “Forget people”, which waits one, but not for “Clear out”, which waits
  // 90.
  await backend.service
    .from('inkseal_documents')
    .update({ completed_at: new Date(Date.now() - 2 * 24 * 3_600_000).toISOString() })
    .eq('id', made.personal.id)
  // None begins to act before someone has seen what it takes.
  await run()
  // “Forget people” was inserted with is_active true, and even so the letter has kept its title.
  expect([await read(made.old.id), await read(made.personal.id)]).toMatchObject([
    { title: 'Old' },
    { title: 'For Olga' },
  ])

  // A function, because each use needs a query of its own.
  const own = () => ann.client.from('inkseal_retention_policies')
  await own().update({ is_active: true }).eq('workspace_id', workspace_id)
  await run()
  const left = await Promise.all(
    Object.values(made).map(async ({ id }) => (await read(id))?.title ?? null),
  )
  // Old is gone; Held and Only copy are kept back; Running was never completed and Fresh only just
  // now; the letter stays, but under a title without a name.
  expect(left).toEqual([null, 'Held', 'Running', 'Fresh', 'Anonymized agreement', 'Only copy'])
  expect((await files.download(`${workspace_id}/old.pdf`)).data).toBeNull()
  // Gathers the document’s row with its signers, history, signatures and runs, and the work
  // planned for it, then searches it all as one text for the name and for signature images.
  const trace = await get(
    backend.service
      .from('inkseal_documents')
      .select(
        '*, inkseal_signers (*), inkseal_audit_trail (*), inkseal_signatures (*), inkseal_workflow_runs (*, inkseal_workflow_step_results (*))',
      )
      .eq('id', made.personal.id),
  )
  const work = await get(
    backend.service.from('due_work').select('payload').eq('lane', made.personal.id),
  )
  expect(JSON.stringify([trace, work])).not.toMatch(/olga|data:image/i)
  const events = await get(
    ann.client
      .from('inkseal_retention_events')
      .select('document_title, outcome')
      .order('outcome')
      .order('document_title'),
  )
  expect(events).toEqual([
    { document_title: 'Anonymized agreement', outcome: 'anonymized' },
    { document_title: 'Old', outcome: 'deleted' },
    { document_title: 'Held', outcome: 'held' },
    { document_title: 'Only copy', outcome: 'held' },
  ])
  // Asks what “Clear out” could still take, at most 9. Nothing at first; once the document that
  // refers to it is deleted, Only copy is no longer held.
  const next = () =>
    get(backend.service.rpc('inkseal_next_retained', { p_policy_id: id, p_most: 9 }))
  expect(await next()).toEqual([])
  await backend.service.from('scrivana_documents').delete().eq('id', paper.id).throwOnError()
  expect(await next()).toEqual([made.needed.id])
  // A shorter period takes in more agreements, so the change switches the policy off again until
  // someone activates it.
  const wider = await get(own().update({ retention_days: 1 }).eq('id', id).select().single())
  expect(wider.is_active).toBe(false)
})

it('tells whoever is left that the time to sign has run out, once the agreement’s owner is gone', async () => {
  const lou = await backend.user('lou')
  const place = { workspace_id, user_id: lou.id }
  await backend.service.from('workspace_members').insert({ ...place, role: 'editor' })
  const { id } = await agreement()
  // Lou has to be a member while the agreement is handed over, and leaves afterwards, so that the
  // owner is no longer in the workspace.
  await get(ann.client.from('inkseal_documents').update({ owner_id: lou.id }).eq('id', id).select())
  await backend.service.from('workspace_members').delete().match(place).throwOnError()
  // The replica role keeps ordinary triggers from firing, so the row can be set to pending and
  // expired directly. The update joins the CTE, which makes the setting take effect first, and
  // true limits it to this transaction.
  await backend.context.engine.asOwner((db) =>
    db.query(
      `with quiet as materialized (select set_config('session_replication_role', 'replica', true))
       update public.inkseal_documents set status = 'pending', expires_at = now() from quiet where id = $1`,
      [id],
    ),
  )
  expect(await get(backend.service.rpc('inkseal_expire', { p_document_id: id }))).toBe(true)
  const told = ann.client.from('inkseal_notifications').select('type').eq('document_id', id)
  expect(await get(told)).toEqual([{ type: 'expired' }])
})

it('writes to people about what they chose, as one letter when their quiet hours are over', async () => {
  // Gives the subjects of the letters to Eve; letters to others add nothing to the list.
  const letters = () =>
    globSync(join(folder, 'mail/*.eml')).flatMap((file) => {
      const text = readFileSync(file, 'utf8')
      return text.includes(`To: ${eve.email}`) ? [/^Subject: (.*)$/m.exec(text)?.[1]] : []
    })
  // The 24 keeps the sum from being negative: at 00 UTC, hour(-1) is 23:00, and at 23 UTC, hour(2)
  // is 01:00. Quiet hours from -1 to 2 therefore have begun whenever the case runs.
  const hour = (from: number) =>
    `${String((new Date().getUTCHours() + from + 24) % 24).padStart(2, '0')}:00`
  await get(
    eve.client
      .from('inkseal_notification_preferences')
      .upsert(
        {
          user_id: eve.id,
          email_on_signed: false,
          quiet_hours_start: hour(-1),
          quiet_hours_end: hour(2),
        },
        { onConflict: 'user_id' },
      )
      .select(),
  )
  // Sends what earlier cases left due, so that the count begins after it.
  await run()
  const before = letters().length
  const made = await agreement()
  // Being made owner gives Eve one notice, and Ann’s comment gives her another.
  await ann.client.from('inkseal_documents').update({ owner_id: eve.id }).eq('id', made.id)
  await get(
    ann.client
      .from('inkseal_comments')
      .insert({ document_id: made.id, content: 'Page 2?' })
      .select(),
  )
  await run()
  expect(letters()).toHaveLength(before)
  const waiting = await get(
    eve.client.from('inkseal_notifications').select('type, mail_at').eq('document_id', made.id),
  )
  expect(waiting.map(({ type }) => type).sort()).toEqual(['assigned', 'comment'])
  // Both wait for the same moment, the end of the quiet hours, which is what lets them go out as
  // one letter.
  expect(new Set(waiting.map(({ mail_at }) => mail_at))).toHaveProperty('size', 1)
  expect(waiting[0]?.mail_at).toContain(`T${hour(2)}:00`)

  const now = new Date().toISOString()
  await backend.service
    .from('inkseal_notifications')
    .update({ mail_at: now })
    .eq('document_id', made.id)
  // Whoever was taken out meanwhile hears no more of it.
  for (const [role, told] of [
    ['guest', []],
    ['editor', ['2 notices about your agreements']],
  ] as const) {
    await backend.service
      .from('workspace_members')
      .update({ role })
      .match({ workspace_id, user_id: eve.id })
    // Sets the entry back to waiting for both rounds. The one as a guest sends nothing and leaves
    // the notices unsent, so that the one as an editor still finds both.
    await backend.service
      .from('due_work')
      .update({ due_at: now, status: 'waiting' })
      .eq('kind', 'inkseal-notice-mail')
    await run()
    expect(letters().slice(before)).toEqual(told)
  }
})

it('writes to signers, and shows them their page, in the look of the workspace', async () => {
  // The name contains markup, and the subject a line break and a placeholder that nothing fills,
  // to see what becomes of each in the letter.
  await get(
    ann.client
      .from('inkseal_branding')
      .upsert(
        {
          workspace_id,
          company_name: 'Solberg <Mill>',
          primary_color: '#0f766e',
          logo_url: `http://127.0.0.1:5000/storage/v1/object/public/branding/${workspace_id}/logo.png`,
          email_subject_template: '{{company}}: {{document_name}}\n{{nobody}}',
          email_body_template: 'Dear {{signer_name}},\nuntil {{expiry_date}}',
          signing_button_text: 'Begin',
        },
        { onConflict: 'workspace_id' },
      )
      .select(),
  )
  // No error here, but no row changed either: an editor’s update finds nothing it may write to.
  expect(
    (
      await eve.client
        .from('inkseal_branding')
        .update({ company_name: 'Eve' })
        .eq('workspace_id', workspace_id)
        .select()
    ).data,
  ).toEqual([])
  const made = await agreement({ expires_at: '2099-01-02T00:00:00Z' }, [
    { name: 'Rosa', email: 'rosa@example.com' },
  ])
  await get(
    backend.service.rpc('inkseal_open_agreement', {
      p_document_id: made.id,
      p_path: 'x.pdf',
      p_sha256: '0'.repeat(64),
      p_file_size: 1,
      p_pages: 1,
      p_user_id: ann.id,
    }),
  )
  // Plans the letter to the signer directly; the turn after it writes it.
  await get(
    backend.service.rpc('schedule_work', {
      p_kind: 'inkseal-next-signer',
      p_payload: { document_id: made.id },
    }),
  )
  await run()
  // Finds the letter by its receiver, as the folder holds those of earlier cases too. The HTML
  // lies beside it under the same name.
  const file = globSync(join(folder, 'mail/*.eml')).find((one) =>
    readFileSync(one, 'utf8').includes('To: rosa@example.com'),
  )
  const letter = readFileSync(file!.replace('.eml', '.html'), 'utf8')
  // The name is escaped, the line break has become a space, and the unknown placeholder stays as
  // it was written.
  expect(letter).toContain('<title>Solberg &lt;Mill&gt;: Lease of the mill {{nobody}}</title>')
  // In the body a line break turns into <br>, and the time of expiry is written out with its zone.
  expect(letter).toContain('Dear Rosa,<br>until 2 Jan 2099, 00:00 (UTC)')
  expect(letter).toContain('background:#0f766e;color:#ffffff')
  // The logo was saved with a local address; in the letter it has the public one, which a mail
  // program can reach.
  expect(letter).toContain(`https://sign.example.com/storage/v1/object/public/branding/`)
  const page = await get(
    backend.service.rpc('inkseal_read_ceremony', {
      p_entry: { token: made.signers[0]!.signing_token, can_mail: false },
    }),
  )
  // The page gets the name unescaped, as data and not as markup, and the logo as a path without a
  // host.
  expect(page).toMatchObject({
    sender: {
      company: 'Solberg <Mill>',
      logo_url: `/storage/v1/object/public/branding/${workspace_id}/logo.png`,
      look: { button: 'Begin', is_powered: true },
    },
  })
})
