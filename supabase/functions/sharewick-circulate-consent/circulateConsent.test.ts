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
  companyId = await backend.company(ann, await backend.workspace(ann, [[eve, 'editor']]))
})
afterAll(() => backend.close())

const consents = (who = ann) => who.client.from('sharewick_board_consents')
const circulate = async (who: TestUser, consentId: string) => {
  const { data, error } = await who.client.functions.invoke('sharewick-circulate-consent', {
    body: { consentId },
  })
  return error ? ((await error.context.json()) as { error: string }).error : data
}

it('is approved by the last signature that it asks for, and by nothing else', async () => {
  const names = ['Ada', 'Bo', 'Cy']
  const signers = names.map((name) => ({ name, signed_at: null }))
  const { data: consent } = await consents()
    .insert({
      company_id: companyId,
      title: 'Approval of the Series A',
      body_markdown: 'RESOLVED, that the *Series A* is approved.',
      required_signers: 3,
      signers,
    })
    .select()
    .single()
  const { id } = consent!
  expect((await consents().update({ status: 'approved' }).eq('id', id)).error?.code).toBe('23514')
  expect(await circulate(ann, id)).toBe('no_address')

  const reachable = signers.map((signer) => ({
    ...signer,
    email: `${signer.name.toLowerCase()}@example.com`,
  }))
  await consents().update({ signers: reachable }).eq('id', id)
  const { signing_links: links } = await circulate(ann, id)
  expect(links).toMatchObject(reachable.map(({ email }) => ({ email })))

  // Nobody ties a director to a signature of their own.
  const read = async () => (await consents().select().eq('id', id).single()).data!
  const asked = (await read()).signers as { signer_id: string; name: string }[]
  const forged = asked.map((signer) => ({ ...signer, signer_id: asked[0]!.signer_id }))
  await consents(eve).update({ signers: forged }).eq('id', id)
  expect((await read()).signers).toEqual(asked)

  const sign = (position: number) =>
    backend.service
      .from('inkseal_signers')
      .update({ status: 'signed', signed_at: '2027-01-01T10:00:00Z' })
      .eq('id', asked[position]!.signer_id)
  await sign(0)
  // Whoever sent the link can give it to somebody else, whose signature is not Bo's.
  const redirect = (email: string) =>
    backend.service.from('inkseal_signers').update({ email }).eq('id', asked[1]!.signer_id)
  await redirect(eve.email)
  await sign(1)
  expect((await read()).signers).toMatchObject([
    { signed_at: expect.any(String) },
    { signed_at: null },
    {},
  ])
  await redirect('bo@example.com')
  await backend.service
    .from('inkseal_signers')
    .update({ status: 'pending' })
    .eq('id', asked[1]!.signer_id)
  await sign(1)
  expect(await read()).toMatchObject({ status: 'circulated', approved_at: null })
  const rewritten = await consents().update({ body_markdown: 'Something else' }).eq('id', id)
  expect(rewritten.error?.message).toContain('has signed this text')
  for (const change of [
    { required_signers: 2 },
    { description: 'And more', required_signers: 3 },
  ]) {
    expect((await consents(eve).update(change).eq('id', id)).error, String(change)).not.toBeNull()
  }
  expect((await consents(eve).delete().eq('id', id)).error?.code).toBe('42501')
  await sign(2)
  expect(await read()).toMatchObject({ status: 'approved', approved_at: expect.any(String) })
})

it('counts no signature under a text that was changed after it went out', async () => {
  const signers = [{ name: 'Ada', email: 'ada@example.com', signed_at: null }]
  const values = {
    company_id: companyId,
    title: 'Ten options for Eve',
    required_signers: 1,
    signers,
  }
  const { id } = (await consents().insert(values).select('id').single()).data!
  const { signing_links: links } = await circulate(ann, id)
  await consents(eve).update({ title: 'A million options for Eve' }).eq('id', id)
  await backend.service
    .from('inkseal_signers')
    .update({ status: 'signed', signed_at: '2027-01-01T10:00:00Z' })
    .eq('id', links[0].id)
  const { data } = await consents().select('status, signers').eq('id', id).single()
  expect(data).toEqual({ status: 'draft', signers })

  const approved = {
    id: crypto.randomUUID(),
    title: 'Forged',
    status: 'approved',
    required_signers: 2,
  }
  const { error } = await eve.client.rpc('sharewick_restore_backup', {
    p_company_id: companyId,
    p_records: { board_consents: [approved] },
  })
  expect(error?.message).toMatch(/2 more signatures/)
})

it('sets no text in pages that would keep everybody waiting', async () => {
  const text = { title: 'Endless', body_markdown: '[a]('.repeat(20_000) }
  const signers = [{ name: 'Ada', email: 'ada@example.com', signed_at: null }]
  const consent = { company_id: companyId, ...text, signers }
  const { data } = await consents().insert(consent).select('id').single()
  expect(await circulate(ann, data!.id)).toBe('too_long')
})
