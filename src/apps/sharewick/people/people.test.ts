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
    .select('id')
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
  expect((await viewer.client.from('crewden_employees').select('id')).data).toEqual([])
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
    .select('id')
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

it('links someone who holds only options, and ends all their grants with the notice that they left', async () => {
  const companyId = await backend.company(ann, workspaceId)
  const recipient = { company_id: companyId, recipient_name: 'Ida Holm', shares_granted: 4800 }
  const { data: added } = await ann.client
    .from('sharewick_option_grants')
    .insert([recipient, recipient])
    .select('id')
  const grantIds = added!.map(({ id }) => id)
  const { data: ida } = await ann.client
    .from('crewden_employees')
    .insert({ workspace_id: workspaceId, first_name: 'Ida', last_name: 'Holm' })
    .select('id')
    .single()
  const { data: holderId } = await ann.client.rpc('sharewick_link_option_holder', {
    p_employee_id: ida!.id,
    p_grant_ids: grantIds,
  })
  await ann.client
    .from('crewden_employees')
    .update({ employment_status: 'terminated' })
    .eq('id', ida!.id)
  const { data: notice } = await ann.client
    .from('sharewick_crewden_sync_events')
    .select()
    .match({ employee_id: ida!.id, event_type: 'termination_pte' })
    .single()
  expect(notice).toMatchObject({ company_id: companyId, shareholder_id: holderId })

  const end = async (person: TestUser, ids: string[]) => {
    const { error } = await person.client.rpc('sharewick_end_service', {
      p_company_id: companyId,
      p_grant_ids: ids,
      p_last_day: '2027-01-31',
      p_event_id: notice!.id,
    })
    const { data: grants } = await ann.client
      .from('sharewick_option_grants')
      .select('termination_date, shareholder_id')
      .in('id', grantIds)
    const { data: event } = await ann.client
      .from('sharewick_crewden_sync_events')
      .select('status')
      .eq('id', notice!.id)
      .single()
    return { code: error?.code, days: grants!.map((row) => row.termination_date), ...event }
  }
  // Vesting ended with the last day that HR knows, until equity says otherwise.
  const { termination_date: lastDay } = notice!.payload as { termination_date: string }
  const untouched = { code: '42501', days: [lastDay, lastDay], status: 'pending' }
  expect(await end(ann, [...grantIds, companyId])).toEqual(untouched)
  expect(await end(viewer, grantIds)).toEqual(untouched)
  expect(await end(ann, grantIds)).toEqual({
    code: undefined,
    days: ['2027-01-31', '2027-01-31'],
    status: 'handled',
  })
})
