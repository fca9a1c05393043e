/** What follows in all apps from the first and the last day that HR enters. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { TestUser } from '../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'

/**
 * All tests in this file share one company, so people, notifications and salaries from earlier
 * tests are still there in later ones.
 */
let c: TestCompany
let workspace_id: string
let owner: TestUser
/** Works in HR, and sees no pay. */
let clerk: TestUser

// Using join here, above its declaration, works because the hook runs after the whole module has
// been evaluated.
beforeAll(async () => {
  c = await openTestCompany()
  owner = c.owner
  clerk = await c.backend.user('clerk')
  const found = await c.sql<{ id: string }>('select workspace_id as id from ledgra_companies')
  workspace_id = found[0]!.id
  await join(clerk, 'viewer')
  // Without sees_pay, the clerk can enter last days but has no right to pay.
  const role = { workspace_id, user_id: clerk.id }
  await owner.client.from('crewden_roles').insert(role).throwOnError()
})
afterAll(() => c.backend.close())

const join = ({ id }: TestUser, role: 'viewer' | 'editor' | 'admin') =>
  c.backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: id, role })
    .throwOnError()
const here = () => ({ p_workspace_id: workspace_id })
/**
 * Gives undefined for somebody who is no member of the workspace.
 */
const roleOf = async ({ id }: TestUser) =>
  (
    await c.sql<{ role: string }>(
      'select role from workspace_members where workspace_id = $1 and user_id = $2',
      [workspace_id, id],
    )
  )[0]?.role
/**
 * What stands in more is spread last and wins over the defaults, so a test can set another
 * hire_date. The default of 2021-03-01 comes back below as the first day of an earlier time.
 */
const hire = async (name: string, email: string | null = null, more: object = {}) => {
  const person = { workspace_id, first_name: name, last_name: 'Lee', email, ...more }
  const { data } = await owner.client
    .from('crewden_employees')
    .insert({ hire_date: '2021-03-01', ...person })
    .select('id')
    .single()
    .throwOnError()
  return data!.id
}
/**
 * Counts from the database's own current_date, so test and database agree on today whatever the
 * time zone of the test process. For example, -1 gives yesterday.
 */
const dayFrom = async (days: number) =>
  (await c.sql<{ day: string }>('select (current_date + $1::int)::text as day', [days]))[0]!.day
/**
 * Hands back the call without throwing, so that a test can either look at the error or add
 * throwOnError. The request goes out when it is awaited.
 */
const leave = (id: string, p_last_day: string, more: object = {}) =>
  clerk.client.rpc('crewden_leave', { p_employee_id: id, p_last_day, ...more })
/**
 * Runs the daily work for this workspace by hand, since no clock moves on during a test.
 */
const midnight = () => c.backend.service.rpc('crewden_daily', here()).throwOnError()

it('closes the workspace after the last day, and opens it again where that is corrected', async () => {
  const ada = await c.backend.user('ada')
  await join(ada, 'editor')
  const id = await hire('Ada', ada.email)
  // Ada gets access in several places at once: a seat in the books, a role that sees pay, a page
  // to read and options of her own. Closing her account has to reach the first three and spare the
  // last.
  const seat = { company_id: c.companyId, email: ada.email, role: 'ledgra_bookkeeper' }
  await owner.client.from('ledgra_members').insert(seat).throwOnError()
  const appointed = { workspace_id, user_id: ada.id, sees_pay: true }
  await owner.client.from('crewden_roles').insert(appointed).throwOnError()
  const page = { workspace_id, title: 'Plans', created_by: owner.id }
  await owner.client.from('pages').insert(page).throwOnError()
  const company_id = await c.backend.company(owner, workspace_id)
  const grant = { company_id, recipient_name: 'Ada Lee', recipient_email: ada.email }
  const options = { ...grant, shares_granted: 4800 }
  await owner.client.from('sharewick_option_grants').insert(options).throwOnError()

  // Looks through Ada's own client, so row policies decide what she finds. A hidden table shows as
  // no rows or as an error, and both count as false.
  const opens = async () => {
    const read = async (table: 'pages' | 'ledgra_accounts' | 'sharewick_option_grants') =>
      (await ada.client.from(table).select('id').limit(1)).data?.length === 1
    const { data } = await ada.client.rpc('crewden_me', here())
    const me = data as { sees_pay: boolean; person_ids: string[] }
    return {
      role: await roleOf(ada),
      notes: await read('pages'),
      books: await read('ledgra_accounts'),
      options: await read('sharewick_option_grants'),
      pay: me.sees_pay,
      own: me.person_ids.length,
    }
  }
  const atWork = { role: 'editor', notes: true, books: true, options: true, pay: true, own: 1 }
  // A leaver stays on as a guest: the options and her own person record remain, while notes, books
  // and the view of pay go.
  const gone = { role: 'guest', notes: false, books: false, options: true, pay: false, own: 1 }
  expect(await opens()).toEqual(atWork)
  // With a last day three days ahead, even the daily run must change nothing.
  expect((await leave(id, await dayFrom(3))).error).toBeNull()
  await midnight()
  expect(await opens()).toEqual(atWork)
  // Moves the day to yesterday behind the back of crewden_leave, so that the daily run alone has
  // to notice that it has passed.
  await c.sql('update crewden_employees set termination_date = current_date - 1 where id = $1', [
    id,
  ])
  await midnight()
  expect(await opens()).toEqual(gone)
  // HR closes accounts with a day that it enters, and whoever gives out roles hears of it.
  const told = await owner.client.from('crewden_notifications').select('title')
  expect(told.data).toContainEqual({ title: 'Ada Lee has left, and is now a guest here' })
  const apps = async () => (await ada.client.rpc('my_guest_apps', here())).data
  expect(await apps()).toEqual(['sharewick', 'crewden'])
  const settings = { p_company_ids: [company_id] }
  // The match requires arrays of equal length, so exactly one person is listed in the settings she
  // gets, with the role of an employee.
  expect((await ada.client.rpc('sharewick_read_settings', settings)).data).toMatchObject([
    { settings: { access: { people: [{ role: 'employee' }] } } },
  ])

  // The day was mistyped.
  await leave(id, await dayFrom(30)).throwOnError()
  // Moving the last day into the future gives everything back at once, without a daily run in
  // between.
  expect(await opens()).toEqual(atWork)
  // The seat in the books is there again with its former role, and still vouched for.
  const books = await c.sql('select role, is_vouched from ledgra_members where email = $1', [
    ada.email,
  ])
  expect(books).toEqual([{ role: 'ledgra_bookkeeper', is_vouched: true }])

  // An admin has decided on another role since: no day that HR corrects gives the former one back.
  await leave(id, '2026-06-30').throwOnError()
  const give = (role: 'viewer' | 'editor') =>
    owner.client.from('workspace_members').update({ role }).eq('user_id', ada.id).throwOnError()
  await give('viewer')
  // Without p_first_day, the call takes the leaving back instead of starting a new time. Her role
  // was editor when she left, so 'viewer' here shows that the later decision stands.
  await clerk.client.rpc('crewden_return', { p_employee_id: id }).throwOnError()
  expect(await roleOf(ada)).toBe('viewer')
  // Makes her an editor again, so that the next leaving has something to close.
  await give('editor')

  // Whoever comes back begins anew, as everybody does.
  await leave(id, '2026-06-30').throwOnError()
  expect(await opens()).toEqual(gone)
  // With p_first_day, the call starts a second time here. Her access stays that of a guest until
  // somebody grants more.
  const back = { p_employee_id: id, p_first_day: '2026-12-01' }
  await clerk.client.rpc('crewden_return', back).throwOnError()
  expect(await opens()).toEqual({ ...gone })
  // The new first day becomes hire_date, and the time from 2021-03-01 to 2026-06-30 moves into
  // earlier.
  const whole = (await owner.client.rpc('crewden_person', { p_id: id })).data
  expect(whole).toMatchObject({
    ...{ hire_date: '2026-12-01', termination_date: null, place: 'guest' },
    earlier: [{ first_day: '2021-03-01', last_day: '2026-06-30' }],
  })
  // Nobody had come back, as it turns out, or only later.
  const away = () => clerk.client.rpc('crewden_take_return_back', { p_employee_id: id })
  // Undoes the second time: both former dates return to the person, earlier is empty again, and
  // she counts as resigned.
  await away().throwOnError()
  expect((await owner.client.rpc('crewden_person', { p_id: id })).data).toMatchObject({
    ...{ hire_date: '2021-03-01', termination_date: '2026-06-30', earlier: [] },
    employment_status: 'resigned',
  })
  // By now there is no return left to take back, and the code PT409 makes PostgREST answer with a
  // conflict.
  expect((await away()).error?.code).toBe('PT409')
  await clerk.client.rpc('crewden_return', back).throwOnError()
  // This is the day before the second time begins, so it would end before its start and is refused
  // as a check violation.
  const early = { p_employee_id: id, p_last_day: '2026-11-30' }
  expect((await clerk.client.rpc('crewden_leave', early)).error?.code).toBe('23514')
  const returned = (await owner.client.rpc('crewden_person', { p_id: id })).data
  const [time] = (returned as { earlier: [{ id: string }] }).earlier
  const correct = (p_last_day: string) =>
    clerk.client.rpc('crewden_correct_time', { p_id: time.id, p_last_day })
  // An earlier time has to end before the next one starts. 1 December is the first day of the
  // second time and is refused, while 31 July fits.
  expect((await correct('2026-12-01')).error?.code).toBe('23514')
  await correct('2026-07-31').throwOnError()
  // The answer depends on the day asked about: 2022-01-01 lies in the first time, which now ends
  // on 31 July, and 2026-12-24 in the second, which has no end yet.
  const ends = await c.sql(
    `select app.last_day_here($1, '2022-01-01')::text as first, app.last_day_here($1, '2026-12-24')::text as second`,
    [id],
  )
  expect(ends).toEqual([{ first: '2026-07-31', second: null }])
})

it('asks an owner about the account of an admin, and leaves one open that is meant to be', async () => {
  const [amy, fay] = (await Promise.all(['amy', 'fay'].map(c.backend.user))) as [TestUser, TestUser]
  await join(amy, 'admin')
  await join(fay, 'editor')
  const ids = [await hire('Amy', amy.email), await hire('Fay', fay.email)] as const
  // This role covers the whole system and is separate from Fay's place as an editor in the
  // workspace.
  const root = { user_id: fay.id, role: 'super_admin' }
  await c.backend.service.from('user_roles').insert(root).throwOnError()
  // Two reasons for an account to stay open: Amy is an admin, whom a last day entered by the clerk
  // doesn't demote, and for Fay the clerk asks to keep access.
  await leave(ids[0], '2026-05-31').throwOnError()
  await leave(ids[1], '2026-05-31', { p_keeps_access: true }).throwOnError()
  expect([await roleOf(amy), await roleOf(fay)]).toEqual(['admin', 'editor'])
  const told = await owner.client.from('crewden_notifications').select('title, place')
  expect(told.data).toContainEqual({
    title: 'Amy Lee has left, and is still an admin here',
    place: `person/${ids[0]}`,
  })
  // With p_keeps false, the access that was left open is closed after all.
  const settle = (who: TestUser, id: string) =>
    who.client.rpc('crewden_settle_access', { p_employee_id: id, p_keeps: false })
  // The clerk lacks the privilege to close an admin's account and gets 42501, so the owner has to
  // do it. For Fay, an editor, the clerk's word is enough.
  expect((await settle(clerk, ids[0])).error?.code).toBe('42501')
  expect((await settle(owner, ids[0])).error).toBeNull()
  expect((await settle(clerk, ids[1])).error).toBeNull()
  // Making Fay a guest in the workspace doesn't touch her role in the system, so a notification of
  // its own points it out.
  const warned = await owner.client.from('crewden_notifications').select('title')
  expect(warned.data).toContainEqual({
    title: 'Fay Lee has left, and still administers this whole system',
  })
  expect([await roleOf(amy), await roleOf(fay)]).toEqual(['guest', 'guest'])
})

it('leaves payslips and papers to a leaver whom an admin removes, until they are removed as a guest', async () => {
  const gus = await c.backend.user('gus')
  await join(gus, 'viewer')
  const id = await hire('Gus', gus.email)
  await leave(id, '2026-05-31', { p_keeps_access: true }).throwOnError()
  // Called twice below with different results: the first removal ends her colleague's access but
  // keeps the person record within reach, and the second, when only guest access is left, ends
  // that too.
  const remove = () =>
    owner.client.rpc('remove_from_workspace', { ...here(), p_user_id: gus.id }).throwOnError()
  await remove()
  expect((await gus.client.rpc('crewden_me', here())).data).toMatchObject({
    ...{ person_ids: [id], has_left: true },
  })
  await remove()
  expect((await gus.client.rpc('crewden_me', here())).data).toBeNull()
})

it('hands reports over after the last day, and back where it is taken back', async () => {
  // Boss leads Lead, who leads One and Two, and One leads Below. The chart lists the managers of
  // One, Two and Below in that order.
  const boss = await hire('Boss')
  const lead = await hire('Lead', null, { manager_id: boss })
  const [one, two] = [
    await hire('One', null, { manager_id: lead }),
    await hire('Two', null, { manager_id: lead }),
  ]
  const below = await hire('Below', null, { manager_id: one })
  const chart = async () => {
    const rows = await c.sql<{ id: string; manager_id: string }>(
      'select id, manager_id from crewden_employees where id = any ($1)',
      [[one, two, below]],
    )
    // The query promises no order of rows, so they are put back into the order of the ids.
    return [one, two, below].map((id) => rows.find((row) => row.id === id)!.manager_id)
  }
  // Whoever takes over worked below one of them.
  await leave(lead, await dayFrom(1), { p_successor_id: below }).throwOnError()
  expect(await chart()).toEqual([lead, lead, one])
  await leave(lead, await dayFrom(-1), { p_successor_id: below }).throwOnError()
  // Below takes over One and Two. Staying under One would make a circle, so Below moves up to
  // Boss, who was Lead's own manager.
  expect(await chart()).toEqual([below, below, boss])
  // Taking the leaving back restores all three lines, including the one of Below that was moved
  // only to avoid the circle.
  await clerk.client.rpc('crewden_return', { p_employee_id: lead }).throwOnError()
  expect(await chart()).toEqual([lead, lead, one])
})

it('tells colleagues nothing of whoever starts later, and HR all of it', async () => {
  const tom = await c.backend.user('tom')
  await join(tom, 'viewer')
  const id = await hire('Successor', null, { hire_date: await dayFrom(20) })
  // Searches the whole reply for the id, so the person may not turn up under any field.
  const finds = async ({ client }: TestUser) =>
    JSON.stringify((await client.rpc('crewden_directory', here())).data).includes(id)
  expect([await finds(tom), await finds(clerk)]).toEqual([false, true])
  // The first day itself counts as being here, and no daily run is needed for it.
  await c.sql('update crewden_employees set hire_date = current_date where id = $1', [id])
  expect(await finds(tom)).toBe(true)
})

it('keeps the money of a salary, wherever somebody is taxed later', async () => {
  const id = await hire('Rui', 'rui@example.com')
  const salary = { p_employee_id: id, p_salary: 1950, p_from: '2026-01-01' }
  await owner.client.rpc('crewden_set_salary', { ...salary, p_currency: 'EUR' }).throwOnError()
  // Shares the address with the employee and has another country. A currency taken from that
  // country would no longer be EUR.
  await c.add('ledgra_employees', { name: 'Rui', email: 'rui@example.com', country: 'IN' })
  // Names no currency, so the database has to fill it in, and it must carry on with the EUR of the
  // first salary. The loan below leaves it out as well.
  const more = { ...salary, p_salary: 2000, p_from: '2026-02-01' }
  await owner.client.rpc('crewden_set_salary', more).throwOnError()
  const paid = await owner.client.from('crewden_salaries').select('salary, currency')
  expect(paid.data).toEqual([
    { salary: 1950, currency: 'EUR' },
    { salary: 2000, currency: 'EUR' },
  ])
  const loan = { workspace_id, employee_id: id, amount: 100 }
  const lent = await owner.client.from('crewden_loans').insert(loan).select('currency').single()
  expect(lent.data).toEqual({ currency: 'EUR' })
})

it('tells nobody elsewhere of a last day, and lets them say nothing about pay', async () => {
  const id = await hire('Gus')
  const stranger = await c.backend.user('stranger')
  const place = { workspace_id: await c.backend.workspace(stranger) }
  // Builds a new query on each call, as the stranger, who owns a workspace of their own.
  const events = () => stranger.client.from('sharewick_crewden_sync_events')
  await c.sql(
    `insert into sharewick_crewden_sync_events (workspace_id, event_type) values ($1, 'termination_pte')`,
    [place.workspace_id],
  )
  // The stranger may point their own event at somebody else's employee. What matters is that the
  // later last day doesn't flow into its payload.
  const told = await events().update({ employee_id: id }).neq('status', 'none').select('id')
  expect(told.data).toHaveLength(1)
  const books = await stranger.client
    .from('ledgra_companies')
    .insert({ ...place, name: 'Elsewhere' })
    .select('id')
    .single()
    .throwOnError()
  // Two ways to bring a foreign employee into one's own payroll, by crewden_id and by a pay line
  // whose id starts with 'hr-'. Both are refused, each with its own message.
  const details = { company_id: books.data.id, name: 'Gus', crewden_id: id, country: 'IN' }
  const paid = await stranger.client.from('ledgra_employees').insert(details)
  expect(paid.error?.message).toBe("This person doesn't work here.")
  const line = { employee_id: `hr-${id}`, employee_name: 'Gus', gross_pay: 1, net_pay: 1 }
  const run = await stranger.client.rpc('ledgra_save_pay_run', {
    p_company_id: books.data.id,
    p_run: {
      ...{ country: 'AE', currency: 'AED', payment_date: '2026-07-28' },
      ...{ pay_period_start: '2026-07-01', pay_period_end: '2026-07-28' },
    },
    p_lines: [line],
  })
  expect(run.error?.message).toBe('Some of these people work elsewhere.')

  // Entered after the event was pointed at this person, as otherwise an empty payload would prove
  // nothing.
  expect((await leave(id, await dayFrom(20))).error).toBeNull()
  const { data } = await events().select('payload').throwOnError()
  expect(data).toEqual([{ payload: {} }])
})
