import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { checkExpensePolicy } from '#lib/expenses/expensePolicy.ts'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let bank: string
/** Hands in expenses and has no other place in the books. */
let driver: TestUser
let colleague: TestUser
let bookkeeper: TestUser
let before: Record<string, number>

type Expense = { id: string; status: string; amount: number; journal_entry_id: string | null }

/** Calls a database function as someone, or gives the reason why not. */
async function as<Answer = Expense>(who: TestUser, name: string, args: object): Promise<Answer> {
  const { data, error } = await who.client.rpc(name as 'ledgra_save_expense', args as never)
  if (error) throw new Error(error.message)
  return data as Answer
}
const today = '2027-01-01'
const handIn = (who: TestUser, expense: object, more: object = {}) =>
  as(who, 'ledgra_save_expense', {
    p_company_id: c.companyId,
    p_expense: {
      date: today,
      description: 'Taxi',
      amount: 50,
      category_account_id: c.accounts['6400'],
      ...expense,
    },
    ...more,
  })
const approve = (who: TestUser, id: string) => as(who, 'ledgra_approve_expense', { p_id: id })
const approved = async (expense: object, who = driver) =>
  approve(c.owner, (await handIn(who, expense)).id)
const plan = (ids: string[], run: object = {}) =>
  as<{ id: string; run_number: string }>(bookkeeper, 'ledgra_save_reimbursement_run', {
    p_company_id: c.companyId,
    p_run: { payment_date: today, currency: 'USD', bank_account_id: bank, ...run },
    p_expense_ids: ids,
  })
const move = (id: string, status: string, who = c.owner) =>
  as(who, 'ledgra_move_reimbursement_run', { p_id: id, p_status: status })
const pay = (id: string) => as<object>(bookkeeper, 'ledgra_process_reimbursement_run', { p_id: id })
const posted = () => c.trialBalance(before)

async function employee(name: string, role: string): Promise<TestUser> {
  const person = await c.backend.user(name)
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies where id = $1',
    [c.companyId],
  )
  await c.backend.service
    .from('workspace_members')
    .insert({ workspace_id: company!.workspace_id, user_id: person.id, role: 'guest' })
  const added = await c.owner.client
    .from('ledgra_members')
    .insert({ company_id: c.companyId, email: person.email, role_id: role })
  if (added.error) throw added.error
  return person
}

beforeAll(async () => {
  c = await openTestCompany()
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
  const role = await c.add('ledgra_roles', {
    name: 'Employee',
    permissions: { expenses: ['view', 'edit'] },
  })
  driver = await employee('driver', role)
  colleague = await employee('colleague', role)
  const books = await c.add('ledgra_roles', {
    name: 'Books',
    permissions: { purchases: ['view', 'edit', 'post'], banking: ['view'] },
  })
  bookkeeper = await employee('bookkeeper', books)
})
beforeEach(async () => {
  before = await c.trialBalance()
})
afterAll(() => c.backend.close())

it('takes an expense from handing in to repayment, and pays it once', async () => {
  const taxi = await handIn(driver, { amount: 57.5, tax_amount: 7.5 })
  const lunch = await handIn(colleague, {
    description: 'Lunch',
    amount: 20.25,
    category_account_id: c.accounts['6410'],
  })
  expect(await posted()).toEqual({})
  await expect(approve(driver, taxi.id)).rejects.toThrow("doesn't allow this")
  await expect(as(bookkeeper, 'ledgra_delete_expense', { p_id: taxi.id })).rejects.toThrow(
    "doesn't allow this",
  )
  // A window that was left open shows another amount than the one that would be paid.
  const opened = { p_id: taxi.id, p_seen: { amount: 5.75, currency: 'USD' } }
  await expect(as(c.owner, 'ledgra_approve_expense', opened)).rejects.toThrow('has changed this')
  await as(c.owner, 'ledgra_approve_expense', {
    p_id: taxi.id,
    p_seen: { amount: 57.5, currency: 'USD', date: today, description: 'Taxi', receipt_url: null },
  })
  await approve(c.owner, lunch.id)
  expect(await posted()).toEqual({ 6400: 50, 1410: 7.5, 6410: 20.25, 2300: -77.75 })
  await expect(approve(c.owner, taxi.id)).rejects.toThrow('Already approved')

  // Two windows gather the same expense at once: one of them gets it.
  const runs = await Promise.allSettled([plan([taxi.id, lunch.id]), plan([taxi.id])])
  const made = runs.filter((run) => run.status === 'fulfilled')
  const refused = runs.find((run) => run.status === 'rejected')
  expect([made.length, String(refused?.reason)]).toEqual([
    1,
    expect.stringMatching(/Taxi: already in run REIMB-1001/),
  ])
  const { id } = made[0]!.value
  await expect(pay(id)).rejects.toThrow('Approve the run before processing')
  await expect(move(id, 'approved', bookkeeper)).rejects.toThrow("doesn't allow this")
  await move(id, 'approved')
  const payouts = await Promise.allSettled([pay(id), pay(id)])
  expect(payouts.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  const paid = runs[0]!.status === 'fulfilled' ? 77.75 : 57.5
  expect(await posted()).toMatchObject({ 1010: -paid })
  await expect(plan([taxi.id])).rejects.toThrow(/already in run|Already reimbursed/)

  // The bank sends the money back: everything is owed again.
  await move(id, 'cancelled')
  expect(await posted()).toEqual({ 6400: 50, 1410: 7.5, 6410: 20.25, 2300: -77.75 })
  await plan([taxi.id])
})

it('pays foreign amounts back at the rate of the day, and books what that gains or loses', async () => {
  // 100 euros at 0.8 for a dollar cost 125; at 0.9 they are paid with 111.11.
  const hotel = await approved({
    description: 'Hotel',
    amount: 100,
    currency: 'EUR',
    exchange_rate: 0.8,
  })
  expect(await posted()).toEqual({ 6400: 125, 2300: -125 })
  const { id } = await plan([hotel.id], { currency: 'EUR', exchange_rate: 0.9 })
  await move(id, 'approved')
  await pay(id)
  expect(await posted()).toEqual({ 6400: 125, 1010: -111.11, 7300: -13.89 })

  // Booked against itself, it would be owed to nobody and repaid all the same.
  await expect(approved({ category_account_id: c.accounts['2300'] }))
    .rejects // .
    .toThrow('an account for expenses')
  const unknown = await handIn(driver, { description: 'Kiosk', amount: 900, currency: 'HUF' })
  await expect(approve(c.owner, unknown.id)).rejects.toThrow('Enter the exchange rate of HUF')
})

it('pays the rest of a run when one of its expenses has changed, and that one later', async () => {
  const [first, second] = [
    await approved({ amount: 30 }),
    await approved({ amount: 12 }, colleague),
  ]
  const { id } = await plan([first.id, second.id])
  await as(c.owner, 'ledgra_reject_expense', { p_id: second.id, p_reason: 'Which client?' })
  expect(await posted()).toEqual({ 6400: 30, 2300: -30 })
  await move(id, 'approved')
  expect(await pay(id)).toEqual({ succeeded: 1, failed: 1 })
  expect(await posted()).toEqual({ 6400: 30, 1010: -30 })

  await handIn(colleague, { id: second.id, amount: 12, notes: 'Aster Studio' })
  await approve(c.owner, second.id)
  expect(await pay(id)).toEqual({ succeeded: 1, failed: 0 })
  expect(await posted()).toEqual({ 6400: 42, 1010: -42 })
  await expect(pay(id)).rejects.toThrow('Approve the run before processing')
})

it('posts once the last approver of a rule has agreed, and never on the word of who spent it', async () => {
  const rule = await c.add('ledgra_approval_rules', {
    name: 'Above 1,000',
    document_type: 'expense',
    min_amount: 1000,
    approver_ids: [driver.id, colleague.id, c.owner.id],
  })
  const laptop = await handIn(driver, { description: 'Laptop', amount: 1200 })
  await expect(approve(bookkeeper, laptop.id)).rejects.toThrow("doesn't allow this")
  await expect(approve(driver, laptop.id)).rejects.toThrow("doesn't allow this")
  expect((await approve(colleague, laptop.id)).status).toBe('pending')
  expect(await posted()).toEqual({})
  // The colleague agreed to something else, so it is their turn again.
  await handIn(driver, { id: laptop.id, description: 'Holiday', amount: 1200 })
  expect((await approve(colleague, laptop.id)).status).toBe('pending')
  expect((await approve(c.owner, laptop.id)).status).toBe('approved')
  expect(await posted()).toEqual({ 6400: 1200, 2300: -1200 })

  // Nobody but the owner may approve here, so their own is paid back too; with a second one it isn't.
  const own = await handIn(c.owner, { description: 'Train', amount: 80 })
  expect((await approve(c.owner, own.id)).status).toBe('approved')
  const role = await c.add('ledgra_roles', {
    name: 'Manager',
    permissions: { expenses: ['view', 'approve'] },
  })
  await employee('manager', role)
  const next = await handIn(c.owner, { description: 'Bus', amount: 8 })
  await expect(approve(c.owner, next.id)).rejects.toThrow('Nobody approves their own expenses')
  await c.owner.client.from('ledgra_approval_rules').delete().eq('id', rule)
})

it('shows people their own expenses and receipts, and finance all of them', async () => {
  const receipt = `receipts/${c.companyId}/${driver.id}/taxi.jpg`
  const taxi = await handIn(driver, { description: 'Night taxi', receipt_url: receipt })
  const seenBy = async ({ client }: TestUser) =>
    (await client.from('ledgra_expenses').select('id').eq('id', taxi.id)).data?.length
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies',
  )
  const files = { p_paths: [`${company!.workspace_id}/fiscora/${receipt}`] }
  const opens = async ({ client }: TestUser, p_write = false) =>
    (await client.rpc('may_use_files', { ...files, p_write })).data
  const upload = async ({ client }: TestUser, contentType: string) => {
    const place = { workspaceId: company!.workspace_id, app: 'fiscora', key: receipt }
    const { error } = await client.functions.invoke('s3-presign', {
      body: { action: 'upload', ...place, contentType },
    })
    return error ? error.context.status : 200
  }
  const people = [driver, colleague, bookkeeper]
  expect(await Promise.all(people.map(seenBy))).toEqual([1, 0, 1])
  expect(await Promise.all(people.map((each) => opens(each)))).toEqual([true, false, true])
  expect(await opens(driver, true)).toBe(true)
  expect([await upload(driver, 'image/heic'), await upload(driver, 'image/svg+xml')]).toEqual([
    200, 415,
  ])
  await approve(c.owner, taxi.id)
  expect(await opens(driver, true)).toBe(false)
  await expect(handIn(colleague, { receipt_url: receipt })).rejects.toThrow("isn't a receipt")
  const draft = await handIn(driver, { description: 'Not yet' }, { p_submit: false })
  const read = await bookkeeper.client.from('ledgra_expenses').select('id').eq('id', draft.id)
  expect(read.data).toEqual([])
  await expect(handIn(bookkeeper, { id: draft.id })).rejects.toThrow('Expense not found')
  // Guests of the workspace know each other only where one repays the other.
  const knows = async ({ client }: TestUser, { id }: TestUser) =>
    (await client.from('profiles').select('user_id').eq('user_id', id)).data?.length
  expect([await knows(bookkeeper, driver), await knows(driver, bookkeeper)]).toEqual([1, 0])
})

it('keeps an expense from everyone who hands in another one under its id', async () => {
  const { id } = await approved({ amount: 80 })
  const stranger = await c.backend.user('stranger')
  const { data: elsewhere } = await stranger.client
    .from('ledgra_companies')
    .insert({ workspace_id: await c.backend.workspace(stranger), name: 'Elsewhere' })
    .select()
    .single()
  await expect(handIn(colleague, { new_id: id, amount: 1 })).rejects.toThrow('not found')
  await expect(
    handIn(stranger, { new_id: id, amount: 1 }, { p_company_id: elsewhere!.id }),
  ).rejects.toThrow('not found')
  const kept = await c.sql('select status, amount::int from ledgra_expenses where id = $1', [id])
  expect(kept).toEqual([{ status: 'approved', amount: 80 }])

  // Nor does it take the place of a bill, whose approval would then be a taxi's.
  const vendor = await c.add('ledgra_contacts', { name: 'Lumen', contact_type: 'vendor' })
  const bill = await c.save('bill', { contact_id: vendor, issue_date: today, due_date: today }, [
    { description: 'Lamps', quantity: 1, unit_price: 9000 },
  ])
  await expect(handIn(driver, { new_id: bill.id })).rejects.toThrow('not found')

  // Sent twice at once, as where the first answer gets lost, it is one.
  const again = { new_id: crypto.randomUUID(), amount: 30 }
  const twice = await Promise.all([handIn(driver, again), handIn(driver, again)])
  expect(twice.map((each) => each.id)).toEqual([again.new_id, again.new_id])
})

it('tells approvers what is outside the policy, whatever the expense says of itself', async () => {
  const receipt = `receipts/${c.companyId}/${driver.id}/bill.pdf`
  const cases = [
    { amount: 25 },
    { amount: 25.01 },
    { amount: 150.5, category: ['6410', 'Meals and Entertainment'], receipt_url: receipt },
    { amount: 5000.5, receipt_url: receipt },
    { amount: 1234.5, currency: 'EUR' },
  ]
  for (const { category: [code, name] = ['6400', 'Travel'], ...expense } of cases) {
    const { policy_violations } = await as<{ policy_violations: object }>(
      driver,
      'ledgra_save_expense',
      {
        p_company_id: c.companyId,
        p_expense: {
          date: today,
          description: 'Probe',
          category_account_id: c.accounts[code!],
          policy_violations: [null],
          ...expense,
        },
      },
    )
    const facts = { currency: 'USD', ...expense, date: today, category_name: name }
    expect(policy_violations).toEqual(
      checkExpensePolicy({ ...facts, has_receipt: 'receipt_url' in expense }),
    )
  }
})

it('suggests the account of payroll to those who may know it', async () => {
  const iban = 'DE89370400440532013000'
  const paid = await c.add('ledgra_employees', {
    name: 'D. River',
    email: ' Driver@example.com',
    bank_iban: iban,
  })
  const known = (who: TestUser, whose = driver) =>
    as<{ iban: string } | null>(who, 'ledgra_payroll_account', {
      p_company_id: c.companyId,
      p_user_id: whose.id,
    })
  const found = await Promise.all([c.owner, driver, colleague, bookkeeper].map((who) => known(who)))
  expect(found.map((account) => account?.iban)).toEqual([iban, iban, undefined, undefined])

  // Whoever only claims the address learns nothing, and of two people with one address nobody is taken for the other.
  const confirm = (after: string) =>
    c.sql(`update auth.users set email_confirmed_at = created_at + $1::interval where id = $2`, [
      after,
      driver.id,
    ])
  await confirm('0 seconds')
  expect(await known(driver)).toBeNull()
  await confirm('1 minute')
  await c.add('ledgra_employees', { name: 'Twin', email: driver.email, bank_iban: iban })
  expect(await known(c.owner)).toBeNull()
  await c.sql('delete from ledgra_employees where id = $1', [paid])

  // An address passes on, but not the pay of whoever had it before.
  await c.sql(
    `insert into crewden_employees (workspace_id, first_name, last_name, email, account_id)
     select workspace_id, 'Col', 'League', $1, $2 from ledgra_companies where id = $3`,
    [driver.email, colleague.id, c.companyId],
  )
  expect(await known(c.owner)).toBeNull()
  expect(await known(c.owner, colleague)).toMatchObject({ iban })
  await c.sql('delete from crewden_employees')
})

it('prices a trip to the cent, and makes one expense of it', async () => {
  const rate = await c.add('ledgra_mileage_rates', {
    name: 'Own car',
    rate_per_unit: 0.35,
    unit: 'km',
  })
  const past = await c.add('ledgra_mileage_rates', {
    name: 'Until last year',
    rate_per_unit: 0.9,
    unit: 'km',
    effective_to: '2026-12-31',
  })
  const better = await driver.client
    .from('ledgra_mileage_trips')
    .insert({ company_id: c.companyId, trip_date: today, distance: 9, unit: 'km', rate_id: past })
  expect(better.error?.message).toContain('No active rate covers this date')
  const { data: trip, error } = await driver.client
    .from('ledgra_mileage_trips')
    .insert({
      company_id: c.companyId,
      trip_date: today,
      distance: 12.3,
      unit: 'km',
      rate_id: rate,
    })
    .select()
    .single()
  // 12.3 × 0.35 is 4.305, which binary fractions take for a little less.
  expect([error, trip?.amount]).toEqual([null, 4.31])
  const convert = () =>
    as(driver, 'ledgra_expense_trip', {
      p_trip_id: trip!.id,
      p_expense: { description: 'Mileage', amount: 9999 },
    })
  expect((await convert()).amount).toBe(4.31)
  await expect(convert()).rejects.toThrow('Already converted')
})

it('goes with its company', async () => {
  const end = { p_company_id: c.companyId, p_name: 'Northwind' }
  expect((await c.owner.client.rpc('ledgra_delete_company', end)).error).toBeNull()
  const tables = ['expenses', 'mileage_trips', 'payout_accounts', 'reimbursement_run_lines']
  const left = tables.map((table) => `select count(*)::int from ledgra_${table}`)
  const [row] = await c.sql(`select ${left.map((query) => `(${query})`).join(' + ')} as count`)
  expect(row).toEqual({ count: 0 })
})
