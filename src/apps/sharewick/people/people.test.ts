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

it('ends what somebody holds with their last day, whoever tied them to it and whenever HR corrects it', async () => {
  const companyId = await backend.company(ann, workspaceId)
  const db = ann.client
  const hire = async (first_name: string, hire_date: string) => {
    const person = { first_name, last_name: 'Lund', email: `${first_name}@example.com`, hire_date }
    const added = await db
      .from('crewden_employees')
      .insert({ workspace_id: workspaceId, ...person })
      .select('id')
      .single()
    return added.data!.id
  }
  const grant = async (first_name: string, grant_date: string, more = {}) => {
    const given = {
      recipient_name: `${first_name} Lund`,
      recipient_email: `${first_name}@example.com`,
    }
    const { data, error } = await db.rpc('sharewick_add_grants', {
      p_company_id: companyId,
      p_grants: [{ ...given, ...more, grant_date, shares_granted: 4800, status: 'vesting' }],
    })
    expect(error).toBeNull()
    return data![0]!.id
  }
  const lastDays = async (...ids: string[]) => {
    const { data } = await db
      .from('sharewick_option_grants')
      .select('id, termination_date')
      .in('id', ids)
    return ids.map((id) => data!.find((row) => row.id === id)!.termination_date)
  }
  const leave = (p_employee_id: string, p_last_day: string) =>
    db.rpc('crewden_leave', { p_employee_id, p_last_day })

  // Whoever is granted options without having shares is tied to them, and no longer a joiner to think of.
  const ola = await hire('ola', new Date().toISOString().slice(0, 10))
  const noticesOf = async (id: string) => {
    const events = db.from('sharewick_crewden_sync_events').select('event_type, status')
    return (await events.eq('employee_id', id)).data
  }
  expect(await noticesOf(ola)).toEqual([{ event_type: 'new_hire', status: 'pending' }])
  await grant('ola', '2026-01-05')
  expect(await noticesOf(ola)).toEqual([{ event_type: 'new_hire', status: 'handled' }])

  const eva = await hire('eva', '2024-01-15')
  const first = await grant('eva', '2024-01-15')
  const own = await grant('eva', '2024-06-01', { termination_date: '2026-12-24' })
  expect(await lastDays(first, own)).toEqual([null, '2026-12-24'])
  for (const day of ['2026-11-30', '2026-10-31']) {
    await leave(eva, day)
    expect(await lastDays(first, own)).toEqual([day, '2026-12-24'])
  }
  // Equity knew another day, and then found that HR was right: from then on it follows HR again.
  const end = (p_last_day: string) =>
    db.rpc('sharewick_end_service', { p_company_id: companyId, p_grant_ids: [first], p_last_day })
  await end('2026-12-15')
  await leave(eva, '2026-10-15')
  expect(await lastDays(first)).toEqual(['2026-12-15'])
  await end('2026-10-15')
  await db.rpc('crewden_return', { p_employee_id: eva })
  expect(await lastDays(first)).toEqual([null])
  // An offer that she declined was over before, and costs nothing.
  const declined = await grant('eva', '2025-01-01')
  await db.from('sharewick_option_grants').update({ status: 'declined' }).eq('id', declined)
  await leave(eva, '2026-10-31')
  expect(await lastDays(declined, first)).toEqual([null, '2026-10-31'])

  // Told late, and for a second time here.
  const late = await grant('eva', '2025-03-01')
  await db.rpc('crewden_return', { p_employee_id: eva, p_first_day: '2026-12-01' })
  const again = await grant('eva', '2026-12-01')
  expect(await lastDays(first, late, again)).toEqual(['2026-10-31', '2026-10-31', null])

  // Tied to their shares only after they had left.
  const { data: holder } = await db
    .from('sharewick_shareholders')
    .insert({ company_id: companyId, name: 'Jon Lund' })
    .select('id')
    .single()
  const named = { recipient_email: null, shareholder_id: holder!.id }
  const unknown = await grant('jon', '2025-01-01', named)
  const jon = await hire('jon', '2025-01-01')
  await leave(jon, '2026-06-30')
  expect(await lastDays(unknown)).toEqual([null])
  const link = (id: string | null) =>
    db.from('crewden_employees').update({ sharewick_shareholder_id: id }).eq('id', jon)
  await link(holder!.id)
  expect(await lastDays(unknown)).toEqual(['2026-06-30'])
  await link(null)
  expect(await lastDays(unknown)).toEqual([null])

  // Granted before HR knew them, under a mistyped address, or out of sight while they left.
  const early = await grant('liv', '2025-01-01')
  const liv = await hire('liv', '2025-01-01')
  const mistyped = await grant('lvi', '2025-02-01')
  const hidden = await grant('liv', '2025-03-01')
  const change = (id: string, values: { recipient_email?: string; archived_at?: string | null }) =>
    db.from('sharewick_option_grants').update(values).eq('id', id).throwOnError()
  await change(mistyped, { recipient_email: 'liv@example.com' })
  await change(hidden, { archived_at: '2026-01-01T00:00:00Z' })
  await leave(liv, '2026-06-30')
  await change(hidden, { archived_at: null })
  expect(await lastDays(early, mistyped, hidden)).toEqual(Array(3).fill('2026-06-30'))

  // HR alone ties nobody. Whoever looks after equity does, once they have seen who was hired.
  const hr = await backend.user('hr')
  const place = { workspace_id: workspaceId, user_id: hr.id }
  await backend.service
    .from('workspace_members')
    .insert({ ...place, role: 'viewer' })
    .throwOnError()
  await db.from('crewden_roles').insert(place).throwOnError()
  const promised = await grant('nils', '2025-01-01')
  const person = { first_name: 'Nils', last_name: 'Lund', email: 'nils@example.com' }
  const { data: nils } = await hr.client
    .rpc('crewden_hire', { p_workspace_id: workspaceId, p_person: person })
    .throwOnError()
  const events = db.from('sharewick_crewden_sync_events')
  await events.update({ status: 'dismissed' }).eq('employee_id', nils!).throwOnError()
  await hr.client.rpc('crewden_leave', { p_employee_id: nils!, p_last_day: '2027-12-31' })
  expect(await lastDays(promised)).toEqual(['2027-12-31'])

  // What HR has deleted, and what is copied from elsewhere, keeps its day.
  await link(holder!.id)
  expect((await db.from('crewden_employees').delete().eq('id', jon)).error).toBeNull()
  await db.from('sharewick_option_grants').update({ grant_date: '2025-01-02' }).eq('id', unknown)
  const day = '2026-06-30'
  const copied = await grant('kim', '2025-01-01', { termination_date: day, hr_last_day: day })
  expect(await lastDays(unknown, copied)).toEqual([day, day])
})

it('keeps whoever holds options, so that vesting still ends when they leave', async () => {
  const p_company_id = await backend.company(ann, workspaceId)
  const p_person = { first_name: 'Lea', last_name: 'Roth', email: 'lea@x.io' }
  const { data: employee_id } = await ann.client
    .rpc('crewden_hire', { p_workspace_id: workspaceId, p_person })
    .throwOnError()
  const grant = { recipient_name: 'Lea Roth', recipient_email: 'lea@x.io', shares_granted: 480 }
  const { data } = await ann.client
    .rpc('sharewick_add_grants', { p_company_id, p_grants: [{ employee_id, ...grant }] })
    .throwOnError()
  const holder = data[0]!.shareholder_id!
  const gone = () => ann.client.from('sharewick_shareholders').delete().eq('id', holder)
  expect((await gone()).error?.message).toBe('Lea Roth holds options. Archive them instead.')
  await ann.client
    .from('sharewick_option_grants')
    .update({ status: 'declined' })
    .eq('id', data[0]!.id)
    .throwOnError()
  expect((await gone()).error).toBeNull()
})
