/** What an editor of the cap table could do for themselves, or in other people's place. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let eve: TestUser
let company_id: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  eve = await backend.user('eve')
  company_id = await backend.company(ann, await backend.workspace(ann, [[eve, 'editor']]))
})
afterAll(() => backend.close())

const grant = (recipient_email: string, more: object = {}) => ({
  ...{ company_id, recipient_name: 'Somebody', recipient_email, grant_date: '2026-05-01' },
  ...{ shares_granted: 100, strike_price: 1, grant_date_fmv: 2.5 },
  ...more,
})
const grants = (who: TestUser) => who.client.from('sharewick_option_grants')
const added = async (who: TestUser, row: ReturnType<typeof grant>) =>
  (await grants(who).insert(row).select('id').single().throwOnError()).data.id
/** What each request is refused with, one after the other. */
async function codes(asked: PromiseLike<{ error: { code: string } | null }>[]) {
  const answers: (string | undefined)[] = []
  for (const request of asked) answers.push((await request).error?.code)
  return answers
}

it('lets nobody write their own grant, or accept one for somebody else', async () => {
  const holder = { company_id, name: 'Eve', email: eve.email }
  const holders = ann.client.from('sharewick_shareholders').insert(holder).select('id').single()
  const shareholder_id = (await holders.throwOnError()).data.id
  const own = await added(ann, grant(' Eve@Example.com'))
  const held = await added(ann, grant('eve@private.example', { shareholder_id }))
  const offer = await added(eve, grant('mia@example.com', { status: 'offered' }))
  const refused = await codes([
    grants(eve).insert(grant(eve.email)),
    grants(eve).update({ shares_granted: 9000 }).eq('id', own),
    grants(eve).update({ recipient_email: 'else@example.com' }).eq('id', own),
    grants(eve).update({ strike_price: 0 }).eq('id', held),
    grants(eve).delete().eq('id', own),
    grants(eve).update({ recipient_email: eve.email }).eq('id', offer),
    eve.client
      .from('sharewick_vesting_events')
      .insert({ company_id, grant_id: own, vest_date: '2026-06-01', shares: 100 }),
    grants(eve).update({ status: 'vesting' }).eq('id', offer),
    grants(eve).insert(grant('tom@example.com', { status: 'accepted' })),
  ])
  expect(refused).toEqual(refused.map(() => '42501'))
  const allowed = await codes([
    grants(eve).update({ shares_granted: 200 }).eq('id', offer),
    grants(ann).update({ status: 'vesting' }).eq('id', offer),
  ])
  expect(allowed).toEqual([undefined, undefined])
})

it('lets nobody record shares of their own, by hand or as a sale', async () => {
  const holders = (who: TestUser) => who.client.from('sharewick_shareholders')
  const classes = ann.client.from('sharewick_share_classes')
  const common = { company_id, name: 'Common', authorized_shares: 1000 }
  const { data: shareClass } = await classes.insert(common).select('id').single().throwOnError()
  const holder = async (name: string, email: string) => {
    const row = { company_id, name, email, shares: 100, share_class_id: shareClass.id }
    return (await holders(ann).insert(row).select('id').single().throwOnError()).data.id
  }
  const [own, kim] = [await holder('Eve', eve.email), await holder('Kim', 'kim@example.com')]
  expect(
    await codes([
      holders(eve).update({ shares: 900 }).eq('id', own),
      holders(eve).update({ email: 'else@example.com' }).eq('id', own),
      holders(eve).insert({ company_id, name: 'Eve too', email: eve.email, shares: 5 }),
      holders(eve).update({ shares: 110 }).eq('id', kim),
      holders(eve).update({ shares: 90 }).eq('id', own),
    ]),
  ).toEqual(['42501', '42501', '42501', undefined, undefined])
  const sale = { type: 'transfer', mode: 'transfer', sellerId: kim, buyerId: own, shares: 10 }
  const body = { companyId: company_id, change: { ...sale, pricePerShare: 1 } }
  const sell = async ({ client }: TestUser) =>
    (await client.functions.invoke('sharewick-change-cap-table', { body })).error?.context.status
  expect([await sell(eve), await sell(ann)]).toEqual([403, undefined])

  // Nor what becomes shares later.
  const safes = (who: TestUser) => who.client.from('sharewick_safes')
  const safe = { company_id, investor_name: 'Eve', investor_email: eve.email }
  const invested = { ...safe, investment_amount: 100, valuation_cap: 1000 }
  const { data } = await safes(ann).insert(invested).select('id').single().throwOnError()
  expect(
    await codes([
      safes(eve).update({ valuation_cap: 10 }).eq('id', data.id),
      safes(eve).insert(invested),
      safes(eve).insert({ ...invested, investor_email: 'fund@example.com' }),
      eve.client
        .from('sharewick_warrants')
        .insert({ company_id, holder_name: 'Eve', holder_email: eve.email, shares: 5 }),
    ]),
  ).toEqual(['42501', '42501', undefined, '42501'])
})

it('keeps a valuation that grants rest on, and a consent that nobody signed', async () => {
  const valuation = async (valuation_date: string, fmv_per_share: number) => {
    const row = { company_id, valuation_date, fmv_per_share, status: 'active' }
    const rows = eve.client.from('sharewick_valuations').insert(row).select('id').single()
    return (await rows.throwOnError()).data.id
  }
  const [used, fresh] = [await valuation('2026-01-01', 2.5), await valuation('2026-09-01', 3)]
  await added(ann, grant('kim@example.com'))
  const valuations = (who: TestUser) => who.client.from('sharewick_valuations')
  expect(
    await codes([
      valuations(eve).update({ fmv_per_share: 0.1 }).eq('id', used),
      valuations(eve).delete().eq('id', used),
      valuations(eve).update({ fmv_per_share: 3.1 }).eq('id', fresh),
      valuations(ann).update({ fmv_per_share: 2.4 }).eq('id', used),
    ]),
  ).toEqual(['42501', '42501', undefined, undefined])

  const consents = (who: TestUser) => who.client.from('sharewick_board_consents')
  const draft = { company_id, title: 'Raise', required_signers: 2 }
  const { data } = await consents(eve).insert(draft).select('id').single().throwOnError()
  const passed = { required_signers: 0, status: 'approved' }
  expect(
    await codes([
      consents(eve).update(passed).eq('id', data.id),
      consents(eve).insert({ ...draft, ...passed }),
      consents(ann).update(passed).eq('id', data.id),
    ]),
  ).toEqual(['42501', '42501', undefined])
})

it('lets only admins say who signs grants for the company', async () => {
  const sign = (who: TestUser, board_signer_email: string, more = {}) =>
    who.client.rpc('sharewick_merge_settings', {
      p_company_id: company_id,
      p_patch: { grant_signing: { board_signer_name: 'Ann', board_signer_email }, ...more },
    })
  const text = { grant_template: { html: '<p>Options</p>' } }
  expect(
    await codes([
      sign(ann, ann.email),
      sign(eve, eve.email),
      // The form sends all that stands in it.
      sign(eve, ann.email, text),
    ]),
  ).toEqual([undefined, '42501', undefined])
})
