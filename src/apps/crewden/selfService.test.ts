/** What people do for themselves, and what those who look after pay do without being editors. */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { TestUser } from '../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'

/**
 * Filled once in beforeAll and shared by all tests, with nothing reset in between, so rows written
 * by one test are there for the next.
 */
let c: TestCompany
let workspace_id: string
let owner: TestUser
/** HR that looks after pay, HR that doesn't, a manager and who reports to him. All of them are viewers. */
let payer: TestUser
let clerk: TestUser
let max: TestUser
let eve: TestUser
/**
 * Ids of the employee records by name, such as ids.eve. They are not the users' own ids, which
 * memberships and roles refer to.
 */
const ids: Record<string, string> = {}

beforeAll(async () => {
  c = await openTestCompany()
  owner = c.owner
  const names = ['payer', 'clerk', 'max', 'eve']
  const users = await Promise.all(names.map(c.backend.user))
  ;[payer, clerk, max, eve] = users as [TestUser, TestUser, TestUser, TestUser]
  const found = await c.sql<{ id: string }>('select workspace_id as id from ledgra_companies')
  workspace_id = found[0]!.id
  const members = users.map(({ id }) => ({ workspace_id, user_id: id, role: 'viewer' as const }))
  await c.backend.service.from('workspace_members').insert(members).throwOnError()
  await owner.client
    .from('crewden_roles')
    .insert([
      { workspace_id, user_id: payer.id, sees_pay: true },
      { workspace_id, user_id: clerk.id, sees_pay: false },
    ])
    .throwOnError()
  for (const { email } of users) {
    // The part before the @ becomes the key in ids, so it has to equal the name given to
    // c.backend.user, or ids.max and the like would be undefined. The salary of 3900.5 is what the
    // letter further down prints.
    const name = email.split('@')[0]!
    const person = { workspace_id, first_name: name, last_name: 'Lee', email, salary: 3900.5 }
    const { data } = await owner.client
      .from('crewden_employees')
      .insert(person)
      .select('id')
      .single()
      .throwOnError()
    ids[name] = data!.id
  }
})
afterAll(() => c.backend.close())

/**
 * Gives undefined when the call succeeded and the error's code otherwise. Of the Postgres codes
 * expected below, 42501 means insufficient privilege and 23514 a violated check.
 */
const codeOf = async (call: PromiseLike<{ error: { code?: string } | null }>) =>
  (await call).error?.code
/**
 * The query names no recipient, so the exact lists expected below also check that a client doesn't
 * get the notices of others.
 */
const notices = async ({ client }: TestUser) =>
  (await client.from('crewden_notifications').select('title, detail').order('created_at')).data

it('lets everyone hand in what they paid, HR what others did, and opens the books to neither', async () => {
  const taxi = { date: '2026-12-01', amount: 40, description: 'Taxi', claim_category: 'transport' }
  const claim = ({ client }: TestUser, name: string, p_claim: object = taxi) =>
    client.rpc('crewden_claim_expense', { p_employee_id: ids[name]!, p_claim } as never)
  // Eve has no role, so she can't claim for max, nor can she name the company card as the source.
  // Her own claim passes, and so does clerk's for max, although clerk doesn't see pay.
  expect(await codeOf(claim(eve, 'max'))).toBe('42501')
  expect(await codeOf(claim(eve, 'eve', { ...taxi, payment_source: 'company_card' }))).toBeDefined()
  expect(await codeOf(claim(eve, 'eve'))).toBeUndefined()
  expect(await codeOf(claim(clerk, 'max', { ...taxi, description: 'Train' }))).toBeUndefined()
  const list = async ({ client }: TestUser) =>
    (await client.from('crewden_expense_claims').select('title, category, status, employee_id'))
      .data
  const handedIn = { category: 'transport', status: 'submitted' }
  expect(await list(max)).toContainEqual({ ...handedIn, title: 'Train', employee_id: ids.max })
  // Who is paid back is who paid.
  const owed = await c.sql('select submitted_by from ledgra_expenses where description = $1', [
    'Train',
  ])
  expect(owed).toEqual([{ submitted_by: max.id }])
  // The owner records the guest's e-mail, payer invites that address, and the returned token lets
  // the guest join. After that crewden_me names the guest's own record in person_ids, which the
  // claim needs.
  const guest = await c.backend.user('guest')
  await owner.client
    .from('crewden_employees')
    .insert({ workspace_id, first_name: 'Guest', last_name: 'Lee', email: guest.email })
    .throwOnError()
  const invited = { p_workspace_id: workspace_id, p_email: guest.email }
  const letter = await payer.client.rpc('crewden_invite', invited).throwOnError()
  const { token } = letter.data as { token: string }
  await guest.client.rpc('accept_workspace_invitation', { p_token: token }).throwOnError()
  const { data: me } = await guest.client.rpc('crewden_me', { p_workspace_id: workspace_id })
  const own = (me as { person_ids: string[] }).person_ids[0]!
  const paid = guest.client.rpc('crewden_claim_expense', { p_employee_id: own, p_claim: taxi })
  expect(await codeOf(paid)).toBeUndefined()
  // Exactly one claim is expected: max's 'Train' exists by now but must not show up for the guest.
  expect(await list(guest)).toEqual([{ ...handedIn, title: 'Taxi', employee_id: own }])
  expect((await guest.client.from('ledgra_accounts').select('id')).data).toEqual([])
})

it('lets a manager write the review in which he is named, and shows it once it is shared', async () => {
  const asked = { workspace_id, employee_id: ids.eve!, reviewer_id: ids.max!, rating: 3 }
  const { data } = await clerk.client
    .from('crewden_reviews')
    .insert(asked)
    .select('id')
    .single()
    .throwOnError()
  const review = ({ client }: TestUser) =>
    client.from('crewden_reviews').select('rating').eq('id', data!.id)
  // Counts the rows that the update changed. An update whose rows are filtered out by row-level
  // rules raises no error and returns no rows, so 0 is how a refusal shows here.
  const rate = async ({ client }: TestUser, values: object) =>
    (await client.from('crewden_reviews').update(values).eq('id', data!.id).select('id')).data
      ?.length
  expect(await notices(max)).toMatchObject([{ title: 'A review is yours to write' }])
  // Before sharing, max reads the review and eve gets an empty list. Her attempt then changes 0
  // rows and his changes 1, so once it is submitted she reads 4, neither her own 5 nor the initial
  // 3.
  expect([(await review(max)).data, (await review(eve)).data]).toEqual([[{ rating: 3 }], []])
  expect([await rate(eve, { rating: 5 }), await rate(max, { rating: 4 })]).toEqual([0, 1])
  expect(await rate(max, { status: 'submitted' })).toBe(1)
  expect((await review(eve)).data).toEqual([{ rating: 4 }])
  expect(await notices(eve)).toMatchObject([{ title: 'You have a review to read' }])
  // What was shared stands.
  expect(await rate(max, { rating: 1 })).toBe(0)
})

it('counts once who has read a notice that asks for it', async () => {
  const notice = { workspace_id, title: 'Fire doors', content: 'Keep them shut' }
  const { data } = await clerk.client
    .from('crewden_notice_board')
    .insert({ ...notice, status: 'published', requires_acknowledgment: true })
    .select('id')
    .single()
    .throwOnError()
  const p_id = data!.id
  const read = ({ client }: TestUser) =>
    codeOf(client.rpc('crewden_acknowledge', { p_table: 'crewden_notice_board', p_id }))
  const stranger = await c.backend.user('stranger')
  // The awaits in the array run one after another. Eve's second call succeeds but adds nothing:
  // three accepted calls from two people give a count of 2, and the stranger is refused.
  expect([await read(eve), await read(eve), await read(max), await read(stranger)]).toEqual([
    ...[undefined, undefined, undefined, '42501'],
  ])
  const counted = await eve.client.from('crewden_notice_board').select('acknowledgment_count')
  expect(counted.data).toEqual([{ acknowledgment_count: 2 }])
})

it('writes a salary in letters as money, and shares none with words that nobody has filled in', async () => {
  const content = 'You earn {{salary}} a month, and {{bonus}}.'
  const template = { workspace_id, name: 'Raise', content }
  const { data } = await owner.client
    .from('crewden_document_templates')
    .insert(template)
    .select('id')
    .single()
    .throwOnError()
  const p = { p_template_id: data!.id, p_employee_id: ids.eve! }
  const { data: letter } = await payer.client.rpc('crewden_write_letter', p).throwOnError()
  // The salary of 3900.5 comes out as USD 3,900.50, while {{bonus}} stays in the text and blocks
  // the first attempt to share.
  expect(letter).toMatchObject({ content: 'You earn USD 3,900.50 a month, and {{bonus}}.' })
  const letters = payer.client.from('crewden_letters')
  // Marks the letter as sent, together with the values given. The second call replaces the content
  // in the same update, so the placeholder is gone as the status changes.
  const share = (values: object) =>
    letters.update({ status: 'sent', ...values }).eq('id', (letter as { id: string }).id)
  expect((await share({})).error?.message).toContain('to be filled in: bonus.')
  expect((await share({ content: 'You earn more.' })).error).toBeNull()
  expect(await notices(eve)).toContainEqual({ title: 'You have a letter', detail: 'Raise' })
})

it('lets those who look after pay enter days without it, but not their own', async () => {
  const away = { p_from: '2026-12-07', p_until: '2026-12-11', p_days: 5 }
  const enter = ({ client }: TestUser, name: string) =>
    codeOf(client.rpc('crewden_add_unpaid_days', { p_employee_id: ids[name]!, ...away }))
  // Clerk is refused for not looking after pay, and payer for entering days on their own record.
  expect([await enter(clerk, 'eve'), await enter(payer, 'payer')]).toEqual(['42501', '42501'])
  // Entering the same five days again fails with a check violation.
  expect([await enter(payer, 'eve'), await enter(payer, 'eve')]).toEqual([undefined, '23514'])
  const of = { p_employee_id: ids.eve! }
  const { data } = await eve.client.rpc('crewden_unpaid_days', of)
  expect(data).toMatchObject([{ days: 5, start_date: '2026-12-07' }])
  const [{ id }] = data as [{ id: string }]
  const drop = ({ client }: TestUser) =>
    codeOf(client.rpc('crewden_drop_unpaid_days', { ...of, p_id: id }))
  // Eve can read the entry but not drop it. Her attempt comes first, while the row is still there
  // to be refused.
  expect([await drop(eve), await drop(payer)]).toEqual(['42501', undefined])
})
