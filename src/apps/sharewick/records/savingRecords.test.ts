import { afterAll, beforeAll, expect, it } from 'vitest'
import { connect } from '#core/data/client.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { roundRecords } from './rounds.ts'
import { shareholderRecords } from './shareholders.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('keeps what others changed in a record while its form was open', async () => {
  const ann = await backend.user('ann')
  connect(ann.client)
  const company_id = await backend.company(ann, await backend.workspace(ann))
  const rounds = ann.client.from('sharewick_funding_rounds')
  await roundRecords.save(undefined, { company_id, name: 'Seed', status: 'open' })
  const { data: opened } = await rounds.select().single()

  await rounds.update({ status: 'closing' }).eq('id', opened!.id)
  await roundRecords.save(opened!, { company_id, name: 'Seed extension', status: 'open' })
  expect((await rounds.select().single()).data).toMatchObject({
    name: 'Seed extension',
    status: 'closing',
  })
})

it('types no number of shares over what a sale has left of them', async () => {
  const cleo = await backend.user('cleo')
  connect(cleo.client)
  const company_id = await backend.company(cleo, await backend.workspace(cleo))
  const holders = cleo.client.from('sharewick_shareholders')
  const row = { company_id, name: 'Bo', type: 'founder', shares: 2000 }
  const { data: opened } = await holders.insert(row).select().single()

  await holders.update({ shares: 1500 }).eq('id', opened!.id)
  await expect(shareholderRecords.save(opened!, { ...row, shares: 1900 })).rejects.toThrow(
    'changed meanwhile',
  )
  await shareholderRecords.save(opened!, { ...row, notes: 'Called on Monday' })
  expect((await holders.select().single()).data).toMatchObject({
    shares: 1500,
    notes: 'Called on Monday',
  })
})

it('has grants carry what vests beside their schedule', async () => {
  const bea = await backend.user('bea')
  const company_id = await backend.company(bea, await backend.workspace(bea))
  const grants = bea.client.from('sharewick_option_grants')
  const { data: grant } = await grants
    .insert({ company_id, recipient_name: 'Ada', shares_granted: 4800 })
    .select()
    .single()
  const events = bea.client.from('sharewick_vesting_events')
  const vests = async () => (await grants.select('early_vests').single()).data?.early_vests
  const event = { company_id, grant_id: grant!.id }
  await events.insert([
    { ...event, vest_date: '2027-03-01', shares: 200 },
    { ...event, vest_date: '2027-01-01', shares: 100 },
  ])
  expect(await vests()).toEqual([
    { day: '2027-01-01', shares: 100 },
    { day: '2027-03-01', shares: 200 },
  ])
  await events.delete().eq('shares', 100)
  expect(await vests()).toEqual([{ day: '2027-03-01', shares: 200 }])
})
