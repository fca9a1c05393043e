import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let eve: TestUser
let companyId: string

beforeAll(async () => {
  backend = await openTestBackend({ PAGE_URL: 'https://equity.example.com' })
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  companyId = await backend.company(ann, await backend.workspace(ann, [[eve, 'viewer']]))
})
afterAll(() => backend.close())

async function grant(values: object = {}) {
  const row = {
    company_id: companyId,
    recipient_name: 'Łukasz Žižka',
    recipient_email: 'Lukasz@example.com',
    grant_date: '2027-01-31',
    shares_granted: 48_000,
    strike_price: 0.0125,
    grant_type: 'iso',
    vesting_period_months: 48,
    cliff_months: 12,
    ...values,
  }
  const { data, error } = await ann.client
    .from('sharewick_option_grants')
    .insert(row)
    .select()
    .single()
  if (error) throw error
  return data.id
}

async function call<T>(person: TestUser, name: string, grantId: string) {
  const { data, error } = await person.client.functions.invoke(name, { body: { grantId } })
  return (error ? await error.context.json() : data) as T & { error?: string }
}

async function readPdf(url: string) {
  const response = await backend.app.fetch(new Request(url))
  const document = await getDocument({ data: new Uint8Array(await response.arrayBuffer()) }).promise
  const pages = await Promise.all(
    Array.from({ length: document.numPages }, async (_, i) => {
      const { items } = await (await document.getPage(i + 1)).getTextContent()
      return items.map((item) => ('str' in item ? item.str : '')).join(' ')
    }),
  )
  return pages.join(' ').replace(/\s+/g, ' ')
}

it('writes the agreement as text that can be read and searched', async () => {
  const { url } = await call<{ url: string }>(eve, 'sharewick-grant-pdf', await grant())
  const text = await readPdf(url)
  expect(text).toContain('Łukasz Žižka')
  expect(text).toContain('USD 0.0125')
  expect(text).toContain('the part of that time vests on 31 January 2028')
})

it('notes when an offer is accepted, once', async () => {
  const id = await grant()
  const move = async (status: string) =>
    (
      await ann.client
        .from('sharewick_option_grants')
        .update({ status })
        .eq('id', id)
        .select('accepted_at')
        .single()
    ).data?.accepted_at
  expect(await move('declined')).toBeNull()
  await move('offered')
  const accepted = await move('accepted')
  expect(accepted).toBeTruthy()
  expect(await move('vesting')).toBe(accepted)
})

it('writes names in any language, and refuses what its fonts would leave out', async () => {
  const named = async (recipient_name: string) =>
    (await call(ann, 'sharewick-grant-pdf', await grant({ recipient_name }))).error
  expect(await named('王小明')).toBeUndefined()
  expect(await named('𓀀')).toBe('unwritable')
})

it('puts the company’s own text before both signers, or before nobody', async () => {
  const id = await grant()
  const name = 'sharewick-grant-create-envelope'
  expect((await call(ann, name, id)).error).toBe('no_signer')

  const p_patch = {
    grant_template: { html: '<h1>Award</h1><p>For <b>{{recipient_name}}</b> &amp; family</p>' },
    grant_signing: { board_signer_name: 'Ann Lee', board_signer_email: 'ann@example.com' },
  }
  await ann.client.rpc('sharewick_merge_settings', { p_company_id: companyId, p_patch })
  expect((await call(eve, name, id)).error).toBe('forbidden')

  const { signing_links: links } = await call<{ signing_links: object[] }>(ann, name, id)
  expect(links).toMatchObject([
    { email: 'ann@example.com', party: 'board' },
    { email: 'lukasz@example.com', url: expect.stringMatching(/^https:..equity.*[0-9a-f]{64}$/) },
  ])
  const { data: envelopes } = await ann.client
    .from('inkseal_documents')
    .select('status, file_url, inkseal_signers (name, status), inkseal_fields (page_number, label)')
  expect(envelopes).toMatchObject([
    {
      status: 'pending',
      inkseal_signers: [{ name: 'Ann Lee' }, { name: 'Łukasz Žižka', status: 'pending' }],
      inkseal_fields: [{ page_number: 1 }, { page_number: 1 }],
    },
  ])
  const path = envelopes![0]!.file_url!.split('inkseal-documents/')[1]!
  const bucket = (person: TestUser) => person.client.storage.from('inkseal-documents')
  const { data } = await bucket(ann).createSignedUrl(path, 60)
  expect(await readPdf(data!.signedUrl)).toContain('For Łukasz Žižka & family')
  expect((await bucket(eve).download(path)).error).toBeTruthy()
  expect((await eve.client.from('inkseal_signers').select('id')).data).toEqual([])

  // What was sent stays as it is, and only signing makes it signed.
  const other = new Blob(['%PDF another'], { type: 'application/pdf' })
  expect((await bucket(ann).upload(path, other, { upsert: true })).error).toBeTruthy()
  await bucket(ann).remove([path])
  expect((await bucket(ann).download(path)).error).toBeNull()
  const refused = async (attempt: PromiseLike<{ error: { code: string } | null }>) =>
    expect((await attempt).error?.code).toBe('42501')
  const signers = () => ann.client.from('inkseal_signers')
  await refused(signers().select('signing_token'))
  await refused(signers().update({ status: 'signed' }).eq('name', 'Ann Lee'))
  await refused(signers().update({ signed_at: '2027-01-01' }).eq('name', 'Ann Lee'))
  const { data: signer } = await signers().select('id, document_id').eq('name', 'Ann Lee').single()
  const { id: signer_id, document_id } = signer!
  await refused(signers().insert({ document_id, name: 'Eve', status: 'signed' }))
  await refused(
    ann.client.from('inkseal_audit_trail').insert({ document_id, signer_id, action: 'signed' }),
  )
  // Whoever sent it can hand the link over; the service signs.
  const { data: token } = await ann.client.rpc('inkseal_signing_token', { p_signer_id: signer_id })
  expect(links[0]).toMatchObject({ url: expect.stringContaining(token!) })
  await refused(eve.client.rpc('inkseal_signing_token', { p_signer_id: signer_id }))
  const signed = { status: 'signed', signed_at: '2027-01-02T00:00:00+00:00' }
  const kept = backend.service.from('inkseal_signers').update(signed).eq('id', signer_id).select()
  expect((await kept).data).toMatchObject([signed])
})

it('shows people held to their own rows the company’s text, and nobody else’s agreement', async () => {
  const mia = await backend.user('mia')
  const workspace = await backend.workspace(ann, [
    [eve, 'viewer'],
    [mia, 'editor'],
  ])
  const company_id = await backend.company(ann, workspace)
  const people = [
    { email: eve.email, role: 'employee' },
    { email: mia.email, role: 'investor' },
  ]
  const p_patch = { grant_template: { html: '<p>Our own words</p>' }, access: { people } }
  await ann.client.rpc('sharewick_merge_settings', { p_company_id: company_id, p_patch })

  const id = await grant({ company_id, recipient_name: 'Eve', recipient_email: eve.email })
  const { url } = await call<{ url: string }>(eve, 'sharewick-grant-pdf', id)
  expect(await readPdf(url)).toContain('Our own words')
  const files = ({ client }: TestUser) =>
    client.storage.from('inkseal-documents').list(`${workspace}/grants`)
  expect((await files(ann)).data).toHaveLength(1)
  expect((await files(mia)).data).toEqual([])
})

it('has nobody sign for a grant that was taken back, or a paper that is gone', async () => {
  const { data: company } = await ann.client
    .from('sharewick_companies')
    .select('workspace_id')
    .eq('id', companyId)
    .single()
  const paper = { company_id: companyId, title: 'Lease', status: 'pending_signature' }
  const documents = () => ann.client.from('sharewick_documents')
  const { data: document } = await documents().insert(paper).select().single().throwOnError()
  const ids = { grant_id: await grant(), sharewick_document_id: document!.id }
  const agreementOf = async (sharewick: object) => {
    const row = { workspace_id: company!.workspace_id, title: 'To sign', status: 'pending' }
    const agreements = backend.service.from('inkseal_documents')
    const added = agreements.insert({ ...row, custom_fields: { sharewick } as never }).select()
    const { id } = (await added.single().throwOnError()).data
    return async () =>
      (await backend.service.from('inkseal_documents').select('status').eq('id', id).single()).data
        ?.status
  }
  const ofGrant = await agreementOf({ grant_id: ids.grant_id })
  const ofPaper = await agreementOf({ sharewick_document_id: ids.sharewick_document_id })
  const grants = ann.client.from('sharewick_option_grants')
  await grants.update({ status: 'cancelled' }).eq('id', ids.grant_id).throwOnError()
  expect([await ofGrant(), await ofPaper()]).toEqual(['voided', 'pending'])
  await documents().delete().eq('id', ids.sharewick_document_id).throwOnError()
  expect(await ofPaper()).toBe('voided')
})
