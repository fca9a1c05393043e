import { afterAll, beforeAll, expect, it } from 'vitest'
import { snapshotData } from '#lib/equity/snapshot.ts'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../../tests/ground/backend.ts'
import { compareSnapshots, diffSnapshots } from './compareSnapshots.ts'
import { pdfFigures } from './comparisonPdf.ts'
import { snapshotFileName } from './exportSnapshotJson.ts'

const holder = (id: string, shares: number, name = id) => ({ id, name, type: 'founder', shares })

it('tells what was added, removed and changed between two cap tables', () => {
  const round = { id: 'r', name: 'Seed', raised: 5, valuation: 20 }
  const before = {
    totalShares: 0,
    shareholders: [holder('same', 5, 'Old name'), holder('gone', 7), holder('emptied', 100)],
    rounds: [{ ...round, status: 'open' }],
  }
  const after = {
    totalShares: 20,
    shareholders: [
      holder('same', 5, 'New name'),
      holder('emptied', 0),
      holder('zoe', 1),
      holder('ann', 9),
    ],
    rounds: [{ ...round, status: 'closed' }],
  }
  const { shareholders, rounds, grants, summary } = diffSnapshots(before, after)
  expect(shareholders.map(({ name, status, pctA }) => [name, status, pctA])).toEqual([
    ['ann', 'added', 0],
    ['zoe', 'added', 0],
    // Shares of nothing are taken of 1.
    ['gone', 'removed', 700],
    ['emptied', 'changed', 10_000],
    ['New name', 'unchanged', 500],
  ])
  expect(rounds).toMatchObject([{ status: 'changed', statusA: 'open', statusB: 'closed' }])
  expect(grants).toEqual([])
  expect(summary).toMatchObject({ shareholdersA: 3, shareholdersB: 4, capitalRaisedB: 5 })
  expect(compareSnapshots([], 'a', 'b')).toBeUndefined()
})

it('leaves out what was put away, as the cap table does', () => {
  const archived_at = '2027-01-02T10:00:00Z'
  const twice = <Row extends object>(row: Row) => [row, { ...row, archived_at }]
  const grant = { id: 'g', status: 'vesting', shares_granted: 50 }
  const data = snapshotData(
    twice(holder('ann', 9)),
    twice({ id: 'r', name: 'Seed', status: 'closed', raised_amount: 5 }),
    twice(grant),
    '2027-01-03',
  )
  expect(diffSnapshots({ totalShares: 0, shareholders: [] }, data).summary).toMatchObject({
    ...{ shareholdersB: 1, sharesB: 9, roundsB: 1, capitalRaisedB: 5 },
    ...{ grantsB: 1, optionsGrantedB: 50 },
  })
})

it('writes figures and names for files', () => {
  const { whole, money, delta } = pdfFigures('en', '€')
  expect([whole(1234.5), whole(Number.NaN), money(0), money(1500)]).toEqual([
    '1,235',
    '—',
    '€0',
    '€1,500',
  ])
  expect([delta(5), delta(-5), delta(0), delta(-7, money)]).toEqual(['+5', '-5', '0', '-€7'])
  expect(snapshotFileName({ label: 'Before   the round' }, 'Northwind')).toBe(
    'Northwind_snapshot_Before_the_round.json',
  )
})

let backend: TestBackend
let ann: TestUser
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
})
afterAll(() => backend.close())

it('thins out automatic snapshots alone, and lets nobody rewrite one', async () => {
  const company_id = await backend.company(ann, await backend.workspace(ann))
  await ann.client.rpc('sharewick_merge_settings', {
    p_company_id: company_id,
    p_patch: { snapshots: { maxRetention: 2 } },
  })
  const own = ann.client.from('sharewick_snapshots')
  await own.insert({ company_id, label: 'By hand' })
  for (const label of ['First', 'Second', 'Third']) {
    const automatic = { company_id, label, trigger_type: 'round_close' }
    const { error } = await backend.service.from('sharewick_snapshots').insert(automatic)
    expect(error).toBeNull()
  }
  // A backup brings back its automatic ones, too, all of them.
  await own.insert(
    [1, 2].map((i) => ({ company_id, label: `Restored ${i}`, trigger_type: 'auto' })),
  )
  await own.update({ label: 'Rewritten' }).eq('company_id', company_id)
  const { data } = await own.select().order('created_at').order('label')
  expect(data?.map(({ label }) => label)).toEqual([
    'By hand',
    'Second',
    'Third',
    'Restored 1',
    'Restored 2',
  ])
})
