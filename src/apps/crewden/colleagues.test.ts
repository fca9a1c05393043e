/** What people try who have one right too few, by every way of writing that the backend offers. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Database } from '#lib/database.generated.ts'
import type { TestUser } from '../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'

/**
 * Any table name in the generated schema, so that the tests can hand tables around as plain
 * values.
 */
type Table = keyof Database['public']['Tables']

/**
 * One company serves all tests here, and nothing is reset between them. Rows, roles and addresses
 * that one test leaves behind are what the next one finds, so moving a test can change its counts.
 */
let c: TestCompany
let workspace_id: string
/** HR without pay or cases; one who handles cases; two employees; and somebody with a workspace of their own. */
let clerk: TestUser
let handler: TestUser
let eve: TestUser
let tom: TestUser
let stranger: TestUser
/**
 * Maps a first name to the id of that person's employee record. That is not the account's id,
 * which stands in `TestUser.id`; mixing them up would point a row at nobody.
 */
const ids: Record<string, string> = {}

/**
 * The cast to one table name is for the type checker alone, which can't resolve a query over a
 * union of tables. The request still goes to the table that was passed.
 */
const rows = ({ client }: TestUser, table: Table) => client.from(table as 'crewden_goals')
/**
 * Writes one row as the given person and reads it back. It doesn't throw: a refused insert comes
 * back with an empty `id` and the database's error in `code`, while `code` is undefined on
 * success. `row` is spread last, so it may replace the workspace.
 */
const add = async (who: TestUser, table: Table, row: object) => {
  const { data, error } = await rows(who, table)
    .insert({ workspace_id, ...row } as never)
    .select()
    .single()
  const added = data as { approved_by?: string } | null
  return { ...added, id: data?.id ?? '', code: error?.code }
}
/**
 * Returns how many rows the update touched. A row hidden by a policy and an update that ends in an
 * error both give 0, so 0 says that nothing changed and not why.
 */
const change = async (who: TestUser, table: Table, id: string, values: object) =>
  (
    await rows(who, table)
      .update(values as never)
      .eq('id', id)
      .select('id')
  ).data?.length ?? 0

beforeAll(async () => {
  c = await openTestCompany()
  const { backend, owner } = c
  ;[clerk, handler, eve, tom, stranger] = (await Promise.all(
    ['clerk', 'handler', 'eve', 'tom', 'stranger'].map((name) => backend.user(name)),
  )) as [TestUser, TestUser, TestUser, TestUser, TestUser]
  workspace_id = (
    await c.sql<{ id: string }>('select workspace_id as id from ledgra_companies')
  )[0]!.id
  // The stranger isn't among those who join, and so stays outside this workspace in the tests
  // below.
  const join = ({ id }: TestUser) => ({ workspace_id, user_id: id, role: 'viewer' as const })
  await backend.service.from('workspace_members').insert([clerk, handler, eve, tom].map(join))
  // A row in this table is what makes a member HR. The two differ in `handles_cases` alone, so a
  // difference in what they may do comes from that flag.
  await owner.client.from('crewden_roles').insert([
    { workspace_id, user_id: clerk.id, handles_cases: false },
    { workspace_id, user_id: handler.id, handles_cases: true },
  ])
  for (const { email } of [clerk, handler, eve, tom]) {
    // The part of the address before the @ is the name the account was made with, so `ids.eve` and
    // `eve` belong to the same person. The owner writes these records, with the accounts' own
    // addresses, which ties them to the accounts.
    const first_name = email.split('@')[0]!
    const person = { workspace_id, first_name, last_name: 'Lee', email, salary: 3000 }
    const added = await owner.client.from('crewden_employees').insert(person).select('id').single()
    ids[first_name] = added.data!.id
  }
})
afterAll(() => c.backend.close())

it('takes nothing without a name from people who could not write it with one', async () => {
  // The stranger owns this second workspace and may write an employee there. Sam is therefore a
  // genuine record with the stranger's address, but it belongs to another workspace than the rows
  // tried below.
  const elsewhere = await c.backend.workspace(stranger)
  const person = { workspace_id: elsewhere, first_name: 'Sam', last_name: 'Roe' }
  const added = await stranger.client
    .from('crewden_employees')
    .insert({ ...person, email: stranger.email })
    .select('id')
    .single()
  const sam = added.data!.id
  const notice = { title: 'Closed', content: 'Go home', status: 'published' }
  // Each try names who writes, where, and in whose name. The first three borrow a record from
  // elsewhere, the fourth posts a notice without being HR, and the last two speak for Tom. The
  // list is built inside the test because `ids` is empty until `beforeAll` has run.
  const tries = [
    [stranger, 'crewden_grievances', { title: 'x', employee_id: sam }],
    [stranger, 'crewden_suggestions', { title: 'x', description: 'x', submitted_by: sam }],
    [stranger, 'crewden_notice_board', { ...notice, posted_by: sam }],
    [eve, 'crewden_notice_board', { ...notice, posted_by: ids.eve }],
    [eve, 'crewden_suggestions', { title: 'x', description: 'x', submitted_by: ids.tom }],
    [clerk, 'crewden_grievances', { title: 'x', employee_id: ids.tom }],
  ] as const
  for (const [who, table, row] of tries) {
    // The row isn't read back here. With row-level security, an insert that returns its row also
    // needs the right to read it, and a refusal could then come from the reading instead of the
    // writing.
    const { error } = await rows(who, table).insert({
      workspace_id,
      is_anonymous: true,
      ...row,
    } as never)
    // 42501 is PostgreSQL's code for insufficient privilege. Asking for it, and not just for some
    // error, keeps a failed check or a missing column from passing as a refusal. The second
    // argument names the try that failed.
    expect(error?.code, `${who.email} in ${table}`).toBe('42501')
  }
  // HR itself does post notices, in its own name too.
  expect(
    await add(clerk, 'crewden_notice_board', { ...notice, posted_by: ids.clerk }),
  ).toMatchObject({ posted_by: ids.clerk })
})

it('lists what has no name in another order than it was written', async () => {
  // Twenty different titles can stand in 20! orders, about 2.4 × 10^18, so a shuffled list
  // practically can't come out sorted. With three titles it would do so once in six runs.
  const count = 20
  for (let n = 0; n < count; n++) {
    // Padding makes the order of the strings that of the writing, "00" to "19". Without it "10"
    // would sort before "2", and the comparison with the sorted list below would say nothing.
    const suggestion = { title: String(n).padStart(2, '0'), description: 'x', is_anonymous: true }
    // Each insert is awaited before the next, so the rows are written in the order of their
    // titles. Even numbers come from Tom and odd ones from Eve.
    await rows(n % 2 ? eve : tom, 'crewden_suggestions').insert({
      workspace_id,
      submitted_by: n % 2 ? ids.eve : ids.tom,
      ...suggestion,
    } as never)
  }
  // No order is asked for, so this is the order in which the backend itself hands the rows out.
  const { data } = await clerk.client.from('crewden_suggestions').select('title')
  const titles = data!.map(({ title }) => title)
  // Exactly 20 also means that none of the suggestions refused in the test before left a row
  // behind.
  expect(titles).toHaveLength(count)
  // By chance, once in 10^18 times.
  expect(titles).not.toEqual([...titles].sort())
  const feedback = { subject_employee_id: ids.eve, reviewer_employee_id: ids.tom }
  await tom.client
    .from('crewden_feedback')
    .insert({ workspace_id, is_anonymous: true, ...feedback } as never)
  const [told] = (await eve.client.from('crewden_feedback').select()).data!
  // Eve, whom the feedback is about, sees the day it was given but not the hour. A time would help
  // her to guess at Tom.
  expect(told!.submitted_at).toMatch(/T00:00:00/)
})

it('ends the vesting of nobody but the person who leaves, and leaves that link to equity', async () => {
  // The equity side has a company of its own, set up in the same workspace. The grant hangs on the
  // shareholder there, and an employee record reaches it through `sharewick_shareholder_id`.
  const company_id = await c.backend.company(c.owner, workspace_id)
  const holder = await c.owner.client
    .from('sharewick_shareholders')
    .insert({ company_id, name: 'Founder' })
    .select('id')
    .single()
  const sharewick_shareholder_id = holder.data!.id
  const given = { shares_granted: 4800, grant_date: '2024-02-01' }
  const grant = { company_id, shareholder_id: sharewick_shareholder_id, ...given }
  await c.owner.client
    .from('sharewick_option_grants')
    .insert({ ...grant, recipient_name: 'Founder', recipient_email: 'founder@example.com' })
  const link = { sharewick_shareholder_id }
  // A clerk can't tie a record to a shareholder. The same change made by the owner further down
  // touches one row, so it is the person that matters here and not the values.
  expect(await change(clerk, 'crewden_employees', ids.tom!, link)).toBe(0)
  // One from elsewhere, tied before anybody asked whose it is.
  const elsewhere = await c.backend.workspace(stranger)
  // Written by SQL, so that a record of the stranger's workspace points at a shareholder of the
  // other company. The departure below then has a link it could wrongly follow.
  const [spy] = await c.sql<{ id: string }>(
    `insert into crewden_employees (workspace_id, first_name, last_name, sharewick_shareholder_id)
     values ($1, 'Sam', 'Roe', $2) returning id`,
    [elsewhere, sharewick_shareholder_id],
  )
  const left = await stranger.client.rpc('crewden_leave', {
    p_employee_id: spy!.id,
    p_last_day: '2026-01-01',
  })
  // The stranger may record a departure in their own workspace, so the call succeeds. That gives
  // the null below its meaning: had the call failed, the grant would be untouched anyway.
  expect(left.error).toBeNull()
  expect(await c.sql('select termination_date from sharewick_option_grants')).toEqual([
    { termination_date: null },
  ])

  // Who comes back and leaves once more vests nothing for the years between.
  expect(await change(c.owner, 'crewden_employees', ids.tom!, link)).toBe(1)
  const p_employee_id = ids.tom!
  // The first departure, on 2024-06-20, ends the vesting. Neither the return in 2025 nor the
  // second departure on 2026-06-20 moves that date; if the later one replaced it, two more years
  // would count as vested.
  const leave = (p_last_day: string) =>
    c.owner.client.rpc('crewden_leave', { p_employee_id, p_last_day })
  await leave('2024-06-20')
  await c.owner.client.rpc('crewden_return', { p_employee_id, p_first_day: '2025-06-01' })
  await leave('2026-06-20')
  await c.owner.client.rpc('crewden_return', { p_employee_id, p_first_day: '2026-07-01' })
  // Cast to text, so that the date is compared as it stands in the database and no driver turns it
  // into a local time.
  expect(await c.sql('select termination_date::text from sharewick_option_grants')).toEqual([
    { termination_date: '2024-06-20' },
  ])
})

it('lets a clerk in HR forge neither approval nor signature', async () => {
  const loan = { employee_id: ids.eve, amount: 100, status: 'approved', approved_by: 'The board' }
  // The clerk may lend to Eve, but who approved it isn't theirs to write: the name they send
  // doesn't end up in the row.
  expect((await add(clerk, 'crewden_loans', loan)).approved_by).not.toBe('The board')
  // PostgreSQL sorts NaN above all other numbers, so a check such as "greater than zero" lets it
  // pass by itself. It is sent as text because JSON has no NaN. 23514 is the code of a violated
  // check.
  expect((await add(clerk, 'crewden_loans', { ...loan, amount: 'NaN' })).code).toBe('23514')
  // Deleting a colleague's record is answered with an error, not with an empty list as for rows
  // that are merely filtered out.
  const paid = await rows(clerk, 'crewden_employees').delete().eq('id', ids.tom!).select('id')
  expect(paid.error?.code).toBe('42501')

  const warning = { employee_id: ids.eve, subject: 'Late', description: 'Five minutes' }
  // HR may note that a warning was acknowledged, but the row then says that it was done for the
  // employee. Sending `acknowledged_for_them: false` doesn't turn it into Eve's own word.
  const forged = { employee_acknowledged: true, acknowledged_for_them: false }
  expect(await add(clerk, 'crewden_warnings', { ...warning, ...forged })).toMatchObject({
    acknowledged_for_them: true,
  })
  await add(clerk, 'crewden_warnings', { ...warning, subject: 'Not yet', status: 'draft' })
  const { id } = await add(clerk, 'crewden_warnings', warning)
  expect((await eve.client.rpc('crewden_acknowledge_warning', { p_id: id })).error).toBeNull()
  // Once Eve has acknowledged the warning, its text is fixed, as she would otherwise have signed
  // something she didn't read. Its status can still move on, as the next line shows.
  expect(await change(clerk, 'crewden_warnings', id, { description: 'Theft' })).toBe(0)
  expect(await change(clerk, 'crewden_warnings', id, { status: 'resolved' })).toBe(1)
  const read = (await eve.client.from('crewden_warnings').select('subject')).data
  // Three warnings were written for Eve: the one marked as acknowledged for her, the draft "Not
  // yet", and the one she acknowledged herself. She sees the two that were issued, and the draft
  // stays hidden.
  expect(read).toEqual([{ subject: 'Late' }, { subject: 'Late' }])

  const letter = { employee_id: ids.eve, title: 'Offer', content: 'A bonus', status: 'sent' }
  const sent = await add(clerk, 'crewden_letters', letter)
  // A letter that was sent keeps its content, so the employee and HR go on looking at the same
  // words.
  expect(await change(clerk, 'crewden_letters', sent.id, { content: 'No bonus' })).toBe(0)
})

it('lets nobody in HR decide on their own loan by giving their account another address', async () => {
  const ivo = await c.backend.user('ivo')
  const place = { workspace_id, user_id: ivo.id }
  await c.backend.service.from('workspace_members').insert({ ...place, role: 'viewer' })
  await c.owner.client.from('crewden_roles').insert({ ...place, handles_cases: false })
  // Their record isn't tied to their account: no admin wrote it.
  const person = { workspace_id, first_name: 'Ivo', last_name: 'Lee', email: ivo.email }
  // The clerk writes this record, which leaves it without a tie to Ivo's account although the
  // address is his.
  const added = await clerk.client.from('crewden_employees').insert(person).select('id').single()
  const loan = { employee_id: added.data!.id, amount: 100, status: 'approved' }
  // Ivo is in HR and sends the loan as approved already, for the record that carries his address.
  const lend = () => add(ivo, 'crewden_loans', loan)
  expect(await lend()).toMatchObject({ code: '42501' })
  const email = 'somebody.else@example.com'
  await c.backend.service.auth.admin.updateUserById(ivo.id, { email })
  // The second try is the harder one. If the backend compared only the address of the moment, Ivo
  // would by now look like somebody else, and the approval would count as one for a colleague.
  expect(await lend()).toMatchObject({ code: '42501' })
})

it('knows people by their account, so that nobody in HR becomes a newcomer by an address', async () => {
  const una = await c.backend.user('una')
  const member = { workspace_id, user_id: una.id, role: 'viewer' } as const
  await c.backend.service.from('workspace_members').insert(member)
  const here = { p_workspace_id: workspace_id }
  // The address in this record isn't quite the one Una signed up with, so nothing links the two
  // until an admin corrects it at the end of the test.
  const person = { workspace_id, first_name: 'Una', last_name: 'Lee', email: 'una@example.co' }
  const added = await clerk.client.from('crewden_employees').insert(person).select('id').single()
  const id = added.data!.id
  // Asks the backend which employee records it takes for this account's own. An empty list means
  // that the account is a member and nobody's record is shown as theirs.
  const own = async ({ client }: TestUser) =>
    ((await client.rpc('crewden_me', here)).data as { person_ids: string[] }).person_ids
  // A second account of the clerk's, proven and a member, too.
  const second = await c.backend.user('clerk.at.home')
  await c.backend.service.from('workspace_members').insert({ ...member, user_id: second.id })
  // The clerk is allowed to edit the address, and the update does go through. What must not follow
  // from it is that the owner of that address becomes the person, which the next checks look at.
  expect(await change(clerk, 'crewden_employees', id, { email: second.email })).toBe(1)
  // Gives the record a salary. Without one, the empty list that the second account reads from the
  // salaries would prove nothing.
  const raise = { p_employee_id: id, p_salary: 4000, p_from: '2026-01-01' }
  await c.owner.client.rpc('crewden_set_salary', raise).throwOnError()
  expect(await own(second)).toEqual([])
  expect((await second.client.from('crewden_salaries').select('salary')).data).toEqual([])
  const invite = { ...here, p_email: second.email }
  // An invitation would be another way to tie the record to the second account, and a clerk can't
  // send one for it.
  expect((await clerk.client.rpc('crewden_invite', invite)).error?.code).toBe('42501')

  // An admin who puts the address right says whose record it is.
  expect(await change(c.owner, 'crewden_employees', id, { email: una.email })).toBe(1)
  // The owner's correction ties the record to Una, and the clerk's second account still has none.
  expect([await own(una), await own(second)]).toEqual([[id], []])
})

it('takes a raise back with the transfer that brought it, and tells nobody of their last day by a query', async () => {
  // The dates lie decades ahead so that neither the raise nor the departure has begun when the
  // test runs.
  const transfer = { employee_id: ids.tom, effective_date: '2099-01-01', salary_after: 9000 }
  const { id } = await add(c.owner, 'crewden_transfers', transfer)
  // Leaves out the salary of today and lists those planned for after 2090, which here can only
  // come from the transfer.
  const ahead = () =>
    c.sql(
      `select from_day::text, salary::int from crewden_salaries where employee_id = $1 and from_day > '2090-01-01'`,
      [ids.tom],
    )
  // Changing the transfer moves the salary it brought. One row is left, 5000 from February; the
  // 9000 from January would still be listed if the update had just added another.
  await change(c.owner, 'crewden_transfers', id, {
    salary_after: 5000,
    effective_date: '2099-02-01',
  })
  expect(await ahead()).toEqual([{ from_day: '2099-02-01', salary: 5000 }])
  await c.owner.client.from('crewden_transfers').delete().eq('id', id)
  expect(await ahead()).toEqual([])

  const leaving = { p_employee_id: ids.tom!, p_last_day: '2099-03-01', p_status: 'terminated' }
  expect((await clerk.client.rpc('crewden_leave', leaving)).error).toBeNull()
  const own = (await tom.client.rpc('crewden_person', { p_id: ids.tom! })).data
  // Searches the whole record as text, so the last day or the reason is found under whatever field
  // it might stand. The quote in the pattern ties it to a value that begins with the year.
  expect(JSON.stringify(own)).not.toMatch(/"2099-|terminated/)
})

it('forgets whoever was removed, also when they are invited again', async () => {
  await add(eve, 'crewden_grievances', { title: 'Named', employee_id: ids.eve })
  const reads = async () =>
    (await eve.client.from('crewden_grievances').select('title')).data?.length
  // Exactly one, since the grievance tried in Eve's workspace earlier was refused.
  expect(await reads()).toBe(1)
  const gone = [eve.id, handler.id]
  // Takes Eve and the handler out by deleting their memberships directly, so whatever is forgotten
  // has to be forgotten by the database itself and not by a function called for the removal.
  await c.sql('delete from workspace_members where user_id = any ($1)', [gone])
  expect(await reads()).toBe(0)
  await c.backend.service
    .from('workspace_members')
    .insert(gone.map((user_id) => ({ workspace_id, user_id, role: 'viewer' as const })))
  const rights = async ({ client }: TestUser) =>
    (await client.rpc('crewden_me', { p_workspace_id: workspace_id })).data
  // The membership is back, but the HR role isn't. Later tests in this file therefore can't count
  // on the handler as HR, while the clerk still is.
  expect(await rights(handler)).toMatchObject({ is_hr: false, handles_cases: false })

  // The same for somebody who was a guest for a while.
  const max = await c.backend.user('max')
  const place = { workspace_id, user_id: max.id }
  await c.backend.service.from('workspace_members').insert({ ...place, role: 'viewer' })
  await c.owner.client.from('crewden_roles').insert({ ...place, handles_cases: true })
  expect(await rights(max)).toMatchObject({ is_hr: true, handles_cases: true })
  // Max ends with the role he started with. Passing through `guest` is enough to lose his place in
  // HR, and becoming a viewer again doesn't restore it.
  for (const role of ['guest', 'viewer'] as const) {
    await c.owner.client.from('workspace_members').update({ role }).match(place).throwOnError()
  }
  expect(await rights(max)).toMatchObject({ is_hr: false, handles_cases: false })
})

it('leaves their papers to who has left, and not to who has their address next', async () => {
  const { backend, owner } = c
  const join = async ({ id }: TestUser) => {
    const member = { workspace_id, user_id: id, role: 'viewer' } as const
    await backend.service.from('workspace_members').insert(member).throwOnError()
  }
  const records = async ({ client }: TestUser) => {
    const { data } = await client.rpc('crewden_me', { p_workspace_id: workspace_id })
    return (data as { person_ids: string[] }).person_ids
  }
  const ada = await backend.user('ada')
  await join(ada)
  const record = { first_name: 'Ada', last_name: 'Lee', email: ada.email }
  const hired = { p_workspace_id: workspace_id, p_person: { ...record, hire_date: '2020-01-01' } }
  // Hired by the owner with the address of an existing member, so the record belongs to Ada's
  // account from the start.
  const id = (await owner.client.rpc('crewden_hire', hired)).data!
  expect(await records(ada)).toEqual([id])
  const last = { p_employee_id: id, p_last_day: '2026-01-31' }
  await clerk.client.rpc('crewden_leave', last).throwOnError()
  const email = 'ada.at.home@example.com'
  await backend.service.auth.admin.updateUserById(ada.id, { email })
  // Has to come after Ada's change of address, which frees the old one. This is a new account with
  // another id under the address that still stands in her record.
  const next = await backend.user('ada')
  await join(next)
  // Both sides count: Ada keeps her record although the address no longer matches, and the
  // newcomer gets nothing although it does.
  expect([await records(ada), await records(next)]).toEqual([[id], []])
  const removed = { p_workspace_id: workspace_id, p_user_id: ada.id }
  await owner.client.rpc('remove_from_workspace', removed).throwOnError()
  // With Ada gone from the workspace, the record has no member of its own left. Even then it
  // doesn't fall to whoever holds the address.
  expect(await records(next)).toEqual([])
})

it('opens HR to an employee who was invited to it, and nothing else of the workspace', async () => {
  const { backend, owner } = c
  const gil = await backend.user('gil')
  // Goes through the deployed function and not the table, since the reasons for a refusal are
  // worded there. `workplaceId` asks for a place in HR.
  const invite = (who: TestUser) =>
    who.client.functions.invoke('invite-to-workspace', {
      body: { workplaceId: workspace_id, email: gil.email },
    })
  // For an answer outside the 2xx range, the client puts the raw response in `error.context`, and
  // the wording is read from its body. If the invitation succeeds there is no error, and this
  // throws.
  const refusal = async (who: TestUser) =>
    ((await (await invite(who)).error.context.json()) as { detail: string }).detail
  expect(await refusal(owner)).toContain('Nobody who works here has the address gil@')
  // The space and the capital letter are there to be ignored: the owner's invitation below still
  // finds Gil by this record.
  const record = { workspace_id, first_name: 'Gil', last_name: 'Lee', email: ' Gil@example.com' }
  const added = await owner.client.from('crewden_employees').insert(record).select('id').single()
  const id = added.data!.id
  expect(await refusal(clerk)).toContain('Only admins')
  const { data: letter } = await invite(owner)
  const p_token = new URL(letter.link).searchParams.get('invitation')!
  await gil.client.rpc('accept_workspace_invitation', { p_token }).throwOnError()

  const here = { p_workspace_id: workspace_id }
  expect((await gil.client.rpc('my_guest_apps', here)).data).toEqual(['crewden'])
  expect((await gil.client.rpc('crewden_me', here)).data).toMatchObject({
    ...{ person_ids: [id], is_hr: false, sees_pay: false, opens_expenses: false },
  })
  const names = async () =>
    ((await gil.client.rpc('crewden_directory', here)).data as { first_name: string }[]).length
  // More than three, since the four people of `beforeAll` alone make four. The same count drops to
  // one once Gil has left.
  expect(await names()).toBeGreaterThan(3)
  const goal = (employee_id = id) => add(gil, 'crewden_goals', { title: 'Learn', employee_id })
  // The same row is accepted for Gil's own record and refused for Tom's, so only the employee
  // makes the difference.
  expect([(await goal()).code, (await goal(ids.tom)).code]).toEqual([undefined, '42501'])

  // Books, notes and colleagues' accounts are for members.
  await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
  await owner.client.from('pages').insert({ workspace_id, title: 'Plans', created_by: owner.id })
  const closed = ['ledgra_companies', 'ledgra_bank_accounts', 'ledgra_accounts', 'pages'] as const
  for (const table of closed) {
    // The owner has to find something in each table first. An empty table would make Gil's empty
    // list true for the wrong reason.
    expect((await owner.client.from(table).select('id')).data, table).not.toEqual([])
    expect((await gil.client.from(table).select('id')).data, table).toEqual([])
  }
  expect((await gil.client.from('workspace_members').select('user_id')).data).toEqual([
    { user_id: gil.id },
  ])

  // Three letters: one sent to Gil, a draft for him, and one sent to Tom under the same title.
  // Gil's list further down has a single entry, so neither of the other two slips in.
  const letter_ = { employee_id: id, title: 'Reference', content: 'Good work', status: 'sent' }
  await add(owner, 'crewden_letters', letter_)
  await add(owner, 'crewden_letters', { ...letter_, title: 'Not yet', status: 'draft' })
  await add(owner, 'crewden_letters', { ...letter_, employee_id: ids.tom })
  // Who keeps the books as well decides about others' pay alone.
  const seat = { company_id: c.companyId, email: gil.email, role: 'ledgra_admin' }
  await owner.client.from('ledgra_members').insert(seat).throwOnError()
  const raise = async (p_employee_id: string) => {
    const more = { p_employee_id, p_salary: 9000, p_from: '2026-01-01' }
    return (await gil.client.rpc('crewden_set_salary', more)).error?.code
  }
  const agreed = { title: 'Mine', employee_id: id, salary: 9000 }
  // With that seat he may raise Tom's salary but not his own. The contract after it is refused as
  // well, because its `salary` would be another way to the same raise.
  expect([await raise(ids.tom!), await raise(id)]).toEqual([undefined, '42501'])
  expect((await add(gil, 'crewden_contracts', agreed)).code).toBe('42501')
  await owner.client.from('ledgra_members').delete().eq('email', gil.email).throwOnError()

  const payslip = async () => {
    const { data } = await gil.client.rpc('crewden_my_payslips', here)
    return (data as { net_pay: number }[]).map(({ net_pay }) => net_pay)
  }
  // Creates a paid run and its line in one statement, since the line needs the run's id. Payroll
  // names people from HR by "hr-" and the id of their record, which is how the payslip finds Gil.
  await c.sql(
    `with run as (insert into ledgra_pay_runs (company_id, country, currency, pay_period_start, pay_period_end, payment_date, status)
       values ($1, 'US', 'USD', '2026-01-01', '2026-01-31', '2026-01-31', 'paid') returning id, company_id)
     insert into ledgra_pay_run_lines (company_id, pay_run_id, employee_id, employee_name, gross_pay, net_pay)
     select company_id, id, 'hr-' || $2, 'Gil Lee', 2000, 2000 from run`,
    [c.companyId, id],
  )
  expect(await payslip()).toEqual([2000])
  // Sets the status directly, so that Gil has left at once, without a last day to wait for.
  await c.sql(`update crewden_employees set employment_status = 'terminated' where id = $1`, [id])

  // Their papers stay theirs, and nothing else of HR.
  expect((await gil.client.rpc('my_guest_apps', here)).data).toEqual(['crewden'])
  expect((await gil.client.rpc('crewden_me', here)).data).toMatchObject({
    ...{ person_ids: [id], has_left: true, is_hr: false },
  })
  expect(await payslip()).toEqual([2000])
  const read = async (table: Table) => (await rows(gil, table).select()).data
  expect(await read('crewden_letters')).toMatchObject([{ title: 'Reference' }])
  expect(await names()).toBe(1)
  expect([await read('crewden_goals'), await read('crewden_departments')]).toEqual([[], []])
  expect((await goal()).code).toBe('42501')
  // What he can still open is one letter. The goal he wrote while employed isn't counted, nor is
  // the draft.
  expect((await gil.client.rpc('crewden_records_of', { p_id: id })).data).toEqual({
    crewden_letters: 1,
  })
})

it('shows members their own record who were handed their invitation, where no mail proves an address', async () => {
  const mia = await c.backend.user('mia')
  // Marks the address as confirmed at the moment of sign-up, as happens where no confirmation mail
  // is sent. Such a confirmation proves nothing about who owns the address.
  await c.sql('update auth.users set email_confirmed_at = created_at where id = $1', [mia.id])
  const person = { workspace_id, first_name: 'Mia', last_name: 'Lee', email: 'Mia@example.com' }
  const added = await c.owner.client.from('crewden_employees').insert(person).select('id').single()
  const here = { p_workspace_id: workspace_id }
  const wanted = { ...here, p_email: mia.email, p_role: 'editor' }
  const { data } = await c.owner.client.rpc('invite_to_workspace', wanted)
  const p_token = (data as { token: string }).token
  await mia.client.rpc('accept_workspace_invitation', { p_token }).throwOnError()
  const me = await mia.client.rpc('crewden_me', here)
  // The accepted invitation is what ties Mia to her record, despite the capital letter in it.
  // Being an editor of the workspace doesn't make her HR.
  expect(me.data).toMatchObject({ person_ids: [added.data!.id], is_hr: false })
})

it('adds HR to what a guest has, and forgets it with their place in the workspace', async () => {
  const { backend, owner, companyId } = c
  const [amy, wes] = await Promise.all(['amy', 'wes'].map(backend.user))
  const here = { p_workspace_id: workspace_id }
  const apps = async (who = amy!) => (await who.client.rpc('my_guest_apps', here)).data
  // Returns the link of the invitation, or the HTTP status if it was refused, so one helper serves
  // both kinds of check.
  const invite = async (body: object, email = amy!.email) => {
    const { data, error } = await owner.client.functions.invoke('invite-to-workspace', {
      body: { email, ...body },
    })
    return error ? (error.context as Response).status : new URL(data.link)
  }
  // Accepts the number as well to spare callers a check on what `invite` returned. With a refused
  // invitation it fails at once, as a number has no `searchParams`.
  const accept = async (who: TestUser, link: URL | number) => {
    const p_token = (link as URL).searchParams.get('invitation')!
    return (await who.client.rpc('accept_workspace_invitation', { p_token })).data
  }
  const books = { booksId: companyId, role: 'ledgra_viewer' }
  const work = { workplaceId: workspace_id }
  const employ = async ({ email }: TestUser) => {
    const person = { workspace_id, first_name: 'New', last_name: 'Lee', email }
    const added = await owner.client.from('crewden_employees').insert(person).select('id').single()
    return added.data!.id
  }
  await employ(amy!)
  await accept(amy!, await invite(books))
  expect(await apps()).toEqual(['fiscora'])
  // Amy is in the workspace already, so the link carries no token and there is nothing to accept.
  // Her access to HR is there right away, as the next line shows, and a second invitation is a
  // conflict.
  expect(await invite(work)).toMatchObject({ pathname: '/crewden', search: '' })
  expect(await apps()).toEqual(['fiscora', 'crewden'])
  expect(await invite(work)).toBe(409)

  // Removed, and let into the books again: that says nothing of HR.
  await owner.client.rpc('remove_from_workspace', { ...here, p_user_id: amy!.id }).throwOnError()
  await accept(amy!, await invite(books))
  expect(await apps()).toEqual(['fiscora'])

  // An invitation to the books on top of one to HR takes nothing from it.
  const id = await employ(wes!)
  // Invites Wes to HR first and then to the books, before he has accepted anything. The second
  // link is the one he uses.
  await invite(work, wes!.email)
  const link = await invite(books, wes!.email)
  // Whoever was invited under a mistyped address isn't this person.
  const move = (email: string) => change(owner, 'crewden_employees', id, { email })
  expect(await accept(amy!, link)).toMatchObject({ success: false })
  await move('right@example.com')
  await accept(wes!, link)
  // The record no longer carried his address when he accepted, so he gets the books without HR.
  // With the address back, a new invitation adds HR to what he has.
  expect(await apps(wes)).toEqual(['fiscora'])
  await move(wes!.email)
  await invite(work, wes!.email)
  expect(await apps(wes)).toEqual(['fiscora', 'crewden'])
})
