import { afterAll, beforeAll, expect, it } from 'vitest'
import { composeStakeholderNotes, parseProfileBlock } from '#lib/notes/stakeholderProfile.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'
import type { Shareholder } from '../records/shareholders.ts'
import {
  emptyStakeholderForm,
  fillKnownHolder,
  fillNewHolder,
  formOfHolder,
  readStakeholderForm,
} from './stakeholderForm.ts'

let backend: TestBackend
let ann: TestUser
let investor: TestUser
let companyId: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  investor = await backend.user('ivy')
  const workspaceId = await backend.workspace(ann, [[investor, 'editor']])
  companyId = await backend.company(ann, workspaceId)
  const people = [{ email: investor.email, role: 'investor' }]
  await ann.client.rpc('sharewick_merge_settings', {
    p_company_id: companyId,
    p_patch: { access: { people } },
  })
})
afterAll(() => backend.close())

const zoe = {
  ...emptyStakeholderForm,
  name: 'Zoe',
  notes: 'Met in <!-- Porto',
  profile: {
    ...emptyStakeholderForm.profile,
    address: 'Rua <!-- 4',
    tax_id: '12-3',
    id_number: 'P1',
  },
}

it('keeps what identifies a holder apart, and all notes from investors', async () => {
  const added = await ann.client
    .from('sharewick_shareholders')
    .insert({ company_id: companyId, ...readStakeholderForm(zoe) })
    .select()
    .single()
  const holder = added.data as Shareholder
  const holders = ({ client }: TestUser) =>
    client.rpc('sharewick_holders', { p_company_id: companyId }).single()
  expect((await holders(investor)).data).toMatchObject({ name: 'Zoe', notes: null })
  expect((await investor.client.from('sharewick_shareholders').select()).data).toEqual([])
  const seen = await holders(ann)
  expect(seen.data?.notes).not.toMatch(/12-3|P1/)
  expect(parseProfileBlock(seen.data?.notes)).toMatchObject({
    freeNotes: zoe.notes,
    profile: { address: 'Rua <!-- 4' },
  })
  const identities = (who: TestUser) => who.client.from('sharewick_shareholder_identities').select()
  expect((await identities(investor)).data).toEqual([])
  const [identity] = (await identities(ann)).data ?? []
  expect(identity).toMatchObject({ shareholder_id: holder.id, tax_id: '12-3', id_number: 'P1' })

  // Nothing is written where nothing was changed, and what was emptied is cleared.
  const form = formOfHolder(holder, identity)
  expect(readStakeholderForm(form, { holder, form }).notes).toBe(holder.notes)
  const profile = { ...form.profile, tax_id: '' }
  const { notes } = readStakeholderForm({ ...form, profile }, { holder, form })
  await ann.client.from('sharewick_shareholders').update({ notes }).eq('id', holder.id)
  expect((await identities(ann)).data?.[0]).toMatchObject({ tax_id: null, id_number: 'P1' })

  // Notes that say nothing of it leave it alone.
  const plain = composeStakeholderNotes('Moved', { v: 1, kind: 'individual' })
  await ann.client.from('sharewick_shareholders').update({ notes: plain }).eq('id', holder.id)
  expect((await identities(ann)).data?.[0]).toMatchObject({ id_number: 'P1' })
  const log = await ann.client.from('sharewick_audit_log').select('before_data, after_data')
  expect(JSON.stringify(log.data)).not.toContain('P1')
})

it("changes nobody's identity through the id of another company's holder", async () => {
  const [identity] = (await ann.client.from('sharewick_shareholder_identities').select()).data ?? []
  const eve = await backend.user('eve')
  const own = await backend.company(eve, await backend.workspace(eve))
  const row = { ...readStakeholderForm(zoe), id: identity?.shareholder_id, company_id: own }
  await eve.client.from('sharewick_shareholders').upsert(
    {
      ...row,
      notes: composeStakeholderNotes('', { v: 1, kind: 'individual', id_number: 'EVE' }),
    },
    { ignoreDuplicates: true },
  )
  const after = await ann.client.from('sharewick_shareholder_identities').select().single()
  expect(after.data).toMatchObject({ company_id: companyId, id_number: 'P1' })
})

it('fills from a document what a holder lacks, and keeps a type that was chosen', () => {
  const licence = {
    doc_kind: 'drivers_license',
    shareholder: { name: 'Zoe Marin', type: 'angel', id_number: 'P2', nationality: 'Portuguese' },
    shares_held: 5,
    grant: { cliff_months: 0 },
  }
  const added = fillNewHolder({ ...zoe, typeIsChosen: true }, licence)
  expect(added).toMatchObject({
    count: 4,
    patch: { type: 'angel', shares: '5', profile: { id_number: 'P1', id_type: 'drivers_license' } },
  })
  expect(added.patch).not.toHaveProperty('name')
  const known = fillKnownHolder({ ...zoe, typeIsChosen: true, shares: '0' }, licence)
  expect(known).toMatchObject({ count: 4, patch: { shares: '5', cliff_months: '0' } })
  expect(known.patch).not.toHaveProperty('type')
})

it('tells investors of a round no more than its type', async () => {
  const notes = 'Round type: convertible\nMara may pull out'
  await ann.client
    .from('sharewick_funding_rounds')
    .insert({ company_id: companyId, name: 'Bridge', notes })
  const rounds = ({ client }: TestUser) =>
    client.rpc('sharewick_rounds', { p_company_id: companyId }).single()
  expect((await rounds(ann)).data).toMatchObject({ notes })
  expect((await rounds(investor)).data).toMatchObject({ notes: 'Round type: convertible' })
  expect((await investor.client.from('sharewick_funding_rounds').select()).data).toEqual([])
})
