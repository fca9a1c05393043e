/*
 * Drives the HR backend as people with different rights, and checks what each of them can read,
 * change and decide, from loans and complaints to pay runs and departures. The tests share one
 * company and don't clean up after themselves, apart from swapped addresses. Some lean on earlier
 * ones: the handler's right to see pay, given along the way, is needed again by the test on
 * drafts. Refusals show as error codes, as empty lists or as values that stay as they were, and
 * which of these is expected is part of each check.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type HrEmployee, mergeEmployees, type OwnEmployee } from '#lib/payroll/people.ts'
import { periodPay } from '#lib/payroll/periodPay.ts'
import type { TestUser } from '../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'

let c: TestCompany
let workspace_id: string
/** Works in HR, and sees neither pay nor cases. */
let clerk: TestUser
let handler: TestUser
let eve: TestUser
let tom: TestUser
/**
 * Ids of the employee records by first name. The accounts have other ids, so `ids.eve` and
 * `eve.id` can't stand in for each other.
 */
const ids: Record<string, string> = {}

beforeAll(async () => {
  c = await openTestCompany()
  const { backend, owner } = c
  ;[clerk, handler, eve, tom] = (await Promise.all(
    ['clerk', 'handler', 'eve', 'tom'].map((name) => backend.user(name)),
  )) as [TestUser, TestUser, TestUser, TestUser]
  const found = await c.sql<{ id: string }>('select workspace_id as id from ledgra_companies')
  workspace_id = found[0]!.id
  const members = [clerk, handler, eve, tom].map(({ id }) => ({
    workspace_id,
    user_id: id,
    role: 'viewer' as const,
  }))
  await backend.service.from('workspace_members').insert(members)
  // Neither row grants `sees_pay`. The handler gets it in the second test, and the clerk stays
  // without it throughout.
  await owner.client.from('crewden_roles').insert([
    { workspace_id, user_id: clerk.id, handles_cases: false },
    { workspace_id, user_id: handler.id, handles_cases: true },
  ])
  for (const { email } of [clerk, handler, eve, tom]) {
    const first_name = email.split('@')[0]!
    const person = { workspace_id, first_name, last_name: 'Lee', email, salary: 3000 }
    const { data } = await owner.client
      .from('crewden_employees')
      .insert(person)
      .select('id')
      .single()
    ids[first_name] = data!.id
  }
})
afterAll(() => c.backend.close())

/**
 * Gives the error code of a request, or undefined if it went through. Supabase's requests are sent
 * when they are awaited, so a call that was only built beforehand runs here.
 */
const codeOf = async (call: PromiseLike<{ error: { code?: string } | null }>) =>
  (await call).error?.code

it('lets people ask for themselves alone, and nobody in HR decide about themselves', async () => {
  // Sends what an employee has no say in, an approval and 900 already repaid, to see it dropped.
  const loan = { workspace_id, amount: 1000, status: 'approved', total_repaid: 900 }
  const ask = ({ client }: TestUser, employee_id: string) =>
    client
      .from('crewden_loans')
      .insert({ ...loan, employee_id })
      .select()
      .single()
  expect((await ask(eve, ids.tom!)).error?.code).toBe('42501')
  const asked = (await ask(eve, ids.eve!)).data!
  // Whoever asks decides nothing, whatever they send.
  expect(asked).toMatchObject({ status: 'pending', total_repaid: 0, approved_by: null })
  const own = (await ask(clerk, ids.clerk!)).data!
  // Three outcomes are told apart: undefined if no row could be updated, the old status if the row
  // was reached but the decision ignored, and "approved" if it counted.
  const approve = async ({ client }: TestUser, id: string) => {
    const { data } = await client
      .from('crewden_loans')
      .update({ status: 'approved' })
      .eq('id', id)
      .select()
    return data?.[0]?.status
  }
  expect(await approve(tom, asked.id)).toBeUndefined()
  // The clerk reaches their own loan, yet it stays pending. The same clerk approves Eve's on the
  // next line, so it is the ownership that stops them and not a lack of rights.
  expect(await approve(clerk, own.id)).toBe('pending')
  expect(await approve(clerk, asked.id)).toBe('approved')
  // What was decided is no longer theirs to change or take back.
  const gone = await eve.client.from('crewden_loans').delete().eq('id', asked.id).select()
  expect(gone.data).toEqual([])
  expect((await tom.client.from('crewden_loans').select()).data).toEqual([])
})

it('shows warnings to whom they concern, notes to neither, and pay to those appointed to it', async () => {
  // The employee is Eve unless `row` names another, as it does for the note on the clerk. That
  // works because `row` is spread last.
  const add = (table: 'crewden_warnings' | 'crewden_employee_notes', row: object) =>
    c.owner.client
      .from(table)
      .insert({ workspace_id, employee_id: ids.eve, ...row } as never)
      .select('id')
      .single()
  const { data: warning } = await add('crewden_warnings', { subject: 'Late' })
  await add('crewden_employee_notes', { title: 'Ambitious', content: '…' })
  await add('crewden_employee_notes', {
    title: 'On the clerk',
    content: '…',
    employee_id: ids.clerk,
  })
  const count = async (
    { client }: TestUser,
    table: 'crewden_warnings' | 'crewden_employee_notes',
  ) => (await client.from(table).select('id')).data?.length
  expect([await count(eve, 'crewden_warnings'), await count(tom, 'crewden_warnings')]).toEqual([
    1, 0,
  ])
  // There are two notes. Eve sees none, not even the one about her, and the clerk sees the one on
  // Eve but not the one on themselves.
  expect([
    await count(eve, 'crewden_employee_notes'),
    await count(clerk, 'crewden_employee_notes'),
  ]).toEqual([0, 1])
  const read = ({ client }: TestUser) =>
    codeOf(client.rpc('crewden_acknowledge_warning', { p_id: warning!.id }))
  expect([await read(tom), await read(eve)]).toEqual(['42501', undefined])

  // Undefined stands both for a record that isn't returned and for one that comes without its
  // salary. For this check it is the same: the amount isn't shown.
  const salaryOf = async ({ client }: TestUser, id: string) =>
    ((await client.rpc('crewden_person', { p_id: id })).data as { salary?: number } | null)?.salary
  expect([
    await salaryOf(eve, ids.eve!),
    await salaryOf(tom, ids.eve!),
    await salaryOf(clerk, ids.eve!),
  ]).toEqual([3000, undefined, undefined])
  const raise = ({ client }: TestUser, id: string) =>
    codeOf(
      client.rpc('crewden_set_salary', { p_employee_id: id, p_salary: 9000, p_from: '2027-01-01' }),
    )
  expect([await raise(clerk, ids.eve!), await raise(eve, ids.eve!)]).toEqual(['42501', '42501'])
  // Nor does it end with a colleague who is deleted and added anew.
  const gone = clerk.client.from('crewden_employees').delete().eq('id', ids.eve!)
  expect(await codeOf(gone)).toBe('42501')
  await c.owner.client.from('crewden_roles').update({ sees_pay: true }).eq('user_id', handler.id)
  // Being appointed to pay has the same limit as HR in general: it covers others and not oneself.
  // Tom's raise to 9000 goes through and stays planned for 2027.
  expect([await raise(handler, ids.handler!), await raise(handler, ids.tom!)]).toEqual([
    '42501',
    undefined,
  ])
})

it('takes nobody for a colleague whose address they signed up with', async () => {
  const [{ email }] = [eve]
  // Moves Eve's account off her address so that another account can take it. Her record keeps the
  // old address, which now matches the thief's account and not hers.
  await c.sql(`update auth.users set email = 'eve-before@example.com' where id = $1`, [eve.id])
  const thief = await c.backend.user('thief')
  await c.sql('update auth.users set email = $2, email_confirmed_at = created_at where id = $1', [
    thief.id,
    email,
  ])
  await c.backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: thief.id, role: 'viewer' })
  const { data } = await thief.client.rpc('crewden_me', { p_workspace_id: workspace_id })
  // The thief is a member with a confirmed address that matches, and still gets no record. The tie
  // is to Eve's account, not to whoever holds the address.
  expect(data).toMatchObject({ person_ids: [], is_hr: false })
  expect((await thief.client.from('crewden_warnings').select()).data).toEqual([])
  // Nor does HR give its own account to a colleague's record.
  const link = clerk.client
    .from('crewden_employees')
    .update({ account_id: clerk.id })
    .eq('id', ids.tom!)
  expect(await codeOf(link)).toBe('42501')
  // Puts things back for the tests that follow. The thief's account goes first, so that the
  // address is free when Eve's account takes it again.
  await c.sql('delete from auth.users where id = $1', [thief.id])
  await c.sql('update auth.users set email = $2 where id = $1', [eve.id, email])
})

it('keeps a complaint without a name without one, also for whoever handles it', async () => {
  const complaint = { workspace_id, title: 'Unfair', employee_id: ids.eve!, is_anonymous: true }
  expect(await codeOf(eve.client.from('crewden_grievances').insert(complaint))).toBeUndefined()
  const [row] = (await handler.client.from('crewden_grievances').select()).data!
  // Looks through the whole row as text for Eve's account, her record and her address, so a column
  // added later is covered as well.
  expect(JSON.stringify(row)).not.toMatch(new RegExp([eve.id, ids.eve, eve.email].join('|')))
  // Both times are cut to midnight. An exact time could be matched with who was at work or online
  // then.
  expect([row!.created_at, row!.updated_at].every((at) => /T00:00:00/.test(at))).toBe(true)
  // Whoever wrote it follows it; HR and admins who aren't appointed to cases don't know of it.
  expect((await eve.client.from('crewden_grievances').select('title')).data).toEqual([
    { title: 'Unfair' },
  ])
  for (const { client } of [clerk, tom, c.owner])
    expect((await client.from('crewden_grievances').select()).data).toEqual([])
  // Nor does the order in which things were written tell.
  expect(await codeOf(handler.client.from('crewden_grievances').select('xmin'))).toBeDefined()
  // Tries to lift the anonymity along with an ordinary update. The resolution is saved while
  // `is_anonymous` stays true, so the flag is ignored and the rest of the update isn't lost.
  const named = { is_anonymous: false, resolution: 'Talked' }
  await handler.client.from('crewden_grievances').update(named).eq('id', row!.id)
  const after = (await handler.client.from('crewden_grievances').select().single()).data
  expect(after).toMatchObject({
    is_anonymous: true,
    employee_id: null,
    created_by: null,
    resolution: 'Talked',
  })
})

it('refuses a second record with one address, managers in a circle, and a room that is taken', async () => {
  const people = c.owner.client.from('crewden_employees')
  // Eve's address again, with a space in front and in capitals. It counts as the same one, and
  // 23505 is PostgreSQL's code for a duplicate.
  const twin = {
    workspace_id,
    first_name: 'E',
    last_name: 'L',
    email: ` ${eve.email.toUpperCase()}`,
  }
  expect(await codeOf(people.insert(twin))).toBe('23505')
  // Tom under Eve is fine. Eve under Tom would then close a circle of two, which the check turns
  // down with 23514.
  expect(await codeOf(people.update({ manager_id: ids.eve! }).eq('id', ids.tom!))).toBeUndefined()
  expect(await codeOf(people.update({ manager_id: ids.tom! }).eq('id', ids.eve!))).toBe('23514')
  const room = { workspace_id, booking_title: 'Talk', room_name: 'Oak', employee_id: ids.eve! }
  const times = { start_time: '2027-03-01T10:00', end_time: '2027-03-01T11:00' }
  expect(
    await codeOf(eve.client.from('crewden_room_bookings').insert({ ...room, ...times })),
  ).toBeUndefined()
  // Backwards it would take the room at no time.
  const backwards = { start_time: times.end_time, end_time: times.start_time }
  expect(
    await codeOf(eve.client.from('crewden_room_bookings').insert({ ...room, ...backwards })),
  ).toBe('23514')
  // The same room under another spelling and in another table: " oak " as an amenity against "Oak"
  // as a room. The two kinds of booking must know of each other for this to clash.
  const other = {
    workspace_id,
    amenity_name: ' oak ',
    employee_id: ids.tom!,
    booking_date: '2027-03-01',
  }
  const book = (start_time: string) =>
    codeOf(
      tom.client
        .from('crewden_amenity_bookings')
        .insert({ ...other, start_time, end_time: '12:00' } as never),
    )
  // Eve has the room from 10:00 to 11:00. Tom's 10:30 to 12:00 overlaps by half an hour and is
  // refused, while 11:00 to 12:00 begins as hers ends and is accepted, so the end doesn't belong
  // to the booking.
  expect([await book('10:30'), await book('11:00')]).toEqual(['23505', undefined])
})

it('hires a contractor whom payroll knows, and pays, vests and reports them as one person until they leave', async () => {
  const { client } = c.owner
  const email = 'ida@example.com'
  // Payroll's own record of Ida, from before HR knows her. The shared address is what lets the two
  // be joined later, and the country comes from here.
  const known = await c.add('ledgra_employees', { name: 'Ida Holm', email, country: 'AE' })
  const job = { workspace_id, title: 'Engineer' }
  const job_posting_id = (
    await client.from('crewden_job_postings').insert(job).select('id').single()
  ).data!.id
  const applicant = { workspace_id, job_posting_id, first_name: 'Ida', last_name: 'Holm', email }
  const p_applicant_id = (
    await client.from('crewden_applicants').insert(applicant).select('id').single()
  ).data!.id
  const p_person = { first_name: 'Ida', last_name: 'Holm', email, hire_date: '2024-01-01' }
  const hired = await client.rpc('crewden_hire', {
    p_workspace_id: workspace_id,
    p_person,
    p_applicant_id,
    p_salary: 3000,
  })
  const ida = hired.data!
  // The same applicant under another address, so the refusal is about the applicant who was
  // already hired. PostgREST turns a code of the form PT409 into the HTTP status 409.
  const again = client.rpc('crewden_hire', {
    p_workspace_id: workspace_id,
    p_person: { ...p_person, email: 'i@x.com' },
    p_applicant_id,
  })
  expect(await codeOf(again)).toBe('PT409')

  const company_id = await c.backend.company(c.owner, workspace_id)
  const grant = {
    company_id,
    recipient_name: 'Ida Holm',
    recipient_email: email,
    shares_granted: 4800,
    grant_date: '2024-02-01',
  }
  const { data: granted } = await client
    .from('sharewick_option_grants')
    .insert(grant)
    .select('id')
    .single()
  // Ties the grant to Ida's record, which is what lets her departure end its vesting further down.
  await client.rpc('sharewick_link_option_holder', {
    p_employee_id: ida,
    p_grant_ids: [granted!.id],
  })

  // A raise in the middle of June, so that the month holds two salaries, 3000 until the 15th and
  // 6000 from the 16th.
  await client.rpc('crewden_set_salary', {
    p_employee_id: ida,
    p_salary: 6000,
    p_from: '2024-06-16',
  })
  // Seven unpaid days, 7 to 13 June, all before the raise. The leave is filed under the id that
  // payroll uses for people from HR.
  const week = { start_date: '2024-06-07', end_date: '2024-06-13', days: 7, unpaid: true }
  await c.add('ledgra_leave_records', { employee_id: `hr-${ida}`, ...week })
  // Ida's own account, made a member and then invited by the owner. It is the one that reads her
  // payslips below.
  const account = await c.backend.user('ida')
  await c.backend.service
    .from('workspace_members')
    .insert({ workspace_id, user_id: account.id, role: 'viewer' })
  await client
    .rpc('crewden_invite', { p_workspace_id: workspace_id, p_email: email })
    .throwOnError()
  expect(
    await codeOf(client.rpc('crewden_leave', { p_employee_id: ida, p_last_day: '2024-06-20' })),
  ).toBeUndefined()

  const hr = (await client.rpc('ledgra_hr_people', { p_company_id: c.companyId }))
    .data as unknown as HrEmployee[]
  const own = (await client.from('ledgra_employees').select()).data as unknown as OwnEmployee[]
  // Both lists hold Ida, once from HR and once from payroll. The merged person goes by the HR id
  // and keeps the other record's id in `details_id`.
  const person = mergeEmployees(c.companyId, hr, own).find(({ crewden_id }) => crewden_id === ida)!
  expect(person).toMatchObject({
    id: `hr-${ida}`,
    details_id: known,
    country: 'AE',
    termination_date: '2024-06-20',
  })
  const leave = (await client.from('ledgra_leave_records').select()).data!
  // Ida works until 20 June. From the 1st to the 6th and on the 14th and 15th, eight days at 3000
  // / 30 make 800; from the 16th to the 20th, five days at 6000 / 30 make 1000.
  const june = periodPay(person, leave, '2024-06-01', '2024-06-30')
  // Eight days at 100, five at 200.
  expect(Math.round((june.base_salary * (30 - june.unpaid_days)) / 30)).toBe(1800)

  const bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Bank',
    account_id: c.accounts['1000'],
  })
  const appoint = (sees_pay: boolean) =>
    client.from('crewden_roles').update({ sees_pay }).eq('user_id', handler.id).throwOnError()
  // Saves a run as the owner and takes it through its refusals in order: the clerk, then the owner
  // if somebody else is to pay, then the payment itself, and last a second payment of the same
  // run. The payment has to come after the refusals, since a paid run would be turned down for
  // being paid.
  const pay = async (employee_id: string, month: string, amount: number, who: TestUser) => {
    const line = {
      employee_id,
      employee_name: 'Ida Holm',
      base_salary: amount,
      gross_pay: amount,
      net_pay: amount,
    }
    const p_run = {
      country: 'AE',
      currency: 'USD',
      pay_period_start: `2024-${month}-01`,
      pay_period_end: `2024-${month}-28`,
      payment_date: `2024-${month}-28`,
    }
    const { id } = (await c.call('ledgra_save_pay_run', {
      p_company_id: c.companyId,
      p_run,
      p_lines: [line],
    })) as { id: string }
    const p_run_of = { p_id: id, p_net_total: amount, p_bank_account_id: bank }
    const process = ({ client }: TestUser) =>
      codeOf(client.rpc('crewden_process_pay_run', p_run_of))
    expect(await process(clerk)).toBe('42501')
    // The owner wrote the run, and with the handler appointed there is somebody else who can pay
    // it. In the March run the owner pays, so this check is skipped.
    if (who !== c.owner) expect(await process(c.owner)).toBe('42501')
    expect(await process(who)).toBeUndefined()
    expect(await process(who)).toBe('PT409')
  }
  // The only one who may pay does so alone, until somebody is appointed who could.
  await appoint(false)
  // Paid under payroll's old id, while June goes under the HR id. The yearly sum below has to
  // bring both together.
  await pay(known, '03', 500, c.owner)
  await appoint(true)
  // Whom an admin appointed to pay needs no place in the books, and can't take a payment back there.
  await pay(`hr-${ida}`, '06', 1800, handler)
  const { data: banks } = await handler.client.rpc('crewden_paying_accounts', {
    p_company_id: c.companyId,
  })
  expect(banks).toEqual([{ id: bank, account_name: 'Bank', currency: 'USD' }])
  const { data: runs } = await handler.client.from('ledgra_pay_runs').select('id')
  const back = { p_id: runs![0]!.id, p_status: 'approved' }
  // Paying from HR gives no right over the books: undoing the payment is refused there.
  expect(await codeOf(handler.client.rpc('ledgra_move_pay_run', back))).toBe('42501')
  const sums = {
    p_company_id: c.companyId,
    p_country: 'AE',
    p_from: '2024-01-01',
    p_to: '2024-12-31',
  }
  // One line with 500 + 1800 = 2300. Two lines would mean that Ida counts as two people.
  expect((await client.rpc('ledgra_pay_sums', sums)).data).toMatchObject([
    { employee_id: `hr-${ida}`, gross_pay: 2300 },
  ])

  // HR that looks after pay sees the same runs, the clerk none, and Ida her own payslips.
  const runsOf = async (who: TestUser) =>
    (await who.client.from('crewden_payroll_runs').select().order('period_end')).data
  expect(await runsOf(handler)).toMatchObject([
    { total_net: 500 },
    { total_net: 1800, status: 'completed' },
  ])
  expect(await runsOf(clerk)).toEqual([])
  // Her payslips come with the latest first, June before March, and include the one from before
  // she was known to HR.
  const payslips = await account.client.rpc('crewden_my_payslips', { p_workspace_id: workspace_id })
  expect(payslips.data).toMatchObject([{ net_pay: 1800 }, { net_pay: 500 }])

  const vesting = async () =>
    (
      await client
        .from('sharewick_option_grants')
        .select('termination_date')
        .eq('id', granted!.id)
        .single()
    ).data?.termination_date
  expect(await vesting()).toBe('2024-06-20')
  // Hired again, she returns to her old record.
  const returned = await client.rpc('crewden_hire', {
    p_workspace_id: workspace_id,
    p_person: { ...p_person, email: 'IDA@example.com', hire_date: '2024-12-01' },
  })
  // The address in capitals finds the old record, and the call returns its id instead of making a
  // second person.
  expect(returned).toMatchObject({ error: null, data: ida })
  expect((await client.rpc('crewden_person', { p_id: ida })).data).toMatchObject({
    employment_status: 'active',
    hire_date: '2024-12-01',
  })
  // What has ended doesn't vest on because she leaves a second time.
  await client.rpc('crewden_leave', { p_employee_id: ida, p_last_day: '2025-03-31' })
  expect(await vesting()).toBe('2024-06-20')
  // A last day that nobody has told her yet doesn't stand in her portal either.
  await c.sql('update sharewick_option_grants set termination_date = current_date + 9')
  const portal = await c.backend.service.rpc('sharewick_person_equity', {
    p_company_id: company_id,
    p_email: email,
  } as never)
  expect(portal.data).toMatchObject({ grants: [{ termination_date: null }] })
})

it('tells whoever pays in HR what a draft no longer follows, and what its books lack, and works it out for them', async () => {
  const person = {
    workspace_id,
    first_name: 'Abe',
    last_name: 'Rao',
    salary: 3000,
    salary_currency: 'AED',
  }
  const { data: abe } = await c.owner.client
    .from('crewden_employees')
    .insert({ ...person, hire_date: '2024-01-01' })
    .select('id')
    .single()
  // The run is drafted for all of June, before anybody knows that Abe leaves within the month.
  const line = { employee_id: `hr-${abe!.id}`, employee_name: 'Abe Rao', base_salary: 3000 }
  const period = { pay_period_start: '2025-06-01', pay_period_end: '2025-06-30' }
  const run = (await c.call('ledgra_save_pay_run', {
    p_company_id: c.companyId,
    p_run: { country: 'AE', currency: 'AED', payment_date: '2025-06-30', ...period },
    p_lines: [{ ...line, gross_pay: 3000, net_pay: 3000 }],
  })) as { id: string }
  // Asks the function about the draft, and with `work_out` has it calculated anew. It returns the
  // answer, or the HTTP status if the request was refused.
  const look = async ({ client }: TestUser, work_out = false) => {
    const body = { run_id: run.id, work_out }
    const { data, error } = await client.functions.invoke('crewden-pay-run', { body })
    return error ? (error.context as Response).status : data
  }
  expect(await look(clerk, true)).toBe(403)
  // The run is in AED and needs a rate to USD, which it doesn't have yet. It still matches what HR
  // knows, so it isn't outdated.
  expect(await look(handler)).toEqual({ outdated: false, rate_needed: 'USD' })

  const leaving = { p_employee_id: abe!.id, p_last_day: '2025-06-10' }
  await c.owner.client.rpc('crewden_leave', leaving).throwOnError()
  expect(await look(handler)).toMatchObject({ outdated: true })
  expect(await look(handler, true)).toMatchObject({ outdated: false })
  const { data: runs } = await handler.client.from('ledgra_pay_runs').select().eq('id', run.id)
  // Ten of June's 30 days at 3000 a month make 1000. The handler had the run calculated, but
  // `written_by` still names the owner alone, and the handler goes on to pay it.
  expect(runs).toMatchObject([{ net_total: 1000, written_by: [c.owner.id] }])

  const banks = await c.sql<{ id: string }>('select id from ledgra_bank_accounts limit 1')
  const pay = { p_id: run.id, p_net_total: 1000, p_bank_account_id: banks[0]!.id }
  const process = (more: object) =>
    codeOf(handler.client.rpc('crewden_process_pay_run', { ...pay, ...more }))
  // Without a rate the payment fails and leaves the run unpaid, so the same call with a rate of 4
  // can succeed after it.
  expect(await process({})).toBeDefined()
  expect(await process({ p_exchange_rate: 4 })).toBeUndefined()

  // Where finance set a rate, it stands.
  const july = { pay_period_start: '2025-07-01', pay_period_end: '2025-07-31' }
  const rated = (await c.call('ledgra_save_pay_run', {
    p_company_id: c.companyId,
    p_run: {
      country: 'AE',
      currency: 'AED',
      payment_date: '2025-07-31',
      exchange_rate: 2,
      ...july,
    },
    p_lines: [{ ...line, gross_pay: 1000, net_pay: 1000 }],
  })) as { id: string }
  // A rate of 9 is sent along for a run that was saved with 2, and 2 is what remains. The day of
  // payment, in contrast, is taken from the call and not from the planned date.
  const late = { p_id: rated.id, p_exchange_rate: 9, p_paid_on: '2025-08-04' }
  expect(await process(late)).toBeUndefined()
  const { data: paid } = await handler.client.from('ledgra_pay_runs').select().eq('id', rated.id)
  expect(paid).toMatchObject([{ status: 'paid', exchange_rate: 2, paid_on: '2025-08-04' }])
})

it('begins what was decided for a day on that day, and not before', async () => {
  const { client } = c.owner
  // Counts from the database's own date. The test's clock could be in another time zone and be a
  // day off around midnight.
  const day = async (days: number) =>
    (await c.sql<{ day: string }>('select (current_date + $1::int)::text as day', [days]))[0]!.day
  // The new salary begins in three days, one day after Tom's last. Both are recorded now and must
  // not show yet.
  await client.rpc('crewden_set_salary', {
    p_employee_id: ids.tom!,
    p_salary: 4000,
    p_from: await day(3),
  })
  await client.rpc('crewden_leave', {
    p_employee_id: ids.tom!,
    p_last_day: await day(2),
    p_status: 'terminated',
  })
  const state = async () =>
    (
      await c.sql('select salary::int, employment_status from crewden_employees where id = $1', [
        ids.tom,
      ])
    )[0]
  const seen = async () =>
    JSON.stringify(
      (await eve.client.rpc('crewden_directory', { p_workspace_id: workspace_id })).data,
    )
  expect(await state()).toMatchObject({ employment_status: 'active' })
  // The directory is searched as text: Tom is still listed, and nothing in it says that he will
  // go.
  expect(await seen()).toContain(ids.tom)
  expect(await seen()).not.toContain('terminated')
  // They hear it from somebody, not from their record.
  const own = (await tom.client.rpc('crewden_person', { p_id: ids.tom! })).data
  expect(own).toMatchObject({ id: ids.tom })
  // The field is absent altogether. An empty field next to a colleague's filled one could already
  // say something.
  expect(own).not.toHaveProperty('termination_date')
  // Three days later; in two steps, since no two salaries hold from one day.
  for (const days of [1000, -997]) {
    const shift = 'update crewden_salaries set from_day = from_day - $2::int where employee_id = $1'
    await c.sql(shift, [ids.tom, days])
  }
  await c.sql(
    'update crewden_employees set termination_date = termination_date - 3 where id = $1',
    [ids.tom],
  )
  // The machine was off on the day that is 30 days before.
  const visa = {
    workspace_id,
    employee_id: ids.eve!,
    document_number: 'V1',
    expiry_date: await day(28),
  }
  expect((await client.from('crewden_visas').insert(visa as never)).error).toBeNull()
  await c.backend.service.rpc('crewden_daily', {
    p_workspace_id: workspace_id,
    p_since: await day(-4),
  })
  const told = (await eve.client.from('crewden_notifications').select('title')).data
  // Exactly one notice: the missed day is made up for, and the other days looked at don't repeat
  // it.
  expect(told?.filter(({ title }) => / V1 ends on /.test(title))).toHaveLength(1)
  // The daily run has brought both decisions into the record, the salary and the departure, and
  // the directory drops Tom.
  expect(await state()).toEqual({ salary: 4000, employment_status: 'terminated' })
  expect(await seen()).not.toContain(ids.tom)
})

it('follows a transfer, a separation and a last day that are changed or taken back', async () => {
  const { client } = c.owner
  const person = { workspace_id, first_name: 'Kim', last_name: 'Lee', hire_date: '2024-01-01' }
  const { data: kim } = await client
    .from('crewden_employees')
    .insert({ ...person, salary: 3000 })
    .select('id')
    .single()
  const employee_id = kim!.id
  // All three dates come from one query and thus from the same `current_date`, even if midnight
  // passes during the test.
  const [{ today, soon, later }] = (await c.sql<Record<'today' | 'soon' | 'later', string>>(
    'select current_date::text as today, (current_date + 9)::text as soon, (current_date + 30)::text as later',
  )) as [Record<'today' | 'soon' | 'later', string>]
  // Shows the record next to its list of salaries in order of their first day, so a planned salary
  // that was left behind would be seen although it doesn't apply yet.
  const state = async () =>
    (
      await c.sql<object>(
        `select employment_status as status, termination_date::text as last_day, salary::int,
          (select array_agg(salary::int order by from_day) from crewden_salaries where employee_id = e.id) as salaries
        from crewden_employees e where id = $1`,
        [employee_id],
      )
    )[0]

  const transfers = client.from('crewden_transfers')
  const transfer = {
    workspace_id,
    employee_id,
    effective_date: soon,
    salary_after: 5000,
    currency: 'USD',
  }
  const { data: moved } = await transfers.insert(transfer).select('id').single()
  // The transfer is moved up to today and lowered from 5000 to 4000. The list then has two
  // salaries; the 5000 planned before would make it three.
  await transfers.update({ salary_after: 4000, effective_date: today }).eq('id', moved!.id)
  expect(await state()).toMatchObject({ salary: 4000, salaries: [3000, 4000] })
  const { data: next } = await transfers.insert(transfer).select('id').single()
  await transfers.delete().eq('id', next!.id)
  // The second transfer was still ahead when it was deleted, and its salary goes with it. The one
  // from the first transfer stays.
  expect(await state()).toMatchObject({ salary: 4000, salaries: [3000, 4000] })

  const separations = client.from('crewden_separations')
  const separation = { workspace_id, employee_id, last_working_date: later }
  const { data: left } = await separations.insert(separation).select('id').single()
  expect(await state()).toMatchObject({ last_day: separation.last_working_date })
  // Kim was hired on 2024-01-01, so a last day of 2023-12-31 would come before the first.
  const early = separations.update({ last_working_date: '2023-12-31' }).eq('id', left!.id)
  expect(await codeOf(early)).toBe('23514')
  await separations.delete().eq('id', left!.id)
  // Deleting the separation takes back the last day it had set.
  expect(await state()).toMatchObject({ status: 'active', last_day: null })

  // A year too early, and put right.
  const leave = async (p_last_day: string) =>
    client.rpc('crewden_leave', { p_employee_id: employee_id, p_last_day })
  // No status is passed, so a last day that has gone by makes it "resigned". Correcting it to a
  // day ahead makes Kim active again, with that day still noted.
  await leave('2025-03-31')
  expect(await state()).toMatchObject({ status: 'resigned' })
  await leave(soon)
  expect(await state()).toMatchObject({ status: 'active', last_day: soon })
})

it('lets nobody confirm their own skill', async () => {
  const skill = { workspace_id, employee_id: ids.eve!, skill_name: 'Welding' }
  const verified_at = '2027-01-01T00:00:00Z'
  const skills = eve.client.from('crewden_skills')
  // Eve may add the skill but not its confirmation, which is dropped without an error.
  const { data } = await skills
    .insert({ ...skill, verified_at })
    .select()
    .single()
  expect(data).toMatchObject({ verified_at: null })
  const verify = async ({ client }: TestUser) =>
    (await client.from('crewden_skills').update({ verified_at }).eq('id', data!.id).select()).data
  // Eve's update does return the row, as the skill is hers to edit, but the confirmation stays
  // empty. The clerk sends the same value and it is kept.
  expect(await verify(eve)).toMatchObject([{ verified_at: null }])
  expect(await verify(clerk)).toMatchObject([
    { verified_at: expect.stringContaining('2027-01-01') },
  ])
})
