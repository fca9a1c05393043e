import { afterAll, beforeAll, expect, it } from 'vitest'
import { connect } from '#core/data/client.ts'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'
import { roundRecords } from './rounds.ts'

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
