/*
 * Follows a contract together with its text, its parties and the agreement by which it is signed.
 * Most tests take the same path: drawUp makes the contract, a party and the text, approve records
 * a consent to the present revision, send creates an agreement and links it to the text, and move
 * sets the agreement's status. What then happens to contract and text is read back through
 * contractOf and documentOf. All tests share one workspace, which the last of them deletes.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let vic: TestUser
let workspaceId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  workspaceId = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
})
afterAll(() => backend.close())

/**
 * Unwraps an answer and fails the test on an error. An empty list passes, so success alone doesn't
 * prove that an update or a deletion met a row.
 */
const ok = async <T>(answer: PromiseLike<{ data: T; error: unknown }>): Promise<NonNullable<T>> => {
  const { data, error } = await answer
  expect(error).toBeNull()
  return data!
}
const textOf = (text: string) => ({
  type: 'doc',
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
})

/**
 * The party is added before the text is opened. The values in more override the defaults, and ann
 * is the one who adds it all, which matters for contracts that other editors may not see.
 */
async function drawUp(more: object = {}) {
  const row = { workspace_id: workspaceId, title: 'Lease', value: 1200, currency: 'EUR', ...more }
  const contract = await ok(ann.client.from('pactora_contracts').insert(row).select().single())
  const party = {
    contract_id: contract.id,
    name: 'Gil Hart',
    company: 'Hart Ltd',
    email: 'gil@x.io',
  }
  await ok(ann.client.from('pactora_parties').insert(party).select())
  const place = { p_table: 'pactora_contracts', p_record_id: contract.id }
  const documentId = await ok(ann.client.rpc('open_record_text', place))
  return { contract, documentId }
}
/**
 * Takes the first of a list rather than asking for a single row, so that a text which is gone or
 * hidden gives undefined and not an error.
 */
const documentOf = async (id: string, who = ann) =>
  (await ok(who.client.from('scrivana_documents').select().eq('id', id)))[0]
const contractOf = (id: string) =>
  ok(ann.client.from('pactora_contracts').select().eq('id', id).single())
/**
 * An approval counts for one revision, so the present one is read right before. Whoever changes
 * the contract or its text afterwards has to call this again.
 */
const approve = async (contract_id: string) => {
  const { revision } = await contractOf(contract_id)
  const row = { contract_id, approver_id: ben.id, status: 'approved', revision }
  await ok(backend.service.from('pactora_approvals').insert(row).select())
}
const gil = { name: 'Gil Hart', email: 'gil@x.io' }
/**
 * Creating the envelope has to succeed; the rules about approval and parties are met when it is
 * linked. That error is returned instead of thrown, so tests can compare refusals. The default
 * signer has the same address as the party of drawUp.
 */
async function send(contract: { title: string }, documentId: string, p_signers: object[] = [gil]) {
  const { id: agreement } = (await ok(
    ann.client.rpc('inkseal_add_envelope', {
      p_document: { workspace_id: workspaceId, title: contract.title },
      p_signers: p_signers as never,
    }),
  )) as { id: string }
  const linked = await ann.client.rpc('link_scrivana_agreement', {
    p_document_id: documentId,
    p_agreement_id: agreement,
  })
  return { agreement, error: linked.error }
}
/**
 * Writes the status straight into the table as its owner, in place of real signing. A refusal by
 * the database rejects the promise here, unlike the client's calls, which answer with an error.
 */
const move = (agreement: string, status: string) =>
  backend.context.engine.asOwner((db) =>
    db.query('update public.inkseal_documents set status = $1 where id = $2', [status, agreement]),
  )

it('says in the text what the contract says, to those who see the contract', async () => {
  const { contract, documentId } = await drawUp()
  // The value of 1200 is written out with its currency and two decimals. The counterparty is
  // called by its company, and the person has a variable apart.
  expect((await documentOf(documentId))?.variables).toMatchObject({
    contract_value: 'EUR 1,200.00',
    counterparty: 'Hart Ltd',
    counterparty_name: 'Gil Hart',
  })
  // The notice period is derived from the two dates: from 30 November 2027 to 29 February 2028 it
  // is 31 + 31 + 29 = 91 days.
  const change = {
    ...{ value: 1500, effective_date: '2027-03-01' },
    ...{ expiration_date: '2028-02-29', renewal_notice_date: '2027-11-30' },
  }
  await ok(ann.client.from('pactora_contracts').update(change).eq('id', contract.id).select())
  // The contract decides about the first of these, so the forged sum has no effect. It knows
  // nothing of a room, so that value is kept.
  const forged = { contract_value: 'EUR 1.00', room: '12' }
  const patch = { p_document_id: documentId, p_patch: forged }
  await ok(ben.client.rpc('change_scrivana_variables', patch))
  expect((await documentOf(documentId))?.variables).toMatchObject({
    contract_value: 'EUR 1,500.00',
    effective_date: '1 March 2027',
    notice_period: '91 days',
    room: '12',
  })
  // The viewer has no access to the contract and so none to its text. Ben can read and change the
  // text, yet may not copy it.
  expect(await documentOf(documentId, vic)).toBeUndefined()
  const copy = await ben.client.rpc('copy_scrivana_document', { p_document_id: documentId })
  expect(copy.error).not.toBeNull()

  // An employment contract that ann drew up is closed to ben though he is an editor, both for
  // reading the text and for keeping a version of it.
  const job = await drawUp({ contract_type: 'employment' })
  expect(await documentOf(job.documentId, ben)).toBeUndefined()
  const version = { p_document_id: job.documentId, p_content: textOf('Mine') }
  expect((await ben.client.rpc('keep_scrivana_version', version)).error?.code).toBe('42501')
  // Deleting the contract takes its text along.
  await ok(ann.client.from('pactora_contracts').delete().eq('id', job.contract.id).select())
  expect(await documentOf(job.documentId)).toBeUndefined()
})

// Goes through the whole course: approval, a change that undoes it, approval again, linking,
// sending and completion, with what is held fast at each stage.
it('lets a contract out only as it was approved, and holds it as it was sent', async () => {
  const { contract, documentId } = await drawUp()
  expect((await send(contract, documentId)).error?.message).toMatch(/Nobody has approved/)
  await approve(contract.id)
  const write = (text: string) =>
    ann.client
      .from('scrivana_documents')
      .update({ content: textOf(text) } as never)
      .eq('id', documentId)
      .select('id')
  // A changed sentence is enough to make the approval before it worthless, so the contract has to
  // be approved a second time.
  await ok(write('Another sentence'))
  expect((await send(contract, documentId)).error?.message).toMatch(/Nobody has approved/)
  await approve(contract.id)
  const { agreement, error } = await send(contract, documentId)
  expect(error).toBeNull()
  // Linking already locks the text, before the agreement is sent. Otherwise something could be
  // signed that nobody approved.
  expect((await write('A word changed a second later')).error?.message).toMatch(/locked/)

  await move(agreement, 'sent')
  expect((await contractOf(contract.id)).status).toBe('pending_signature')
  // While the agreement is out, status and terms are refused with one message and the parties with
  // another.
  const byHand = ann.client.from('pactora_contracts').update({ status: 'active' })
  expect((await byHand.eq('id', contract.id)).error?.message).toMatch(/out to be signed/)
  const dearer = ann.client.from('pactora_contracts').update({ value: 9 }).eq('id', contract.id)
  expect((await dearer).error?.message).toMatch(/out to be signed/)
  const other = ann.client.from('pactora_parties').update({ email: 'me@x.io' })
  expect((await other.eq('contract_id', contract.id)).error?.message).toMatch(/parties stay/)
  // Just the signer's row is written here, yet the party of the contract is found to be signed
  // further down.
  await backend.context.engine.asOwner((db) =>
    db.query("update public.inkseal_signers set status = 'signed' where document_id = $1", [
      agreement,
    ]),
  )
  await move(agreement, 'completed')
  expect(await contractOf(contract.id)).toMatchObject({ status: 'active' })
  expect((await contractOf(contract.id)).execution_date).not.toBeNull()
  // A completed agreement can't be deleted, whereas one that is still pending can, as the last
  // test shows.
  const gone = () => ann.client.from('inkseal_documents').delete().eq('id', agreement)
  expect((await gone()).error?.message).toMatch(/the signed copy of a contract in Pactora/)
  const parties = ann.client.from('pactora_parties').select('name, signing_status')
  expect(await ok(parties.eq('contract_id', contract.id))).toEqual([
    { name: 'Gil Hart', signing_status: 'signed' },
  ])
  expect((await write('Less rent')).error?.message).toMatch(/locked/)
})

it('goes out only when every party is asked to sign', async () => {
  const { contract, documentId } = await drawUp()
  // The address differs from the signer's below in its capital letter, which must not matter. The
  // sequence puts Ann after Gil, and the refusals name them in that order.
  const us = { contract_id: contract.id, name: 'Ann Lawson', email: 'Ann@x.io', sequence: 2 }
  await ok(ann.client.from('pactora_parties').insert(us).select())
  await approve(contract.id)
  const own = { name: 'Ann Lawson', email: 'ann@x.io' }
  const refused = async (...signers: object[]) =>
    (await send(contract, documentId, signers)).error?.message
  // Ann is matched despite the capital, so Gil alone is missing. Asking him as cc is no help,
  // since that role doesn't sign.
  expect(await refused(own)).toMatch(/Missing: Gil Hart\.$/)
  expect(await refused(own, { ...gil, role: 'cc' })).toMatch(/Missing: Gil Hart\.$/)
  // Parties are matched by address and not by name: Gil under another address counts as missing,
  // and so does Ann, who isn't asked at all.
  expect(await refused({ ...gil, email: 'me@x.io' })).toMatch(/Missing: Gil Hart, Ann Lawson\.$/)

  // Somebody who is no party may be added for a copy.
  const copy = { name: 'Kim', email: 'kim@x.io', role: 'cc' }
  const { agreement, error } = await send(contract, documentId, [own, gil, copy])
  expect(error).toBeNull()
  // Nor is anybody left out between then and its sending.
  await ok(
    backend.service
      .from('inkseal_signers')
      .delete()
      .match({ document_id: agreement, email: gil.email })
      .select(),
  )
  // The parties are compared again on sending, because signers can be removed after the agreement
  // was linked.
  await expect(move(agreement, 'sent')).rejects.toThrow(/Missing: Gil Hart\.$/)
})

it('opens the text again once an agreement was withdrawn, and shows readers what was shared', async () => {
  const { contract, documentId } = await drawUp()
  await approve(contract.id)
  const { agreement } = await send(contract, documentId)
  await move(agreement, 'sent')
  await move(agreement, 'voided')
  // Withdrawal leads back to approved and not to draft: the terms are still those that were agreed
  // to.
  expect((await contractOf(contract.id)).status).toBe('approved')
  const { token } = await ok(
    ann.client.from('scrivana_share_links').insert({ document_id: documentId }).select().single(),
  )
  // The text is changed after the link was made. Readers of the link must not get the new wording,
  // though the writer may go on working.
  const update = ann.client.from('scrivana_documents').update({ content: textOf('Later') } as never)
  await ok(update.eq('id', documentId).select('id'))
  const shown = await backend.client().functions.invoke('scrivana-shared', { body: { token } })
  expect(shown.error).toBeNull()
  expect(JSON.stringify(shown.data)).not.toContain('Later')
})

// Here the contract is an uploaded file and has no text. The file is fixed while it is out to be
// signed and after signing, but other attachments come and go freely.
it('holds the file that is signed, and takes no text in its place', async () => {
  const row = { workspace_id: workspaceId, title: 'Lease' }
  const { id } = await ok(ann.client.from('pactora_contracts').insert(row).select().single())
  const files = () => ben.client.from('pactora_attachments')
  // Answers with the message of the refusal, so undefined means that the file was added. The same
  // holds for remove.
  const add = async (name: string, kind = 'contract') =>
    (
      await files().insert({
        contract_id: id,
        file_name: name,
        file_key: `${id}/${name}`,
        kind,
      })
    ).error?.message
  const remove = async (name: string) =>
    (await files().delete().match({ contract_id: id, file_name: name })).error?.message
  // The service client puts the contract straight into a state, without approval or agreement.
  const write = (values: object) =>
    ok(backend.service.from('pactora_contracts').update(values).eq('id', id).select())

  expect(await add('lease.pdf')).toBeUndefined()
  // The date lies far ahead, so on whatever day this runs the signing isn't earlier than the
  // adding of the file. The last step turns that round with a date in the past.
  const signed = { status: 'active', execution_date: '2100-01-01' }
  for (const state of [{ status: 'pending_signature' }, signed]) {
    await write(state)
    expect(await add('other.pdf')).toMatch(/file stays/)
    expect(await remove('lease.pdf')).toMatch(/file stays/)
    // An attachment of the kind file isn't what gets signed, so it can be added and removed in
    // both states.
    expect(await add('letter.pdf', 'file')).toBeUndefined()
    expect(await remove('letter.pdf')).toBeUndefined()
  }
  const text = { p_table: 'pactora_contracts', p_record_id: id, p_content: textOf('No rent') }
  // No text is opened beside a signed file, as there would then be two versions of the contract.
  expect((await ben.client.rpc('open_record_text', text)).data).toBeNull()

  // Signed long ago, and added to the archive today: the wrong file may be changed for the right one.
  await write({ execution_date: '2024-03-01' })
  expect(await remove('lease.pdf')).toBeUndefined()
  expect(await add('right.pdf')).toBeUndefined()
})

it('goes by the company’s new name while it is drawn up, and by the old one once approved', async () => {
  // Sorted by creation, the party of the draft comes first and that of the approved contract
  // second.
  const names = async () => {
    const read = ann.client.from('pactora_parties').select('company')
    return (await ok(read.eq('role', 'our_company').order('created_at'))).map((p) => p.company)
  }
  const rename = (name: string) =>
    ok(ann.client.from('workspaces').update({ name }).eq('id', workspaceId).select('id'))
  // The workspace gets the name that the parties below carry, so that the later renaming can find
  // them in step with it.
  await rename('Mill UG')
  for (const isApproved of [false, true]) {
    const { contract, documentId } = await drawUp({ title: 'Supply' })
    const us = { contract_id: contract.id, name: 'Ann', company: 'Mill UG', role: 'our_company' }
    await ok(ann.client.from('pactora_parties').insert(us).select())
    // The status is set directly and no approval is recorded, so it is the status that decides
    // whether a name is carried over.
    const status = isApproved ? 'approved' : 'draft'
    await ok(
      backend.service.from('pactora_contracts').update({ status }).eq('id', contract.id).select(),
    )
    expect((await documentOf(documentId))?.variables).toMatchObject({ our_company: 'Mill UG' })
  }
  await rename('Mill GmbH')
  // Renaming reaches the draft's party. The approved contract keeps the name that people agreed
  // to.
  expect(await names()).toEqual(['Mill GmbH', 'Mill UG'])
})

it('can be changed and sent again once its agreement is gone, and isn’t deleted before', async () => {
  const { contract, documentId } = await drawUp({ title: 'Cleaning' })
  await approve(contract.id)
  const { agreement } = await send(contract, documentId)
  // A pending agreement bars the deletion of its contract just as one that is out does for
  // changes.
  await move(agreement, 'pending')
  const removed = ann.client.from('pactora_contracts').delete().eq('id', contract.id)
  expect((await removed).error?.message).toMatch(/Withdraw it in Inkseal first/)
  // With the agreement deleted, the contract is approved again and loses its link, and the text is
  // unlocked. No new approval is needed for sending it once more, since nothing has changed.
  await ok(ann.client.from('inkseal_documents').delete().eq('id', agreement))
  expect(await contractOf(contract.id)).toMatchObject({ status: 'approved', agreement_id: null })
  expect(await documentOf(documentId)).toMatchObject({ status: 'draft', is_locked: false })

  const again = await send(contract, documentId)
  await move(again.agreement, 'pending')
  // Withdrawing has the same effect on the text as deleting.
  await move(again.agreement, 'voided')
  expect((await documentOf(documentId))?.status).toBe('draft')
  // A workspace takes all of it along.
  const third = await send(contract, documentId)
  await move(third.agreement, 'pending')
  expect(third.error).toBeNull()
  // The third agreement is still pending, which would stop the deletion of the contract by itself
  // but doesn't stop that of the workspace. No test that needs the workspace can come after this
  // one.
  await ok(ann.client.from('workspaces').delete().eq('id', workspaceId).select('id'))
})
