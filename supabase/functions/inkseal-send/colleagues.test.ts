/*
 * Checks what an editor can and cannot do to a colleague's agreements and other records, through
 * workflows, direct changes, shared devices and legal holds. Ann makes the workspace and Eve joins
 * it as an editor. The tests share the backend, these users and one uploaded PDF, but each makes
 * agreements of its own with the agreement helper. Attempts go through the users' own clients; the
 * service client prepares rows, runs due work and reads the outcome.
 */
import { PDFDocument } from '@cantoo/pdf-lib'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
/** An editor beside Ann, to whom nothing of this belongs. */
let eve: TestUser
let workspaceId: string
let file_url: string

beforeAll(async () => {
  backend = await openTestBackend({ PAGE_URL: 'https://sign.example.com' })
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  workspaceId = await backend.workspace(ann, [[eve, 'editor']])
  const pdf = await PDFDocument.create()
  pdf.addPage()
  const files = ann.client.storage.from('inkseal-documents')
  const path = `${workspaceId}/${crypto.randomUUID()}.pdf`
  await files.upload(path, await pdf.save(), { contentType: 'application/pdf' })
  file_url = files.getPublicUrl(path).data.publicUrl
})
afterAll(() => backend.close())

async function ok<T>(asked: PromiseLike<{ data: T; error: { message: string } | null }>) {
  const { data, error } = await asked
  if (error) throw new Error(error.message)
  return data as NonNullable<T>
}
/**
 * Makes an agreement from the shared file with Piet as its signer, and gives its id. It belongs to
 * whoever's client makes it, and it starts as a draft.
 */
const agreement = async (who = ann) =>
  (
    (await ok(
      who.client.rpc('inkseal_add_envelope', {
        p_document: { workspace_id: workspaceId, title: 'Lease', file_url },
        p_signers: [{ name: 'Piet', email: 'piet@example.com', fields: [] }],
      }),
    )) as { id: string }
  ).id
/**
 * Uses the service client, so the outcome is seen whatever the row rules would show to Ann or Eve.
 */
const read = (id: string) =>
  ok(backend.service.from('inkseal_documents').select('status, owner_id').eq('id', id).single())
/**
 * The tests insert workflow runs as rows and then call this, before they look at what the runs
 * did.
 */
const runDueWork = () => backend.service.functions.invoke('run-due-work')

it('sends nothing of a colleague’s, and gives none of it away, by a workflow', async () => {
  // One stays a draft and the other is sent, so that giving away is tried on a pending agreement
  // and sending on one that could still go out.
  const [draft, sent] = [await agreement(), await agreement()]
  await ok(ann.client.functions.invoke('inkseal-send', { body: { document_id: sent } }))
  // Makes a workflow of a single step and gives its id. The member in config is Eve, so an
  // assign_team step that worked would show up as a changed owner_id.
  const workflow = async (who: TestUser, type: string, trigger_event: string | null = null) =>
    (
      await ok(
        who.client
          .from('inkseal_workflows')
          .insert({
            workspace_id: workspaceId,
            name: type,
            steps: [{ id: 'a', type, label: type, config: { member: eve.email } }],
            trigger_event,
          })
          .select('id')
          .single(),
      )
    ).id
  // Gives the error code, or undefined if the row went in. It doesn't throw, so a refused start
  // lets the test go on.
  const start = (who: TestUser, workflow_id: string, document_id: string, more = {}) =>
    who.client
      .from('inkseal_workflow_runs')
      .insert({ workspace_id: workspaceId, workflow_id, document_id, ...more })
      .then(({ error }) => error?.code)
  const [give, send, byAnn] = [
    await workflow(eve, 'assign_team'),
    await workflow(eve, 'send'),
    await workflow(ann, 'send'),
  ]
  // Whether these three are refused at once or come to nothing later is left open: the reads after
  // runDueWork decide. The third has Eve start Ann's own workflow on Ann's draft.
  await start(eve, give, sent)
  await start(eve, send, draft)
  await start(eve, byAnn, draft)
  // A run that claims to come from an event must be refused at once. 42501 is PostgreSQL's code
  // for insufficient privilege.
  expect(await start(eve, byAnn, draft, { event: 'created' })).toBe('42501')
  // Nor by waiting for it to be made.
  await workflow(eve, 'assign_team', 'created')
  // Made after the workflow that waits for 'created', so that its making could set that one off.
  const next = await agreement()
  await runDueWork()
  expect(await read(sent)).toEqual({ status: 'pending', owner_id: ann.id })
  expect(await read(draft)).toEqual({ status: 'draft', owner_id: ann.id })
  expect(await read(next)).toEqual({ status: 'draft', owner_id: ann.id })

  // The counterpart: each starts a sending of her own agreement, and both go out. It also shows
  // that the sending workflows do work, so the drafts above didn't stay drafts for want of a
  // working step.
  const own = await agreement(eve)
  await start(eve, send, own)
  await start(ann, byAnn, draft)
  await runDueWork()
  expect([(await read(own)).status, (await read(draft)).status]).toEqual(['pending', 'pending'])
})

it('leaves an agreement that goes out by itself as its sender planned it', async () => {
  const id = await agreement()
  // An hour ahead (3,600,000 ms), so the agreement is planned but not due while the test runs.
  const scheduled_send_at = new Date(Date.now() + 3_600_000).toISOString()
  await ok(ann.client.from('inkseal_documents').update({ scheduled_send_at }).eq('id', id))
  // These queries are built here and sent when Promise.all awaits them.
  const attempts = [
    eve.client.from('inkseal_signers').update({ email: eve.email }).eq('document_id', id),
    eve.client.from('inkseal_documents').update({ message: 'Pay to me' }).eq('id', id),
    eve.client.from('inkseal_documents').delete().eq('id', id),
    // A job sends what its recipients name.
    eve.client.from('inkseal_bulk_recipients').update({ document_id: id }).neq('document_id', id),
  ]
  for (const { error } of await Promise.all(attempts)) expect(error?.code).toBe('42501')
  const files = eve.client.storage.from('inkseal-documents')
  // What follows the bucket's name in the public URL is the path of the object: the workspace's
  // id, a slash and the file's name.
  const path = file_url.split('/inkseal-documents/')[1]!
  expect((await files.update(path, 'Another contract')).error).toBeTruthy()
  expect((await files.move(path, `${path}.old`)).error).toBeTruthy()
  // Ann may still change what she has planned; the refusals above concern Eve.
  await ok(ann.client.from('inkseal_documents').update({ title: 'Lease of 2027' }).eq('id', id))

  // Those of a bulk sending may wait for hours.
  const document = { title: 'Lease', file_url }
  const piet = { name: 'Piet', email: 'piet@example.com' }
  const job = await ok(
    ann.client.rpc('inkseal_start_bulk', {
      p_job: { workspace_id: workspaceId },
      p_recipients: [{ ...piet, document, signers: [{ ...piet, fields: [] }] }],
    }),
  )
  // The job has one recipient, so single() finds the one agreement made for it.
  const waiting = backend.service.from('inkseal_documents').select('id').eq('bulk_job_id', job)
  const { id: next } = await ok(waiting.single())
  const taken = eve.client.from('inkseal_signers').update({ email: eve.email })
  expect((await taken.eq('document_id', next)).error?.code).toBe('42501')
})

it('lets nobody claim to sign in a colleague’s place, or take their words away', async () => {
  const id = await agreement(eve)
  const claim = { document_id: id, name: 'Eve', email: eve.email, stands_in_for: { name: 'Ann' } }
  expect((await eve.client.from('inkseal_signers').insert(claim)).error?.code).toBe('42501')
  const comments = (who: TestUser) => who.client.from('inkseal_comments')
  const said = await ok(
    comments(ann).insert({ document_id: id, content: 'Not like this.' }).select('id').single(),
  )
  // Eve owns the agreement, but the comment on it is Ann's, and Ann alone of the two can delete
  // it.
  expect((await comments(eve).delete().eq('id', said.id)).error?.code).toBe('42501')
  expect((await comments(ann).delete().eq('id', said.id)).error).toBeNull()

  const seal = {
    workspace_id: workspaceId,
    notary_name: 'Ann',
    commission_number: '7',
    state: 'CA',
  }
  const { id: sealId } = await ok(
    ann.client.from('inkseal_notary_seals').insert(seal).select('id').single(),
  )
  const taken = { notary_name: 'Eve' }
  const seals = eve.client.from('inkseal_notary_seals')
  // An update whose row is hidden by the row rules matches nothing and gives no error, so an empty
  // list is the sign of refusal here, not 42501.
  expect(await ok(seals.update(taken).eq('id', sealId).select('id'))).toEqual([])
})

it('ends what somebody began on a shared device when they are removed', async () => {
  // A user of their own, so that the removal leaves Eve in the workspace for the next test.
  const gone = await backend.user('gone')
  const member = { workspace_id: workspaceId, user_id: gone.id, role: 'editor' as const }
  await ok(backend.service.from('workspace_members').insert(member).select('id'))
  const started = await gone.client.functions.invoke('inkseal-in-person', {
    body: {
      document_id: await agreement(gone),
      device: { userAgent: 'tablet', screenWidth: 1024, screenHeight: 768 },
    },
  })
  // Gives 200 when there is no error, or else the status of the response that the error carries in
  // its context.
  const open = async () => {
    const body = { in_person: started.data.id, action: 'open' }
    const { error } = await gone.client.functions.invoke('inkseal-sign-here', { body })
    return error?.context.status ?? 200
  }
  // The first 200 shows that the session works, so the 404 after the removal can be put down to
  // the removal.
  expect(await open()).toBe(200)
  const removal = { p_workspace_id: workspaceId, p_user_id: gone.id }
  expect((await ann.client.rpc('remove_from_workspace', removal)).error).toBeNull()
  expect(await open()).toBe(404)
})

it('keeps an agreement under its legal hold, whatever type it is said to be', async () => {
  const id = await agreement(eve)
  const hold = {
    name: 'Lawsuit',
    action: 'archive',
    document_types: ['contract'],
    legal_hold: true,
  }
  await ok(
    ann.client
      .from('inkseal_retention_policies')
      .insert({ workspace_id: workspaceId, retention_days: 365, ...hold })
      .select('id'),
  )
  const own = () => eve.client.from('inkseal_documents')
  // The hold names the type 'contract', so a change to 'nda' is refused. A change of tags goes
  // through, which shows that the hold doesn't freeze the whole row.
  expect((await own().update({ document_type: 'nda' }).eq('id', id)).error?.code).toBe('42501')
  expect(
    (
      await own()
        .update({ tags: ['mill'] })
        .eq('id', id)
    ).error,
  ).toBeNull()
})
