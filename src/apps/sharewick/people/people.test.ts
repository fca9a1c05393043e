import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let viewer: TestUser
let workspaceId: string
beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  viewer = await backend.user('viewer')
  workspaceId = await backend.workspace(ann, [[viewer, 'viewer']])
})
afterAll(() => backend.close())

it('tells equity of everyone who joins, and once of everyone who leaves', async () => {
  const companyId = await backend.company(ann, workspaceId)
  const holder = { company_id: companyId, name: 'Ada Byron', shares: 100 }
  const { data: ada } = await ann.client
    .from('sharewick_shareholders')
    .insert(holder)
    .select()
    .single()
  const { data: employee, error } = await ann.client
    .from('crewden_employees')
    .insert({
      workspace_id: workspaceId,
      first_name: 'Ada',
      last_name: 'Byron',
      sharewick_shareholder_id: ada!.id,
    })
    .select()
    .single()
  expect(error).toBeNull()
  const leave = (employment_status: string) =>
    ann.client
      .from('crewden_employees')
      .update({ employment_status, termination_date: '2027-01-31' })
      .eq('id', employee!.id)
  await leave('on_leave')
  await leave('resigned')
  await leave('terminated')

  const { data: events } = await ann.client
    .from('sharewick_crewden_sync_events')
    .select()
    .order('event_type')
  expect(events).toMatchObject([
    { event_type: 'new_hire', company_id: companyId, shareholder_id: ada!.id, status: 'pending' },
    {
      event_type: 'termination_pte',
      payload: {
        employee_name: 'Ada Byron',
        shareholder_name: 'Ada Byron',
        termination_date: '2027-01-31',
      },
    },
  ])
  expect((await viewer.client.from('crewden_employees').select()).data).toEqual([])
})
