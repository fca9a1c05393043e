/** One person from the offer to their second time here: on each day, all apps agree on what they open, vest, earn and read. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type HrEmployee, mergeEmployees } from '#lib/payroll/people.ts'
import { periodPay } from '#lib/payroll/periodPay.ts'
import type { TestUser } from '../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'

/**
 * Filled once in beforeAll and read by the single test below.
 */
let c: TestCompany
let workspace_id: string
let hr: TestUser
let seller: TestUser

beforeAll(async () => {
  c = await openTestCompany()
  hr = await c.backend.user('hr')
  seller = await c.backend.user('seller')
  const found = await c.sql<{ id: string }>('select workspace_id as id from ledgra_companies')
  workspace_id = found[0]!.id
  // HR joins as a viewer and the seller as an editor, so what HR may do below comes from its row
  // in crewden_roles and not from a higher place in the workspace.
  await c.backend.service
    .from('workspace_members')
    .insert([
      { workspace_id, user_id: hr.id, role: 'viewer' },
      { workspace_id, user_id: seller.id, role: 'editor' },
    ])
    .throwOnError()
  const appointed = { workspace_id, user_id: hr.id, sees_pay: true }
  await c.owner.client.from('crewden_roles').insert(appointed).throwOnError()
})
afterAll(() => c.backend.close())

it('follows somebody who is offered a job, is invited by HR, gets options, leaves and returns', async () => {
  const { owner } = c
  const ada = await c.backend.user('ada')
  // The salary is written out in the text too, which makes this document a second place where the
  // seller could come across it.
  const offer = {
    ...{ workspace_id, title: 'Offer to Ada', category: 'People' },
    content: { type: 'doc', content: [{ type: 'text', text: 'Salary 6200' }] },
  }
  await hr.client.from('scrivana_documents').insert(offer).throwOnError()
  const hired = await hr.client
    .rpc('crewden_hire', {
      p_workspace_id: workspace_id,
      p_person: {
        ...{ first_name: 'Ada', last_name: 'Lee', email: ada.email, hire_date: '2025-01-01' },
      },
      p_salary: 6200,
      p_currency: 'USD',
    })
    .throwOnError()
  const id = hired.data!
  // The invitation goes to the address stored on the employee, and Ada's own client then redeems
  // the token from the reply.
  const invited = { p_workspace_id: workspace_id, p_email: ada.email }
  const { data: letter } = await hr.client.rpc('crewden_invite', invited).throwOnError()
  const { token } = letter as { token: string }
  await ada.client.rpc('accept_workspace_invitation', { p_token: token }).throwOnError()

  // The option grants belong to this company, while the payroll figures below are read for
  // c.companyId.
  const company_id = await c.backend.company(owner, workspace_id)
  const grant = { company_id, recipient_name: 'Ada Lee', recipient_email: ada.email }
  const grants = ['2025-01-01', '2026-01-01'].map((grant_date) => ({
    ...grant,
    ...{ grant_date, shares_granted: 4800 },
  }))
  const { data: granted } = await owner.client
    .from('sharewick_option_grants')
    .insert(grants)
    .select('id')
    .throwOnError()
  // Linking needs the ids of the new rows, which is why the insert selects them.
  const p_grant_ids = granted!.map((one) => one.id)
  await owner.client
    .rpc('sharewick_link_option_holder', { p_employee_id: id, p_grant_ids })
    .throwOnError()

  // Reads the present state afresh on each call: the end dates on the grants, the days that
  // payroll leaves unpaid, the apps that Ada can open, and whether she has left by her own record.
  const agreed = async () => {
    const vesting = await c.sql<{ day: string | null }>(
      'select termination_date::text as day from sharewick_option_grants order by grant_date, id',
    )
    const people = (await c.call('ledgra_hr_people', { p_company_id: c.companyId })) as never
    const [person] = mergeEmployees(c.companyId, people as HrEmployee[], [])
    const unpaid = (month: string, end: string) =>
      periodPay(person!, [], `${month}-01`, `${month}-${end}`).unpaid_days
    const apps = await ada.client.rpc('my_guest_apps', { p_workspace_id: workspace_id })
    const { data } = await ada.client.rpc('crewden_me', { p_workspace_id: workspace_id })
    // June, September and December stand for a month around the first last day, one around the
    // corrected day and one around the return. Grants come in order of grant_date, so vests lines
    // up with the order in which they were given.
    return {
      vests: vesting.map(({ day }) => day),
      unpaid: [unpaid('2026-06', '30'), unpaid('2026-09', '30'), unpaid('2026-12', '31')],
      opens: apps.data,
      has_left: (data as { has_left: boolean }).has_left,
    }
  }
  const opens = ['sharewick', 'crewden']
  const here = { opens, has_left: false }
  expect(await agreed()).toEqual({ ...here, vests: [null, null], unpaid: [0, 0, 0] })
  const leave = (p_last_day: string) =>
    hr.client.rpc('crewden_leave', { p_employee_id: id, p_last_day }).throwOnError()
  // Working until 20 June leaves 21 to 30 June unpaid, which is 10 days, and then the whole of
  // September and December.
  await leave('2026-06-20')
  expect(await agreed()).toEqual({
    ...{ opens, has_left: true, vests: ['2026-06-20', '2026-06-20'], unpaid: [10, 30, 31] },
  })
  // A second last day replaces the first: June is paid in full again, and 11 to 30 September makes
  // 20 unpaid days.
  await leave('2026-09-10')
  expect(await agreed()).toEqual({
    ...{ opens, has_left: true, vests: ['2026-09-10', '2026-09-10'], unpaid: [0, 20, 31] },
  })
  // The return ends the gap without erasing it: September keeps its 20 unpaid days, and 1 to 15
  // December adds 15.
  await hr.client
    .rpc('crewden_return', { p_employee_id: id, p_first_day: '2026-12-16' })
    .throwOnError()
  // Granted after the return, so it has no end date, while the two earlier grants keep 10
  // September.
  const third = { ...grant, grant_date: '2026-12-20', shares_granted: 100 }
  const { data: last } = await owner.client
    .from('sharewick_option_grants')
    .insert(third)
    .select('id')
    .throwOnError()
  await owner.client
    .rpc('sharewick_link_option_holder', { p_employee_id: id, p_grant_ids: [last![0]!.id] })
    .throwOnError()
  expect(await agreed()).toEqual({
    ...here,
    ...{ vests: ['2026-09-10', '2026-09-10', null], unpaid: [0, 20, 15] },
  })

  // No colleague in sales has seen the salary, wherever it stands.
  for (const table of ['scrivana_documents', 'crewden_salaries'] as const)
    expect((await seller.client.from(table).select('id')).data, table).toEqual([])
  // The tables above answer with an empty list, but asking for this column has to fail outright.
  expect((await seller.client.from('crewden_employees').select('salary')).error).not.toBeNull()
  const directory = await seller.client.rpc('crewden_directory', { p_workspace_id: workspace_id })
  expect(JSON.stringify(directory.data)).not.toContain('6200')
})
