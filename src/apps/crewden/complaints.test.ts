/*
 * Checks who hears of a complaint, and how much of it they are told. Eve files grievances through
 * her own client, and the notifications of the owner and the handler are then read through theirs.
 * The steps build on each other: nobody handles cases at first, then the handler is appointed, so
 * their order can't change.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestBackend, type TestBackend, type TestUser } from '../../../tests/ground/backend.ts'

let backend: TestBackend
let owner: TestUser
let eve: TestUser
let handler: TestUser
let workspace_id: string
let employee_id: string

beforeAll(async () => {
  backend = await openTestBackend()
  ;[owner, eve, handler] = (await Promise.all(['owner', 'eve', 'handler'].map(backend.user))) as [
    TestUser,
    TestUser,
    TestUser,
  ]
  workspace_id = await backend.workspace(owner, [
    [eve, 'viewer'],
    [handler, 'viewer'],
  ])
  const person = { workspace_id, first_name: 'Eve', last_name: 'Lee', email: eve.email }
  const { data } = await owner.client
    .from('crewden_employees')
    .insert(person)
    .select('id')
    .single()
    .throwOnError()
  employee_id = data!.id
})
afterAll(() => backend.close())

it('tells those who handle cases, and asks admins to appoint somebody where nobody does', async () => {
  const complain = (title: string, is_anonymous = false) =>
    eve.client
      .from('crewden_grievances')
      .insert({ workspace_id, employee_id, title, is_anonymous })
      .throwOnError()
  // Sorted by title, so "Grievance from" comes before "Grievance without" whatever the order of
  // arrival.
  const told = async ({ client }: TestUser) => {
    const { data } = await client
      .from('crewden_notifications')
      .select('title, detail, place')
      .order('title')
    return data
  }
  await complain('My manager shouts')
  // Compared in full, so the owner learns that something waits but finds neither Eve's name nor
  // her words.
  const asked = {
    title: 'A complaint waits, and nobody handles cases here',
    detail: 'Appoint somebody who may read it',
    place: 'team',
  }
  expect(await told(owner)).toEqual([asked])

  const role = { workspace_id, user_id: handler.id, handles_cases: true }
  await owner.client.from('crewden_roles').insert(role).throwOnError()
  await complain('He shouts again')
  const named = { title: 'Grievance from Eve Lee', detail: 'He shouts again' }
  expect(await told(handler)).toMatchObject([named])
  // The hour of a notice would say who had the page open then.
  await complain('He shouts at all of us', true)
  expect(await told(handler)).toHaveLength(1)
  // The complaint without a name is announced by the daily run and not on filing, and without its
  // title.
  await backend.service.rpc('crewden_daily', { p_workspace_id: workspace_id }).throwOnError()
  expect(await told(handler)).toMatchObject([
    named,
    { title: 'Grievance without a name', detail: null },
  ])
  expect(await told(owner)).toEqual([asked])
})
