import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let companyId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  companyId = await backend.company(ann, await backend.workspace(ann))
})
afterAll(() => backend.close())

it('tells every change of a record once, with its values, and can’t be altered', async () => {
  const holders = () => ann.client.from('sharewick_shareholders')
  const { data: maya } = await holders()
    .insert({ company_id: companyId, name: 'Maya Chen', shares: 500 })
    .select()
    .single()
  await holders().insert(['Tom', 'Lena'].map((name) => ({ company_id: companyId, name })))
  await holders().update({ shares: 700, type: 'founder' }).eq('id', maya!.id)
  await holders().update({ shares: 700 }).eq('id', maya!.id)
  await holders().update({ archived_at: new Date().toISOString() }).eq('id', maya!.id)
  await holders().delete().eq('id', maya!.id)

  const log = () => ann.client.from('sharewick_audit_log')
  const { data: entries } = await log().select().order('created_at')
  expect(entries).toMatchObject([
    { action: 'create', summary: 'Added shareholder: Maya Chen', performed_by: ann.id },
    { action: 'create', summary: 'Added 2 entries: shareholder', entity_id: null },
    {
      action: 'update',
      summary: 'Changed shareholder: Maya Chen',
      changed_fields: ['shares', 'type'],
      before_data: { shares: 500, type: 'angel' },
      after_data: { shares: 700, type: 'founder' },
    },
    { action: 'update', summary: 'Archived shareholder: Maya Chen' },
    { action: 'delete', summary: 'Removed shareholder: Maya Chen', before_data: { shares: 700 } },
  ])

  const id = entries![0]!.id
  expect((await log().update({ summary: 'Nothing' }).eq('id', id)).error?.code).toBe('42501')
  expect((await log().delete().eq('id', id)).error?.code).toBe('42501')
})
