import { PDFDocument } from '@cantoo/pdf-lib'
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let workspace_id: string
/** Writes and sends the offer; approves it; signs for the company; works in sales; looks after pay. */
let writer: TestUser
let approver: TestUser
let signer: TestUser
let seller: TestUser
let payer: TestUser

beforeAll(async () => {
  backend = await openTestBackend({ PAGE_URL: 'https://sign.example.com' })
  const owner = await backend.user('owner')
  ;[writer, approver, signer, seller, payer] = (await Promise.all(
    ['writer', 'approver', 'signer', 'seller', 'payer'].map(backend.user),
  )) as [TestUser, TestUser, TestUser, TestUser, TestUser]
  const editors = [writer, approver, signer, seller, payer]
  workspace_id = await backend.workspace(
    owner,
    editors.map((one) => [one, 'editor'] as const),
  )
  const pay = { workspace_id, user_id: payer.id, sees_pay: true }
  await owner.client.from('crewden_roles').insert(pay).throwOnError()
})
afterAll(() => backend.close())

const everybody = () => [writer, approver, signer, payer, seller]
const bucket = 'inkseal-documents'

it('keeps an offer, its agreement and all that hangs on it from colleagues whom it is no business of', async () => {
  const text = { type: 'doc', content: [{ type: 'text', text: 'Salary 5150' }] }
  const offer = { workspace_id, title: 'Offer to Ada', category: 'People', content: text }
  const { data: document } = await writer.client
    .from('scrivana_documents')
    .insert(offer)
    .select('id')
    .single()
    .throwOnError()
  const document_id = document!.id
  const rows = writer.client
  const approval = { document_id, approver_id: approver.id }
  await rows.from('scrivana_approvals').insert(approval).throwOnError()
  const p_recipients = [{ name: 'Sig', email: signer.email, role: 'signer', color: 'blue' }]
  await rows
    .rpc('add_scrivana_recipients', { p_document_id: document_id, p_recipients })
    .throwOnError()

  const found = async ({ client }: TestUser) => {
    const search = { p_workspace_id: workspace_id, p_words: ['5150'] }
    const answers = await Promise.all([
      client.from('scrivana_documents').select('id').eq('id', document_id),
      client.rpc('search_documents', search),
      client.from('scrivana_recipients').select('id').eq('document_id', document_id),
    ])
    return answers.map(({ data }) => (data as unknown[]).length).join('')
  }
  expect(await Promise.all(everybody().map(found))).toEqual(['111', '111', '111', '111', '000'])
  const keep = { p_document_id: document_id, p_content: text }
  const kept = await seller.client.rpc('keep_scrivana_version', keep)
  expect(kept.error?.code).toBe('42501')

  const path = `${workspace_id}/offer-${document_id}.pdf`
  const file = new Blob(['%PDF 5150'], { type: 'application/pdf' })
  expect((await rows.storage.from(bucket).upload(path, file)).error).toBeNull()
  const file_url = `http://backend.test/storage/v1/object/${bucket}/${path}`
  const { data: agreement } = await rows
    .rpc('inkseal_add_envelope', {
      p_document: { workspace_id, title: 'Offer to Ada', file_url },
      p_signers: [{ name: 'Sig', email: signer.email }],
    })
    .throwOnError()
  const { id } = agreement as { id: string }
  const link = { p_document_id: document_id, p_agreement_id: id }
  await rows.rpc('link_scrivana_agreement', link).throwOnError()
  const seen = async ({ client }: TestUser) => {
    const events = { p_workspace_id: workspace_id, p_text: 'Ada' }
    const answers = await Promise.all([
      client.from('inkseal_documents').select('id').eq('id', id),
      client.from('inkseal_signers').select('id').eq('document_id', id),
      client.rpc('inkseal_audit_events', events),
      client.storage.from(bucket).list(workspace_id),
    ])
    return answers.map(({ data }) => (data as unknown[]).length).join('')
  }
  expect(await Promise.all([writer, signer, payer, seller].map(seen))).toEqual([
    ...['1111', '1111', '1111', '0000'],
  ])
  expect((await seller.client.storage.from(bucket).download(path)).error).not.toBeNull()
})

it('leaves other papers to everybody, until they are marked', async () => {
  const row = { workspace_id, title: 'Raise for Bo', file_url: null }
  const { data } = await writer.client
    .from('inkseal_documents')
    .insert(row)
    .select('id')
    .single()
    .throwOnError()
  const one = ({ client }: TestUser) =>
    client.from('inkseal_documents').select('id').eq('id', data!.id)
  expect((await one(seller)).data).toHaveLength(1)
  await writer.client
    .from('inkseal_documents')
    .update({ is_personal: true })
    .eq('id', data!.id)
    .throwOnError()
  expect((await one(seller)).data).toEqual([])
  expect((await one(payer)).data).toHaveLength(1)
})

it('lets those in HR who look after pay write an offer and send it, and edit nothing else', async () => {
  const hr = await backend.user('hr')
  const place = { workspace_id, user_id: hr.id }
  await backend.service
    .from('workspace_members')
    .insert({ ...place, role: 'viewer' })
    .throwOnError()
  const documents = () => hr.client.from('scrivana_documents')
  const offer = { workspace_id, title: 'Offer to Cy', category: 'People' }
  expect((await documents().insert(offer)).error?.code).toBe('42501')
  await backend.service
    .from('crewden_roles')
    .insert({ ...place, sees_pay: true })
    .throwOnError()
  expect((await documents().insert({ workspace_id, title: 'Quote' })).error?.code).toBe('42501')
  const { data } = await documents().insert(offer).select('id').single().throwOnError()
  const p_document_id = data!.id
  const signer = { name: 'Cy', email: 'cy@example.com' }
  const p_recipients = [{ ...signer, role: 'signer', color: 'blue' }]
  await hr.client.rpc('add_scrivana_recipients', { p_document_id, p_recipients }).throwOnError()
  const text = { p_document_id, p_revision: 0, p_content: { type: 'doc' }, p_word_count: 0 }
  const saved = await hr.client.rpc('save_scrivana_text', text).throwOnError()
  expect(saved.data).toMatchObject([{ is_saved: true }])

  const pdf = await PDFDocument.create()
  pdf.addPage()
  const path = `${workspace_id}/${crypto.randomUUID()}.pdf`
  const files = hr.client.storage.from(bucket)
  const stored = await files.upload(path, await pdf.save(), { contentType: 'application/pdf' })
  expect(stored.error).toBeNull()
  const paper = { workspace_id, title: 'Offer', file_url: files.getPublicUrl(path).data.publicUrl }
  const add = (more: object) =>
    hr.client.rpc('inkseal_add_envelope', {
      p_document: { ...paper, ...more },
      p_signers: [signer],
    })
  expect((await add({})).error?.code).toBe('42501')
  const { data: agreement } = await add({ is_personal: true }).throwOnError()
  const { id } = agreement as { id: string }
  const link = { p_document_id, p_agreement_id: id }
  await hr.client.rpc('link_scrivana_agreement', link).throwOnError()
  const sent = await hr.client.functions.invoke('inkseal-send', { body: { document_id: id } })
  expect(sent.error).toBeNull()
  const seen = await documents().select('status').eq('id', p_document_id)
  expect(seen.data).toEqual([{ status: 'sent' }])
})

it("keeps them from a colleague's workflow, which could ask the colleague for approval", async () => {
  const ask = { id: 'ask', type: 'approve', label: 'Ask me', config: { approver: seller.email } }
  const flow = { workspace_id, name: 'Sales', trigger_event: 'created', steps: [ask] }
  await seller.client.from('inkseal_workflows').insert(flow).throwOnError()
  const p_signers = [{ name: 'Di', email: 'di@example.com' }]
  for (const is_personal of [true, false]) {
    const p_document = { workspace_id, title: is_personal ? 'Offer to Di' : 'Order', is_personal }
    await writer.client.rpc('inkseal_add_envelope', { p_document, p_signers }).throwOnError()
  }
  await backend.service.functions.invoke('run-due-work')
  const asked = await seller.client.rpc('inkseal_my_approvals', { p_workspace_id: workspace_id })
  expect(asked.data).toMatchObject([{ document_title: 'Order' }])
  const seen = seller.client.from('inkseal_documents').select('title').like('title', 'O%')
  expect((await seen).data).toEqual([{ title: 'Order' }])

  // Reports are mailed to whoever a colleague chose.
  const times = { p_workspace_id: workspace_id, p_from: '2000-01-01', p_to: '2999-01-01' }
  const log = await backend.service.rpc('inkseal_audit_log', times)
  expect(new Set(log.data!.map((entry) => entry.document_title))).toEqual(new Set(['Order']))
  for (const client of [backend.service, seller.client]) {
    const { data } = await client.rpc('inkseal_figures', times)
    expect(data).toMatchObject({ made: expect.any(Number) })
    expect(JSON.stringify(data)).not.toContain(signer.email)
  }
})
