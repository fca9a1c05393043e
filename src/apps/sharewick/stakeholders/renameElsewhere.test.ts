import { afterAll, beforeAll, expect, it } from 'vitest'
import { buildCapTable } from '#lib/equity/fullyDiluted.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { entriesOf } from './renameElsewhere.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('keeps somebody one person who has another name and address now', async () => {
  const ann = await backend.user('ann')
  const db = ann.client
  const own = { company_id: await backend.company(ann, await backend.workspace(ann)) }
  const maya = { ...own, name: 'Maya Chen', email: 'maya@x.example', shares: 100 }
  const namesake = { ...maya, email: 'other@x.example' }
  await db.from('sharewick_shareholders').insert([maya, { ...maya, email: null }, namesake])
  const grant = {
    ...{ ...own, recipient_name: 'maya chen', shares_granted: 50, status: 'vesting' },
    recipient_email: 'Maya@x.example',
  }
  await db.from('sharewick_option_grants').insert([grant, { ...grant, status: 'cancelled' }])
  const safe = { ...own, investor_name: 'Maya Chen', investment_amount: 1000 }
  await db.from('sharewick_safes').insert(safe)
  const warrant = { ...own, holder_name: 'Maya Chen', shares: 10, status: 'outstanding' }
  await db.from('sharewick_warrants').insert([warrant, { ...warrant, status: 'cancelled' }])

  const read = async () => ({
    holders: (await db.from('sharewick_shareholders').select().order('email')).data!,
    grants: (await db.from('sharewick_option_grants').select()).data!,
    safes: (await db.from('sharewick_safes').select()).data!,
    warrants: (await db.from('sharewick_warrants').select()).data!,
  })
  const [first] = (await read()).holders
  const now = { name: 'Maya Lind', email: 'lind@x.example' }
  await db.from('sharewick_shareholders').update(now).eq('id', first!.id)
  const others = entriesOf(first!, await read(), '2027-01-03')
  const { error } = await db.rpc('sharewick_rename_person', {
    ...{ p_company_id: own.company_id, p_name: now.name },
    ...{ p_former_email: first!.email!, p_email: now.email },
    ...others,
  })
  expect(error).toBeNull()
  const { holders, grants, warrants } = await read()
  const { groups } = buildCapTable({ shareholders: holders, grants, warrants, today: '2027-01-03' })
  const rows = groups.flatMap((group) => group.rows)
  expect(rows.map((row) => [row.name, row.totalSecurities])).toEqual([
    ['Maya Lind', 260],
    ['Maya Chen', 100],
  ])
  // What is over keeps the name that it had.
  expect(warrants.map((row) => row.holder_name).sort()).toEqual(['Maya Chen', 'Maya Lind'])
})
