import { PDFDocument } from '@cantoo/pdf-lib'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { connect } from '#core/data/client.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../../../tests/ground/backend.ts'
import { withCurrentFile } from '../files/currentFile.ts'
import { signatureField } from './createInksealEnvelope.ts'
import { sendDocumentForSignature } from './sendDocumentForSignature.ts'
import { syncSignatureStatuses } from './syncSignatureStatuses.ts'
import { validateSigners } from './validateSigners.ts'

let backend: TestBackend
let ann: TestUser
let workspaceId: string
let companyId: string
let file: string | Uint8Array<ArrayBuffer> = 'no PDF at all'
beforeAll(async () => {
  vi.stubGlobal('fetch', async () => new Response(file))
  backend = await openTestBackend()
  ann = await backend.user('ann')
  workspaceId = await backend.workspace(ann)
  companyId = await backend.company(ann, workspaceId)
  connect(ann.client)
})
afterAll(async () => {
  vi.unstubAllGlobals()
  await backend.close()
})

it.each([
  [[], 'Add at least one signer'],
  [
    [
      ['Ada', 'ada@x'],
      ['', ''],
    ],
    'Invalid email: ada@x',
  ],
  [
    [
      ['Ada', 'ada@x.io'],
      [' ', 'bo@x.io'],
    ],
    'Every signer needs a name',
  ],
  [[['Ada', '']], 'Invalid email: (empty)'],
  [
    [
      ['Ada', 'ada@x.io'],
      ['Bo', ' ADA@x.io '],
    ],
    'Duplicate signer:  ADA@x.io ',
  ],
  [[['Ada', ' ada@x.io ']], undefined],
])('checks the signers %o', (signers, problem) => {
  expect(validateSigners(signers.map(([name = '', email = '']) => ({ name, email })))).toBe(problem)
})

it('keeps every signature on the page', () => {
  expect([0, 1, 2].map((i) => signatureField(i, '')).map(({ x, y }) => [x, y])).toEqual([
    [360, 700],
    [360, 620],
    [360, 540],
  ])
  const places = Array.from({ length: 18 }, (_, i) => signatureField(i, 'Ada'))
  expect(Math.min(...places.flatMap(({ x, y }) => [x, y]))).toBeGreaterThan(0)
  expect(new Set(places.map(({ x, y }) => `${x} ${y}`)).size).toBe(18)
})

it('sends a document, and follows it until all have signed', async () => {
  const rows = () => ann.client.from('sharewick_documents')
  const { data: added } = await rows()
    .insert({
      company_id: companyId,
      title: 'Deed',
      file_name: 'deed.pdf',
      file_url: 'https://files.example.com/deed.pdf',
      tags: ['a', 'esign:docusign:old', 'b'],
    })
    .select()
    .single()
  const stored = async () => (await rows().select().eq('id', added!.id).single()).data!
  const send = async () =>
    sendDocumentForSignature({
      provider: 'inkseal',
      document: await stored(),
      companyId,
      companyName: 'Northwind',
      workspaceId,
      userId: ann.id,
      signers: [{ name: ' Ada ', email: ' ADA@x.io' }],
      signingOrder: 'parallel',
    })
  const envelopes = async () =>
    (
      await ann.client
        .from('inkseal_documents')
        .select('id, message, inkseal_signers (name, email)')
    ).data!

  // A failure leaves the document as it was, and another try takes the envelope that is there.
  await rows()
    .update({ tags: ['a', 'b'] })
    .eq('id', added!.id)
  for (let i = 0; i < 2; i++) {
    await expect(send()).rejects.toThrow(/^Envelope created, but signing emails failed to send: /)
  }
  expect(await stored()).toMatchObject({ status: 'draft', tags: ['a', 'b'] })
  expect(await envelopes()).toMatchObject([
    {
      message: 'Please review and sign "Deed" for Northwind.',
      inkseal_signers: [{ name: 'Ada', email: 'ada@x.io' }],
    },
  ])

  const pdf = await PDFDocument.create()
  pdf.addPage()
  file = new Uint8Array(await pdf.save())
  await rows()
    .update({ title: 'Deed of trust', tags: ['a', 'esign:docusign:old', 'b'] })
    .eq('id', added!.id)
  const webhook = { workspace_id: workspaceId, name: 'Archive', url: 'https://archive.example.com' }
  await backend.service
    .from('inkseal_webhooks')
    .insert({ ...webhook, events: ['agreement.created'] })
    .throwOnError()
  const sent = await send()
  const { data: told } = await backend.service.from('webhook_deliveries').select('event, payload')
  expect(told).toMatchObject([
    {
      event: 'agreement.created',
      payload: { agreement: { id: sent.envelopeId, title: 'Deed of trust' } },
    },
  ])
  // There is no mail server here: the sender has to know, and hands the links over.
  expect(sent.unmailed).toMatchObject({
    reason: expect.stringContaining('No mail server'),
    signers: [{ email: 'ada@x.io' }],
  })
  const tag = `esign:inkseal:${sent.envelopeId}`
  expect(await stored()).toMatchObject({ status: 'pending_signature', tags: ['a', 'b', tag] })

  const sync = async () => syncSignatureStatuses([await stored()], companyId)
  expect(await sync()).toMatchObject([{ status: 'pending' }])
  await backend.service
    .from('inkseal_documents')
    .update({ status: 'completed', completed_at: '2027-02-03T23:30:00Z' })
    .eq('id', sent.envelopeId)
  const before = await stored()
  await rows().update({ status: 'archived' }).eq('id', added!.id)
  expect(await syncSignatureStatuses([before], companyId)).toMatchObject([{ status: 'completed' }])
  expect((await stored()).status).toBe('archived')
  await rows().update({ status: 'pending_signature' }).eq('id', added!.id)
  await sync()
  expect(await stored()).toMatchObject({ status: 'executed', executed_date: '2027-02-03' })

  // From then on, its file is the one that was signed.
  const signed = `${workspaceId}/signed/deed.pdf`
  const files = backend.service.storage.from('inkseal-documents')
  await files.upload(signed, new Blob(['signed'], { type: 'application/pdf' }))
  const signed_file_url = files.getPublicUrl(signed).data.publicUrl
  await backend.service
    .from('inkseal_documents')
    .update({ signed_file_url })
    .eq('id', sent.envelopeId)
    .throwOnError()
  const { file_url } = await withCurrentFile(await stored())
  expect(await (await backend.app.request(file_url!)).text()).toBe('signed')
})
