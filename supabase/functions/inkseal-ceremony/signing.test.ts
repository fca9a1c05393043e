import { globSync, readFileSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { deflateSync } from 'node:zlib'
import { PDFDocument, PDFName } from '@cantoo/pdf-lib'
import { generate } from 'lean-qr'
import { toPngBuffer } from 'lean-qr/extras/node_export'
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
/** Sends agreements; Eve is an editor beside her, Vic only looks on. */
let ann: TestUser
let eve: TestUser
let vic: TestUser
let workspaceId: string
let folder: string
const settings: Record<string, string> = { PAGE_URL: 'https://sign.example.com' }

beforeAll(async () => {
  backend = await openTestBackend(settings)
  folder = await mkdtemp(join(tmpdir(), 'signing-'))
  backend.context.folder = folder
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  vic = await backend.user('vic')
  workspaceId = await backend.workspace(ann, [
    [eve, 'editor'],
    [vic, 'viewer'],
  ])
})
afterAll(async () => {
  await backend.close()
  await rm(folder, { recursive: true })
})

const ink = `data:image/png;base64,${Buffer.from(toPngBuffer(generate('ink'), { scale: 2 })).toString('base64')}`

/** A small picture by its head, and hundreds of megabytes once it is unpacked. */
const bomb = (() => {
  const picture = Buffer.from(toPngBuffer(generate('ink'), { scale: 2 }))
  const packed = deflateSync(Buffer.alloc(200_000_000))
  const start = picture.indexOf('IDAT') - 4
  const length = Buffer.alloc(4)
  length.writeUInt32BE(packed.length)
  const rest = picture.subarray(start + 12 + picture.readUInt32BE(start))
  const parts = [picture.subarray(0, start), length, 'IDAT', packed, '\0\0\0\0', rest]
  return `data:image/png;base64,${Buffer.concat(parts.map((part) => Buffer.from(part as string))).toString('base64')}`
})()

async function pdfFile(pages = 1): Promise<Uint8Array> {
  const pdf = await PDFDocument.create()
  for (let i = 0; i < pages; i++)
    pdf.addPage([595, 842]).drawText(`Page ${i + 1}`, { x: 72, y: 700 })
  return pdf.save()
}

interface Made {
  id: string
  path: string
  signers: { id: string; email: string; signing_token: string }[]
}

/** An agreement of Ann's with a signature and a name for each signer. */
async function agreement(
  names: string[],
  values: object = {},
  file: Uint8Array | string = '',
): Promise<Made> {
  const path = `${workspaceId}/${crypto.randomUUID()}.pdf`
  const files = ann.client.storage.from('inkseal-documents')
  const stored = await files.upload(path, file || (await pdfFile()), {
    contentType: 'application/pdf',
  })
  if (stored.error) throw stored.error
  const { data, error } = await ann.client.rpc('inkseal_add_envelope', {
    p_document: {
      workspace_id: workspaceId,
      title: 'Lease of the mill',
      file_url: files.getPublicUrl(path).data.publicUrl,
      signing_order: 'sequential',
      ...values,
    },
    p_signers: names.map((name, i) => ({
      name,
      email: `${name}.${crypto.randomUUID().slice(0, 6)}@example.com`,
      fields: ['signature', 'text'].map((field_type, j) => ({
        field_type,
        label: field_type,
        page_number: 1,
        x: 60,
        y: 100 + 120 * i + 60 * j,
        width: 200,
        height: 40,
      })),
    })),
  })
  if (error) throw error
  return { path, ...(data as unknown as Omit<Made, 'path'>) }
}

async function invoke(person: TestUser, name: string, body: object) {
  const { data, error } = await person.client.functions.invoke(name, { body: { ...body } })
  return error ? { status: error.context.status, ...(await error.context.json()) } : data
}
const send = (made: Made, person = ann) => invoke(person, 'inkseal-send', { document_id: made.id })

/** As the signer's page calls: without a key. */
async function call(token: string, action: string, body: object = {}, session = '') {
  const response = await backend.app.fetch(
    new Request('http://backend.test/functions/v1/inkseal-ceremony', {
      method: 'POST',
      body: JSON.stringify({ token, action, ...body }),
      ...(session && { headers: { authorization: `Bearer ${session}` } }),
    }),
  )
  return { status: response.status, ...(await response.json()) }
}

const mailsTo = (email: string) =>
  globSync(join(folder, 'mail/*.eml'))
    .sort()
    .filter((file) => readFileSync(file, 'utf8').includes(`To: ${email}`))
    .map((file) => readFileSync(file.replace('.eml', '.html'), 'utf8'))
const mailedToken = (email: string) =>
  /\/sign\/([0-9a-f]{64})/.exec(mailsTo(email).at(-1) ?? '')?.[1] ?? 'none'

async function sign(
  token: string,
  session = '',
  change: (values: Record<string, string>) => void = () => {},
) {
  const page = await call(token, 'open', {}, session)
  const values: Record<string, string> = {}
  for (const { id, field_type } of page.fields ?? []) {
    values[id] = field_type === 'signature' ? ink : 'Łukasz at the mill'
  }
  change(values)
  await call(token, 'consent', { words: 'I agree.' }, session)
  return call(token, 'sign', { values, signature: ink }, session)
}

const runDueWork = () =>
  backend.service.functions.invoke('run-due-work', { body: {} }).then(({ data }) => data)

async function textOf(bytes: Uint8Array): Promise<string> {
  const pdf = await getDocument({ data: bytes.slice() }).promise
  const pages = await Promise.all(
    Array.from({ length: pdf.numPages }, async (_, i) =>
      (await (await pdf.getPage(i + 1)).getTextContent()).items
        .map((item) => ('str' in item ? item.str : ''))
        .join(' '),
    ),
  )
  return pages.join(' ').replace(/\s+/g, ' ')
}

it('is signed in order, then handed to both sides with its proof', async () => {
  const made = await agreement(['Olga', 'Piet'])
  const [olga, piet] = made.signers as [Made['signers'][0], Made['signers'][0]]
  // Without a mail server the messages are kept here, and the sender is told that nobody got them.
  expect(await send(made)).toMatchObject({
    success: false,
    signers_notified: 0,
    results: [{ signer_id: olga.id }],
  })
  expect(mailsTo(piet.email)).toEqual([])

  const first = await sign(mailedToken(olga.email))
  expect(first).toMatchObject({ step: 'signed', status: 200 })
  await runDueWork()
  const token = mailedToken(piet.email)
  const page = await call(token, 'open')
  expect(page).toMatchObject({ step: 'open', signer: { name: 'Piet' } })
  expect(page.filled.map(({ value }: { value: string }) => value)).toContain('Łukasz at the mill')
  expect(JSON.stringify(page)).not.toContain(olga.email)
  await sign(token)
  await runDueWork()

  const { data } = await ann.client.from('inkseal_documents').select().eq('id', made.id).single()
  expect(data).toMatchObject({ status: 'completed', completed_at: expect.any(String) })
  const path = data!.signed_file_url!.split('/inkseal-documents/')[1]!
  const files = ann.client.storage.from('inkseal-documents')
  const signed = new Uint8Array(await (await files.download(path)).data!.arrayBuffer())
  const text = await textOf(signed)
  expect(text).toContain('Łukasz at the mill')
  // There is no mail server here, and the certificate doesn't claim one.
  expect(text).toContain(`Opened the link made for ${piet.email}, which was not mailed`)
  const digest = await ann.client
    .from('inkseal_file_digests')
    .select()
    .match({ document_id: made.id, kind: 'original' })
    .single()
  expect(text.replace(/ /g, '')).toContain(digest.data!.sha256)
  for (const email of [olga.email, piet.email, ann.email]) {
    expect(mailsTo(email).at(-1)).toContain('Everyone has signed')
  }

  // Whoever has the file can prove it, also after a newer one was made.
  const sha256 = async (bytes: Uint8Array) =>
    Buffer.from(await crypto.subtle.digest('SHA-256', new Uint8Array(bytes))).toString('hex')
  const verify = async (bytes: Uint8Array) => {
    const response = await backend.app.fetch(
      new Request('http://backend.test/functions/v1/inkseal-verify', {
        method: 'POST',
        body: JSON.stringify({ id: made.id, sha256: await sha256(bytes) }),
      }),
    )
    return (await response.json()).match
  }
  // The signer's page checks what it saves.
  expect((await call(token, 'open')).agreement.signed_sha256).toBe(await sha256(signed))
  const again = await invoke(ann, 'inkseal-generate-signed-pdf', { documentId: made.id })
  expect(again.signedFileUrl).not.toBe(data!.signed_file_url)
  expect(await verify(signed)).toMatchObject({ kind: 'signed', title: 'Lease of the mill' })
  expect(await verify(signed.with(signed.length - 20, 65))).toBeNull()
})

it('refuses whoever has no right to sign, and says why', async () => {
  const made = await agreement(['Olga', 'Piet'])
  const [olga, piet] = made.signers as [Made['signers'][0], Made['signers'][0]]
  await send(made)
  const token = mailedToken(olga.email)
  const fields = await ann.client.from('inkseal_fields').select().eq('document_id', made.id)
  const ofPiet = fields.data!.find(({ signer_id }) => signer_id === piet.id)!

  const act = (who: string, values: object, more: object = {}) =>
    call(who, 'sign', { values, signature: ink, ...more })
  expect(await act(token, {})).toMatchObject({ status: 409, code: 'no_consent' })
  await call(token, 'consent', { words: 'I agree.' })
  const refusals = await Promise.all([
    call('0'.repeat(64), 'open'),
    sign(piet.signing_token),
    act(token, {}),
    act(token, { [ofPiet.id]: 'Mine now' }),
    act(token, {}, { signature: 'data:image/png;base64,AAAA' }),
    act(token, {}, { signature: '' }),
    act(token, {}, { signature: bomb }),
  ])
  expect(refusals.map(({ status, code }) => `${status} ${code}`)).toEqual([
    '404 not_found',
    '409 waiting',
    '422 missing_field',
    '403 wrong_field',
    '422 no_signature',
    '422 no_signature',
    '422 no_signature',
  ])
  expect(
    await sign(token, '', (values) => {
      for (const [id, value] of Object.entries(values)) if (value !== ink) values[id] = '𓀀'
    }),
  ).toMatchObject({ code: 'unwritable' })

  expect(await sign(token)).toMatchObject({ step: 'signed' })
  expect(await sign(token)).toMatchObject({ status: 409, code: 'signed' })

  // Piet's mail went out after Olga had signed; then the time runs out.
  await runDueWork()
  const late = new Date(Date.now() - 1000).toISOString()
  await ann.client.from('inkseal_documents').update({ expires_at: late }).eq('id', made.id)
  expect(await sign(mailedToken(piet.email))).toMatchObject({ status: 410, code: 'expired' })
  await runDueWork()
  const { data } = await ann.client
    .from('inkseal_documents')
    .select('status')
    .eq('id', made.id)
    .single()
  expect(data?.status).toBe('expired')
})

it('asks for a code when a link was copied, and keeps links from colleagues', async () => {
  const made = await agreement(['Olga'])
  const [olga] = made.signers as [Made['signers'][0]]
  await send(made)
  expect((await eve.client.from('inkseal_signers').select('signing_token')).error).toBeTruthy()
  expect(
    (await eve.client.rpc('inkseal_signing_token', { p_signer_id: olga.id })).error,
  ).toBeTruthy()
  const { data: copied } = await ann.client.rpc('inkseal_signing_token', { p_signer_id: olga.id })

  // With a mail server the link alone opens nothing, not even the title.
  settings.SMTP_HOST = 'mail.invalid'
  const closed = await call(copied!, 'open')
  expect(closed).toMatchObject({ missing: ['email_code'], email_hint: 'o•••@example.com' })
  expect(JSON.stringify(closed)).not.toContain('Lease')
  expect(await sign(copied!)).toMatchObject({ status: 401 })
  expect(await call(copied!, 'prove', { code: '000000' })).toMatchObject({ code: 'wrong_code' })
  expect(await call(mailedToken(olga.email), 'open')).toMatchObject({ step: 'open' })

  // The sender's call may have failed after the agreement was saved: its links work all the same.
  const unsent = await agreement(['Olga'], { status: 'sent' })
  delete settings.SMTP_HOST
  expect(await call(unsent.signers[0]!.signing_token, 'open')).toMatchObject({ step: 'open' })

  // Without a mail server, the certificate names who handed a link over.
  await sign(copied!)
  const { certificate } = await invoke(ann, 'inkseal-complete', {
    action: 'generate_certificate',
    payload: { documentId: made.id },
  })
  expect(certificate.signers[0].identity).toBe('Opened a link that ann had handed over')
})

it('asks for the access code that the sender has agreed with someone', async () => {
  const made = await agreement(['Olga'])
  const [olga] = made.signers as [Made['signers'][0]]
  await invoke(ann, 'inkseal-access-code', { signer_id: olga.id, code: 'blue door' })
  await send(made)
  const token = mailedToken(olga.email)
  expect(await call(token, 'open')).toMatchObject({ missing: ['access_code'] })
  expect(await call(token, 'prove', { access_code: 'red door' })).toMatchObject({ status: 403 })
  const { sessionToken } = await call(token, 'prove', { access_code: 'blue door' })
  expect(await sign(token, sessionToken)).toMatchObject({ step: 'signed' })
  // Guesses are counted, also beside the right one.
  const guesses = await Promise.all(
    Array.from({ length: 6 }, () => call(token, 'prove', { access_code: 'red door' })),
  )
  expect(guesses.map(({ status }) => status)).toContain(429)
})

it('lets nobody write what only signing may say', async () => {
  const made = await agreement(['Olga', 'Piet'], { signing_order: 'parallel' })
  const [olga, piet] = made.signers as [Made['signers'][0], Made['signers'][0]]
  await send(made)
  await sign(mailedToken(olga.email))
  const db = eve.client
  const files = db.storage.from('inkseal-documents')
  const attempts = {
    'complete it': db
      .from('inkseal_documents')
      .update({ status: 'completed' })
      .eq('id', made.id)
      .select(),
    'exchange the file': db
      .from('inkseal_documents')
      .update({ file_url: 'x' })
      .eq('id', made.id)
      .select(),
    'rename it': db.from('inkseal_documents').update({ title: 'Gift' }).eq('id', made.id).select(),
    'delete it': db.from('inkseal_documents').delete().eq('id', made.id).select(),
    'sign for Piet': db
      .from('inkseal_signers')
      .update({ status: 'signed' })
      .eq('id', piet.id)
      .select('id'),
    'sign without Piet': db.from('inkseal_signers').delete().eq('id', piet.id).select('id'),
    'make a reader of Piet': db
      .from('inkseal_signers')
      .update({ role: 'cc' })
      .eq('id', piet.id)
      .select('id'),
    'write over the pages': db
      .from('inkseal_watermarks')
      .insert({ id: 'x', document_id: made.id, text: 'The rent is doubled', color: '#000000' }),
    'become its owner, who hands out links': db
      .from('inkseal_documents')
      .update({ owner_id: eve.id })
      .eq('id', made.id)
      .select(),
    'replace Olga': db
      .from('inkseal_signers')
      .update({ email: 'eve@example.com' })
      .eq('id', olga.id)
      .select('id'),
    'move a field': db
      .from('inkseal_fields')
      .update({ x: 0 })
      .eq('document_id', made.id)
      .select('id'),
    'write history': db
      .from('inkseal_audit_trail')
      .insert({ document_id: made.id, action: 'signed' }),
    'overwrite the file': files.upload(made.path, 'x', { upsert: true }),
    'read the file as a viewer': vic.client.storage.from('inkseal-documents').download(made.path),
  }
  const done = []
  for (const [name, attempt] of Object.entries(attempts))
    if (!(await attempt).error) done.push(name)
  expect(done).toEqual([])
  // A corrected address is another mailbox, so the link that went to the old one ends.
  const old = mailedToken(piet.email)
  const corrected = await ann.client
    .from('inkseal_signers')
    .update({ email: 'piet@example.org' })
    .eq('id', piet.id)
    .select('id')
  expect(corrected.error).toBeNull()
  expect(await call(old, 'open')).toMatchObject({ status: 404 })
})

it('leaves a sent agreement to its sender, in person and behind codes too', async () => {
  const made = await agreement(['Olga', 'Piet'], { signing_order: 'parallel' })
  const [olga, piet] = made.signers as [Made['signers'][0], Made['signers'][0]]
  await invoke(ann, 'inkseal-access-code', { signer_id: olga.id, code: 'blue door' })
  await send(made)
  const draft = await agreement(['Olga'])
  const device = { userAgent: 'x', screenWidth: 1, screenHeight: 1 }
  const inPerson = (who: TestUser) =>
    invoke(who, 'inkseal-in-person', { document_id: made.id, device })
  const remind = (who: TestUser) =>
    invoke(who, 'inkseal-reminders', { action: 'send_now', payload: { documentId: made.id } })

  const db = eve.client
  const own = { workspace_id: workspaceId, title: 'In her name' }
  const attempts = {
    'sign at one table': inPerson(eve),
    'take the links': db
      .from('inkseal_signers')
      .update({ email: eve.email })
      .eq('id', piet.id)
      .select('id'),
    'add a signer': db
      .from('inkseal_signers')
      .insert({ document_id: made.id, name: 'Eve', email: eve.email }),
    'remove a signer': db.from('inkseal_signers').delete().eq('id', piet.id).select('id'),
    'do without the code': db
      .from('inkseal_signers')
      .update({ auth_method: 'email' })
      .eq('id', olga.id)
      .select('id'),
    'set another code': invoke(eve, 'inkseal-access-code', { signer_id: olga.id, code: 'mine' }),
    'change the terms': db
      .from('inkseal_fields')
      .update({ default_value: '1' })
      .eq('document_id', made.id)
      .select('id'),
    'give more time': db
      .from('inkseal_documents')
      .update({ expires_at: '2099-01-01T00:00:00Z' })
      .eq('id', made.id)
      .select('id'),
    'withdraw it': db.from('inkseal_documents').update({ status: 'voided' }).eq('id', made.id),
    'delete it': db.from('inkseal_documents').delete().eq('id', made.id),
    remind: remind(eve),
    'send her draft': send(draft, eve),
    'mark her draft as sent': db
      .from('inkseal_documents')
      .update({ status: 'pending' })
      .eq('id', draft.id)
      .select('id'),
    'make one in her name': db.from('inkseal_documents').insert({ ...own, owner_id: ann.id }),
  }
  const done: string[] = []
  for (const [name, attempt] of Object.entries(attempts)) {
    const answer = await attempt
    if (!answer.error && !(answer.status >= 400)) done.push(name)
  }
  expect(done).toEqual([])
  // Filing is everyone's work.
  const filed = await db.rpc('change_tags', {
    p_table: 'inkseal_documents',
    p_ids: [made.id],
    p_add: 'mill',
  })
  expect(filed).toMatchObject({ data: 1 })

  const { data: claimed } = await db.rpc('inkseal_add_envelope', {
    p_document: own,
    p_signers: [{ name: 'Olga', email: olga.email }],
    p_event: { user_id: ann.id },
  })
  const history = await db
    .from('inkseal_audit_trail')
    .select('metadata')
    .eq('document_id', (claimed as { id: string }).id)
    .single()
  expect(history.data?.metadata).toMatchObject({ user_id: eve.id })

  expect(await remind(ann)).toMatchObject({ results: [{}, {}] })
  const { id } = await inPerson(ann)
  const here = (who: TestUser, action: string, more: object = {}) =>
    invoke(who, 'inkseal-sign-here', { in_person: id, action, ...more })
  expect(await here(eve, 'open')).toMatchObject({ status: 404 })
  expect(await here(ann, 'open')).toMatchObject({ missing: ['access_code'] })
  expect(await here(ann, 'consent', { words: 'I agree.' })).toMatchObject({ status: 401 })
  const { sessionToken: session } = await here(ann, 'prove', { access_code: 'blue door' })
  expect(await here(ann, 'open', { session })).toMatchObject({ signer: { name: 'Olga' } })
})

it('takes a signature for nothing but what the signer was shown', async () => {
  const made = await agreement(['Olga'])
  const [olga] = made.signers as [Made['signers'][0]]
  await send(made)
  const token = mailedToken(olga.email)
  const { form, fields } = await call(token, 'open')
  await call(token, 'consent', { words: 'I agree.' })
  const slipped = await ann.client.from('inkseal_fields').insert({
    document_id: made.id,
    signer_id: olga.id,
    field_type: 'text',
    required: false,
    default_value: 'I also buy the mill',
    is_open: true,
  })
  expect(slipped.error).toBeNull()
  const values = Object.fromEntries(
    fields.map(({ id, field_type }: { id: string; field_type: string }) => [
      id,
      field_type === 'signature' ? ink : 'Olga',
    ]),
  )
  const signNow = (more: object) => call(token, 'sign', { values, signature: ink, ...more })
  expect(await signNow({ form })).toMatchObject({ status: 409, code: 'changed' })
  // A page that doesn't say what it showed gives no value to what it can't have shown.
  expect(await signNow({})).toMatchObject({ step: 'signed' })
  const { data } = await ann.client
    .from('inkseal_fields')
    .select('value')
    .eq('document_id', made.id)
    .eq('default_value', 'I also buy the mill')
  expect(data).toEqual([{ value: null }])
})

it('keeps what the sender has filled in, tells of what was left open, and seals only what was signed', async () => {
  const made = await agreement(['Olga'])
  const [olga] = made.signers as [Made['signers'][0]]
  const field = { document_id: made.id, signer_id: olga.id, field_type: 'text' }
  await ann.client.from('inkseal_fields').insert([
    { ...field, label: 'Salary', default_value: '50,000', is_open: false },
    { ...field, label: 'First day', default_value: '1 March', is_open: true },
  ])
  await send(made)
  const token = mailedToken(olga.email)
  const { fields } = await call(token, 'open')
  const idOf = (label: string) =>
    fields.find((each: { label: string }) => each.label === label).id as string
  const signed = await sign(token, '', (values) => {
    values[idOf('Salary')] = '90,000'
    values[idOf('First day')] = '1 April'
  })
  expect(signed).toMatchObject({ step: 'signed' })
  const { data: kept } = await ann.client
    .from('inkseal_fields')
    .select('label, value')
    .in('id', [idOf('Salary'), idOf('First day')])
    .order('label')
  expect(kept?.map(({ value }) => value)).toEqual(['1 April', '50,000'])
  const { data: notice } = await ann.client
    .from('inkseal_notifications')
    .select('description')
    .match({ document_id: made.id, type: 'completed' })
    .single()
  expect(notice?.description).toBe('Olga changed “First day” from “1 March” to “1 April”.')
  await runDueWork()

  const seal = () => invoke(ann, 'inkseal-generate-signed-pdf', { documentId: made.id })
  const write = (value: string) =>
    backend.service.from('inkseal_fields').update({ value }).eq('id', idOf('Salary'))
  await write('90,000')
  expect(await seal()).toMatchObject({ status: 409, error: 'changed_after_signing' })
  await write('50,000')
  expect(await seal()).toMatchObject({ signedFileUrl: expect.any(String) })
  const { data: history } = await ann.client
    .from('inkseal_audit_trail')
    .select('metadata')
    .match({ document_id: made.id, action: 'sealed_again' })
  expect(history).toMatchObject([{ metadata: { user_id: ann.id } }])
})

it('opens an expired agreement again when its sender gives it more time', async () => {
  const made = await agreement(['Olga'])
  const [olga] = made.signers as [Made['signers'][0]]
  await send(made)
  const end = (expires_at: string) =>
    ann.client
      .from('inkseal_documents')
      .update({ expires_at })
      .eq('id', made.id)
      .select('status')
      .single()
  await end(new Date(Date.now() - 1000).toISOString())
  await runDueWork()
  const before = mailsTo(olga.email).length
  expect(await end('2099-01-01T00:00:00Z')).toMatchObject({ data: { status: 'pending' } })
  await runDueWork()
  expect(mailsTo(olga.email)).toHaveLength(before + 1)
  expect(await sign(mailedToken(olga.email))).toMatchObject({ step: 'signed' })
})

it('notices one changed byte in the store, and files that can’t be signed', async () => {
  const made = await agreement(['Olga'])
  const [olga] = made.signers as [Made['signers'][0]]
  await send(made)
  const files = backend.service.storage.from('inkseal-documents')
  const bytes = new Uint8Array(await (await files.download(made.path)).data!.arrayBuffer())
  bytes[bytes.length - 30]! ^= 1
  await files.upload(made.path, bytes, { upsert: true, contentType: 'application/pdf' })
  expect(await sign(mailedToken(olga.email))).toMatchObject({ status: 409, code: 'file_changed' })
  const { certificate } = await invoke(ann, 'inkseal-complete', {
    action: 'generate_certificate',
    payload: { documentId: made.id },
  })
  expect(certificate.files).toMatchObject({ original: 'file_changed' })

  const locked = await PDFDocument.create()
  locked.addPage()
  locked.encrypt({ userPassword: 'secret', ownerPassword: 'secret' })
  const boundless = await PDFDocument.create()
  boundless.addPage().node.delete(PDFName.of('MediaBox'))
  const bombOf = (type: string, filter: string, packed: Uint8Array) =>
    Buffer.concat([
      Buffer.from(
        `%PDF-1.7\n4 0 obj\n<</Type/${type}/N 1/First 9/Filter${filter}/Length ${packed.length}>>\nstream\n`,
      ),
      packed,
      Buffer.from('\nendstream\nendobj\ntrailer\n<</Root 1 0 R/Size 5>>\n%%EOF'),
    ])
  const once = deflateSync(Buffer.alloc(250_000_000))
  // Twelve branches, each of which has the next one ten times, lead to a million million pages, or fields.
  const branches = (catalog: string) => {
    const branch = (_: unknown, i: number) =>
      `${i + 4} 0 obj<</Type/Pages/Count 1/T(a)/Kids[${`${i + 5} 0 R `.repeat(10)}]>>endobj`
    const page = (id: number) => `${id} 0 obj<</Type/Page/MediaBox[0 0 9 9]>>endobj`
    return [
      `%PDF-1.4\n1 0 obj<</Type/Catalog${catalog}>>endobj`,
      `2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj ${page(3)} ${page(16)}`,
      ...Array.from({ length: 12 }, branch),
      'trailer<</Size 17/Root 1 0 R>>\n%%EOF',
    ].join('\n')
  }
  for (const file of [
    bombOf('ObjStm', '/FlateDecode', once),
    // Under another spelling, and packed twice.
    bombOf('Obj#53tm', '/FlateDecode', once),
    bombOf('ObjStm', '[/FlateDecode/FlateDecode]', deflateSync(once)),
    await locked.save(),
    await boundless.save(),
    branches('/Pages 4 0 R'),
    branches('/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>'),
    (await pdfFile()).subarray(0, 300),
    'Dear all',
  ]) {
    expect(await send(await agreement(['Olga'], {}, file))).toMatchObject({
      status: 422,
      error: 'unusable_file',
    })
  }
})

it('is sent at its time, and reminds those who have not signed for as long as they may be reminded', async () => {
  const later = new Date(Date.now() + 3_600_000).toISOString()
  const made = await agreement(['Olga', 'Piet'], {
    signing_order: 'parallel',
    scheduled_send_at: later,
  })
  const [olga, piet] = made.signers as [Made['signers'][0], Made['signers'][0]]
  const asOwner = (sql: string) => backend.context.engine.asOwner((db) => db.query(sql, [made.id]))
  const pass = async (kind: string, sql = '') => {
    if (sql) await asOwner(sql)
    await asOwner(`update public.due_work set due_at = now() where payload ->> 'document_id' = $1
      and status = 'waiting' and kind = '${kind}'`)
    await runDueWork()
  }
  await runDueWork()
  expect(mailsTo(olga.email)).toHaveLength(0)
  // A mail server that is out of reach puts the links off, and loses none.
  Object.assign(settings, { SMTP_HOST: '127.0.0.1', SMTP_PORT: '1' })
  await pass(
    'inkseal-scheduled-send',
    `update public.inkseal_documents set scheduled_send_at = now() where id = $1`,
  )
  delete settings.SMTP_HOST
  expect(mailsTo(olga.email)).toHaveLength(0)
  await pass('inkseal-next-signer')
  expect(mailsTo(olga.email)).toHaveLength(1)

  // As if a mail server had taken the links four days ago.
  await ann.client
    .from('inkseal_reminder_schedules')
    .insert({ document_id: made.id, max_reminders: 1 })
  await ann.client
    .from('inkseal_signers')
    .update({ reminders_paused: true })
    .eq('id', piet.id)
    .select('id')
  const age = `update public.inkseal_signers set notified_at = now() - interval '4 days' where document_id = $1`
  await pass('inkseal-reminders', age)
  expect([mailsTo(olga.email).length, mailsTo(piet.email).length]).toEqual([2, 1])
  await pass(
    'inkseal-reminders',
    `update public.inkseal_signers set reminder_count = 1 where document_id = $1`,
  )
  expect(mailsTo(olga.email)).toHaveLength(2)
})

it('takes no more text into a file than can be written while others wait', async () => {
  const made = await agreement(['Olga'])
  const [olga] = made.signers as [Made['signers'][0]]
  const field = { document_id: made.id, signer_id: olga.id, field_type: 'textarea' }
  const { error } = await ann.client
    .from('inkseal_fields')
    .insert({ ...field, default_value: 'word '.repeat(30_000), is_open: false })
  expect(error).toBeNull()
  await send(made)
  expect(await sign(mailedToken(olga.email))).toMatchObject({ status: 422, code: 'too_long' })
})
