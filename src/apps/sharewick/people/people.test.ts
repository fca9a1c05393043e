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

it('lets a joiner get a grant once their shares are linked, never through a stranger’s', async () => {
  const companyId = await backend.company(ann, workspaceId)
  const elsewhere = await backend.company(ann, await backend.workspace(ann))
  const holderIn = async (company_id: string) => {
    const holder = { company_id, name: `Holder of ${company_id}`, shares: 1 }
    return (await ann.client.from('sharewick_shareholders').insert(holder).select().single()).data!
  }
  const employees = ann.client.from('crewden_employees')
  const { data: grace } = await employees
    .insert({ workspace_id: workspaceId, first_name: 'Grace', last_name: 'Hopper' })
    .select()
    .single()
  const link = async (id: string) => {
    await ann.client
      .from('crewden_employees')
      .update({ sharewick_shareholder_id: id })
      .eq('id', grace!.id)
    const events = ann.client.from('sharewick_crewden_sync_events').select()
    return (await events.eq('employee_id', grace!.id).single()).data
  }
  const stranger = await holderIn(elsewhere)
  expect(await link(stranger.id)).toMatchObject({
    shareholder_id: null,
    payload: { shareholder_name: null },
  })
  const holder = await holderIn(companyId)
  expect(await link(holder.id)).toMatchObject({ company_id: companyId, shareholder_id: holder.id })
})
