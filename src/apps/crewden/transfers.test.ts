/** A change of department or job, and what becomes of it when it is put right afterwards. */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'

let c: TestCompany
let workspace_id: string
let today: string
let kim: string
let kai: string

const before = { department: 'Support', job: 'Agent', salary: 3000, currency: 'USD' }

const add = async (table: 'crewden_employees' | 'crewden_departments', row: object) => {
  const { data, error } = await c.owner.client
    .from(table)
    .insert({ workspace_id, ...row } as never)
    .select('id')
    .single()
  expect(error).toBeNull()
  return data!.id
}
const move = async (row: object) => {
  const { data, error } = await c.owner.client
    .from('crewden_transfers')
    .insert({ workspace_id, employee_id: kim, effective_date: today, currency: 'USD', ...row })
    .select('id')
    .single()
  expect(error).toBeNull()
  const change = (values: object) =>
    c.owner.client.from('crewden_transfers').update(values).eq('id', data!.id).throwOnError()
  const drop = () =>
    c.owner.client.from('crewden_transfers').delete().eq('id', data!.id).throwOnError()
  return { change, drop }
}
const state = async (id: string) =>
  (
    await c.sql(
      `select d.name as department, e.job_title as job, salary::int, salary_currency as currency
       from crewden_employees e left join crewden_departments d on d.id = e.department_id where e.id = $1`,
      [id],
    )
  )[0]

beforeAll(async () => {
  c = await openTestCompany()
  const [found] = await c.sql<{ id: string; today: string }>(
    'select workspace_id as id, app.people_day(workspace_id)::text as today from ledgra_companies',
  )
  workspace_id = found!.id
  today = found!.today
  for (const name of ['Support', 'Sales', 'Studio']) await add('crewden_departments', { name })
})
beforeEach(async () => {
  const [support] = await c.sql<{ id: string }>(
    `select id from crewden_departments where name = 'Support'`,
  )
  const person = {
    department_id: support!.id,
    job_title: 'Agent',
    salary: 3000,
    hire_date: '2024-01-01',
  }
  kim = await add('crewden_employees', { first_name: 'Kim', last_name: 'Lee', ...person })
  kai = await add('crewden_employees', { first_name: 'Kai', last_name: 'Lee', ...person })
})
afterAll(() => c.backend.close())

it('takes along whoever a corrected transfer had moved, unless they have moved on', async () => {
  const moved = await move({ to_department: 'Sales', to_position: 'Seller', salary_after: 4000 })
  expect(await state(kim)).toMatchObject({ department: 'Sales', job: 'Seller', salary: 4000 })
  await moved.change({ to_department: 'Studio', to_position: 'Designer', currency: 'EUR' })
  const corrected = { department: 'Studio', job: 'Designer', salary: 4000, currency: 'EUR' }
  expect(await state(kim)).toEqual(corrected)
  // It was the other Lee.
  await moved.change({ employee_id: kai })
  expect([await state(kim), await state(kai)]).toEqual([before, corrected])

  await move({ employee_id: kai, to_position: 'Lead' })
  await moved.change({ to_department: 'Sales', to_position: 'Seller' })
  expect(await state(kai)).toMatchObject({ department: 'Studio', job: 'Lead' })
})

it('begins anew where the day is put off, and finds a department under its new name', async () => {
  const moved = await move({ to_department: 'Studio', salary_after: 4000 })
  const [ahead] = await c.sql<{ day: string }>('select ($1::date + 1)::text as day', [today])
  await moved.change({ effective_date: ahead!.day })
  expect(await state(kim)).toEqual(before)
  const rename = (name: string, to: string) =>
    c.owner.client.from('crewden_departments').update({ name: to }).eq('name', name).throwOnError()
  await rename('Studio', 'Design')
  await moved.change({ effective_date: today })
  expect(await state(kim)).toMatchObject({ department: 'Design', salary: 4000 })
  await rename('Design', 'Studio')
})

it('leaves no trace of a transfer that is deleted on its day, and keeps one whose day is over', async () => {
  const raise = { p_employee_id: kim, p_salary: 3500, p_from: today }
  await c.owner.client.rpc('crewden_set_salary', raise).throwOnError()
  const wrong = await move({ to_department: 'Sales', salary_after: 4000 })
  await wrong.change({ salary_after: 4100 })
  expect(await state(kim)).toMatchObject({ department: 'Sales', salary: 4100 })
  await wrong.drop()
  expect(await state(kim)).toEqual({ ...before, salary: 3500 })

  const past = await move({ to_department: 'Sales', salary_after: 4000 })
  await c.sql(
    `update crewden_transfers set applied_at = now() - interval '2 days' where employee_id = $1`,
    [kim],
  )
  await past.drop()
  expect(await state(kim)).toMatchObject({ department: 'Sales', salary: 4000 })
})

it('goes with its workspace', async () => {
  await c.owner.client
    .rpc('crewden_set_salary', { p_employee_id: kim, p_salary: 3500, p_from: today })
    .throwOnError()
  await move({ to_department: 'Sales', salary_after: 4000 })
  await c.sql('delete from workspaces where id = $1', [workspace_id])
  expect(await c.sql('select from app.transfer_traces')).toEqual([])
})
