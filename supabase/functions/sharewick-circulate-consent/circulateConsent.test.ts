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

  const rewrite = async () =>
    (await consents().update({ body_markdown: 'Something else' }).eq('id', id)).error?.message
  expect(await rewrite()).toContain('have this text to sign')
  const sign = (position: number) =>
    backend.service
      .from('inkseal_signers')
      .update({ status: 'signed', signed_at: '2027-01-01T10:00:00Z' })
      .eq('id', asked[position]!.signer_id)
  await sign(0)
  await sign(1)
  expect(await read()).toMatchObject({ status: 'circulated', approved_at: null })
  expect(await rewrite()).toContain('has signed this text')
  await sign(2)
  expect(await read()).toMatchObject({ status: 'approved', approved_at: expect.any(String) })
})
