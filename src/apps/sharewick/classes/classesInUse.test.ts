import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend } from '../../../../tests/ground/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

it('keeps a class that a holder has, until the whole company goes', async () => {
  const { client, ...ann } = await backend.user('ann')
  const company_id = await backend.company(
    { client, ...ann },
    await backend.workspace({ client, ...ann }),
  )
  const classes = client.from('sharewick_share_classes')
  const { data: common } = await classes.insert({ company_id, name: 'Common' }).select().single()
  const { data: spare } = await classes.insert({ company_id, name: 'Spare' }).select().single()
  await client
    .from('sharewick_shareholders')
    .insert({ company_id, name: 'Ada', share_class_id: common!.id })

  expect((await classes.delete().eq('id', common!.id).select()).error?.code).toBe('23503')
  expect((await classes.delete().eq('id', spare!.id).select()).data).toHaveLength(1)
  expect(
    (await client.rpc('sharewick_delete_company', { p_company_id: company_id })).error,
  ).toBeNull()
  expect((await classes.select()).data).toEqual([])
})
