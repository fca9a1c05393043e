import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { connect } from '#core/data/client.ts'
import type { PayrollCountryCode } from '#lib/payroll/countries.ts'
import { payrollCountries } from '#lib/payroll/countries.ts'
import { draftChanges, unsettledPay } from '#lib/payroll/draft.ts'
import { type EarlierPays, taxFactsOf } from '#lib/payroll/earlierPay.ts'
import { type PayFacts, type PayPeriod, workOutLine } from '#lib/payroll/payLine.ts'
import { mergeEmployees, type PayrollEmployee } from '#lib/payroll/people.ts'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { planPayRun } from './runs/candidates.ts'
import { settledSince, settleWithNext, type WholePayRun } from './runs/payRuns.ts'
import { workOutAgain } from './runs/workOutAgain.ts'

let c: TestCompany
let bank: string
let clerk: TestUser
let before: Record<string, number>

beforeAll(async () => {
  c = await openTestCompany()
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
  clerk = await c.backend.user('clerk')
  const workspace = c.sql('select workspace_id from ledgra_companies where id = $1', [c.companyId])
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role) values ($1, $2, 'editor')`,
    [(await workspace)[0]!.workspace_id, clerk.id],
  )
})
beforeEach(async () => {
  before = await c.trialBalance()
})
afterAll(() => c.backend.close())

const facts = (base_salary: number, more: Partial<PayFacts> = {}): PayFacts => ({
  base_salary,
  unpaid_days: 0,
  bonus: 0,
  overtime_pay: 0,
  untaxed_pay: 0,
  other_deductions: 0,
  state_code: null,
  ...more,
})

/** A month's pay run, with a line for each person. */
function run(
  country: PayrollCountryCode,
  month: string,
  people: Record<string, PayFacts>,
  more = {},
  p_company_id = c.companyId,
) {
  const period: PayPeriod = {
    country,
    pay_frequency: 'monthly',
    pay_period_start: `${month}-01`,
    pay_period_end: `${month}-28`,
    payment_date: `${month}-28`,
  }
  const lines = Object.entries(people).map(([employee_id, each]) => ({
    employee_id,
    employee_name: `Person ${employee_id}`,
    ...workOutLine(each, period, []),
  }))
  const currency = payrollCountries[country].currency
  return c.call('ledgra_save_pay_run', {
    p_company_id,
    p_run: { ...period, currency, ...more },
    p_lines: lines,
  })
}
const hrRole = { name: 'HR', permissions: { payroll: ['view', 'edit'] } }
const move = (id: string, status: string, details: object = {}) =>
  c.call('ledgra_move_pay_run', { p_id: id, p_status: status, p_details: details })
const posted = () => c.trialBalance(before)

it('owes what was approved, and pays it once', async () => {
  // 8,400 less 3 of 28 days is 7,500; 900 employer's and 675 employee's share at 9%.
  const draft = await run('SA', '2026-02', {
    a: facts(8400, { unpaid_days: 3 }),
    b: facts(2500),
  })
  expect(draft).toMatchObject({
    run_number: 'PAY-1001',
    gross_total: 10_000,
    net_total: 9100,
    employer_total: 900,
  })
  await expect(move(draft.id, 'paid', { bank_account_id: bank })).rejects.toThrow(
    'approved before it is paid',
  )
  await expect(move(draft.id, 'approved', { net_total: 9000 })).rejects.toThrow(
    'changed this pay run',
  )

  // Without a rate nothing is posted. One that comes later leaves the payslips as they are.
  await expect(move(draft.id, 'approved')).rejects.toThrow('needs a valid exchange rate')
  const priced = { id: draft.id, exchange_rate: 4 }
  await c.call('ledgra_save_pay_run', { p_company_id: c.companyId, p_run: priced })
  await move(draft.id, 'approved', { net_total: 9100 })
  expect(await posted()).toEqual({ '6100': 2500, '6110': 225, '2310': -2725 })
  await expect(move(draft.id, 'approved')).rejects.toThrow('approved already')
  const [line] = await c.sql('select id from ledgra_pay_run_lines where pay_run_id = $1', [
    draft.id,
  ])
  await expect(
    c.call('ledgra_save_pay_run_line', { p_line: { ...line, benefits: 1 } }),
  ).rejects.toThrow('stays as it is')

  // The riyal has risen until it is paid.
  const both = await Promise.allSettled(
    [1, 2].map(() => move(draft.id, 'paid', { bank_account_id: bank, exchange_rate: 3.5 })),
  )
  expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(await posted()).toEqual({
    '6100': 2500,
    '6110': 225,
    '2310': -450,
    '1010': -2600,
    '8300': 325,
  })

  // Approved in a window that still shows the draft, it isn't a payment that is taken back.
  const seen = { from: 'draft', net_total: 9100 }
  await expect(move(draft.id, 'approved', seen)).rejects.toThrow('changed this pay run')
  await move(draft.id, 'approved', { from: 'paid', reason: 'Returned by the bank' })
  await move(draft.id, 'draft')
  expect(await posted()).toEqual({})
  await move(draft.id, 'approved')
  await move(draft.id, 'paid', { bank_account_id: bank, exchange_rate: 4 })
  expect(await posted()).toEqual({ '6100': 2500, '6110': 225, '2310': -450, '1010': -2275 })
})

it('takes leave off again for whoever works a draft out without seeing salaries', async () => {
  const draft = await run('SA', '2024-02', { 'hr-x': facts(2800, { unpaid_days: 7 }) })
  const { data: lines } = await c.owner.client
    .from('ledgra_pay_run_lines')
    .select()
    .eq('pay_run_id', draft.id)
  const leave = { start_date: '2024-02-01', end_date: '2024-02-07', days: 7, unpaid: true }
  connect(c.owner.client)
  const again = async (days: number) => {
    await workOutAgain({ ...draft, lines } as unknown as WholePayRun, {
      employees: [{ id: 'hr-x', name: 'X', salary: null, hourly_rate: null } as PayrollEmployee],
      leave: [{ ...leave, employee_id: 'hr-x', end_date: `2024-02-${days}`, days }],
      tables: [],
      earlier: {},
    })
    const { data } = await c.owner.client.from('ledgra_pay_runs').select().eq('id', draft.id)
    return data![0]!.gross_total
  }
  // Seven days are more than the leave that shows, such as those after a last day that few know of yet.
  const seen = { ...draft, lines } as unknown as WholePayRun
  const x = { id: 'hr-x', name: 'X', salary: null, hourly_rate: null } as PayrollEmployee
  const basis = { employees: [x], leave: [], tables: [], earlier: {} }
  expect(draftChanges(seen, basis)[0]).not.toHaveProperty('unpaid_days')
  expect([draft.gross_total, await again(14)]).toEqual([2100, 1400])
  // A window that still shows the lines from before replaces none.
  await expect(again(21)).rejects.toThrow('changed this pay run')
})

it('posts what is paid back to people beside their pay, and withholds nothing of it', async () => {
  const people = { a: facts(1000, { untaxed_pay: 80 }), b: facts(500) }
  const { id, ...draft } = await run('SA', '2025-03', people, { exchange_rate: 1 })
  expect(draft).toMatchObject({ gross_total: 1500, withheld_total: 135, net_total: 1445 })
  await move(id, 'approved')
  expect(await posted()).toEqual({ '6100': 1580, '6110': 135, '2310': -1715 })
})

it('settles pay where it is owed, though the company has chosen another account since', async () => {
  const approved = await run('AE', '2025-01', { a: facts(1000) }, { exchange_rate: 1 })
  await move(approved.id, 'approved')
  const net_pay = await c.add('ledgra_accounts', {
    code: '2399',
    name: 'Net pay owed',
    account_type: 'liability',
  })
  const choose = (default_accounts: object | null) =>
    c.call('ledgra_merge_settings', { p_company_id: c.companyId, p_patch: { default_accounts } })
  await choose({ net_pay })
  await move(approved.id, 'paid', { bank_account_id: bank, exchange_rate: 1 })
  await choose(null)
  expect(await posted()).toEqual({ '6100': 1000, '1010': -1000 })
})

it('pays nobody twice for the same days, also once HR knows them', async () => {
  const ada = await c.add('ledgra_employees', { name: 'Ada', email: 'Ada@x.com' })
  const first = await run('US', '2026-03', { [ada]: facts(1000) })
  await expect(run('US', '2026-03', { [ada]: facts(1000) })).rejects.toThrow(
    `in pay run ${first.run_number}`,
  )
  const shouted = run('US', '2026-03', { [` ${ada.toUpperCase()}`]: facts(1000) })
  await expect(shouted).rejects.toThrow(`in pay run ${first.run_number}`)
  await run('US', '2026-04', { [ada]: facts(1000) })

  const [{ id }] = (await c.sql<{ id: string }>(
    `insert into crewden_employees (workspace_id, first_name, last_name, email, salary)
     select workspace_id, 'Ada', 'Lee', 'ada@x.com', 900 from ledgra_companies where id = $1 returning id`,
    [c.companyId],
  )) as [{ id: string }]
  const taken = `in pay run ${first.run_number} for this period already`
  await expect(run('US', '2026-03', { [`hr-${id}`]: facts(900) })).rejects.toThrow(taken)
  const both = { [`hr-${id}`]: facts(900), [ada]: facts(1000) }
  await expect(run('US', '2026-06', both)).rejects.toThrow('twice')
  // What was agreed once is paid once, whatever a window still proposes.
  const [bonus] = await c.sql<{ id: string }>(
    `insert into crewden_payroll_adjustments (workspace_id, employee_id, amount, status)
     select workspace_id, id, 50, 'approved' from crewden_employees where id = $1 returning id`,
    [id],
  )
  const withBonus = { ...facts(900, { bonus: 50 }), adjustment_ids: [bonus!.id] }
  const { id: september, run_number } = await run('US', '2026-09', { [`hr-${id}`]: withBonus })
  const again = run('US', '2026-10', { [`hr-${id}`]: withBonus })
  await expect(again).rejects.toThrow(
    `agreed on top for Person hr-${id} is in pay run ${run_number}`,
  )
  // From then on its record says what was paid.
  await move(september, 'approved')
  const paid = c.owner.client.from('crewden_payroll_adjustments')
  const change = async (values: { amount?: number; notes?: string }) =>
    (await paid.update(values).eq('id', bonus!.id)).error?.code
  expect([await change({ amount: 90 }), await change({ notes: 'Well done' })]).toEqual([
    'PT409',
    undefined,
  ])
  expect((await paid.delete().eq('id', bonus!.id)).error?.code).toBe('PT409')
  // Nor by another company of the workspace, which has the same people from HR.
  const [sister] = await c.sql<{ id: string }>(
    `insert into ledgra_companies (workspace_id, name, created_by)
     select workspace_id, 'Southwind', $2 from ledgra_companies where id = $1 returning id`,
    [c.companyId, c.owner.id],
  )
  const there = run('US', '2026-03', { [`hr-${id}`]: facts(900) }, {}, sister!.id)
  await expect(there).rejects.toThrow('a pay run of another company')
})

it('lets a draft follow what was agreed on top, but not what was typed, and pays nothing that was withdrawn', async () => {
  const ids = (
    await c.sql<{ id: string }>(
      `with people as (
         insert into crewden_employees (workspace_id, first_name, last_name, salary, salary_currency, hire_date)
         select workspace_id, first_name, 'Raised', 1000, 'AED', '2020-01-01' from ledgra_companies, unnest('{Gil,Hal}'::text[]) first_name
         where id = $1 returning *)
       insert into crewden_payroll_adjustments (workspace_id, employee_id, calculation_method, amount, percentage, status, effective_date)
       select workspace_id, id, 'percentage', 0, 10, 'approved', '2026-11-01' from people order by first_name returning employee_id as id`,
      [c.companyId],
    )
  ).map(({ id }) => id)
  const employees = async () => {
    const hr = (await c.call('ledgra_hr_people', { p_company_id: c.companyId })) as never
    return mergeEmployees(c.companyId, hr, []).filter((one) => ids.includes(one.crewden_id!))
  }
  const plan = async (month: string) => {
    const period = { pay_period_start: `${month}-01`, pay_period_end: `${month}-30` }
    const rest = { country: 'AE', pay_frequency: 'monthly', payment_date: `${month}-28` } as const
    const known = { home: 'AE', leave: [], tables: [], paid: {}, earlier: {} } as const
    const planned = { employees: await employees(), period: { ...period, ...rest }, ...known }
    return { period: planned.period, lines: planPayRun(planned).lines }
  }
  const bonuses = (lines: readonly { employee_name: string; bonus: number }[]) =>
    Object.fromEntries(lines.map((line) => [line.employee_name, line.bonus]))
  const { period, lines: p_lines } = await plan('2026-11')
  expect(bonuses(p_lines)).toEqual({ 'Gil Raised': 100, 'Hal Raised': 100 })
  const p_run = { ...period, currency: 'AED' }
  const draft = await c.call('ledgra_save_pay_run', { p_company_id: c.companyId, p_run, p_lines })
  const linesOf = async () =>
    (await c.owner.client.from('ledgra_pay_run_lines').select().eq('pay_run_id', draft.id)).data!

  await c.sql('update crewden_salaries set salary = 2000 where employee_id = any ($1)', [ids])
  const hal = (await linesOf()).find((line) => line.employee_name === 'Hal Raised')!
  const typed = workOutLine({ ...hal, bonus: 70 }, period, [])
  const set_by_hand = ['bonus']
  await c.call('ledgra_save_pay_run_line', { p_line: { id: hal.id, ...typed, set_by_hand } })
  connect(c.owner.client)
  const again = async () => {
    const { data: run } = await c.owner.client.from('ledgra_pay_runs').select().eq('id', draft.id)
    await workOutAgain({ ...run![0], lines: await linesOf() } as unknown as WholePayRun, {
      ...{ employees: await employees(), leave: [], tables: [], earlier: {} },
    })
  }
  await again()
  expect(bonuses(await linesOf())).toEqual({ 'Gil Raised': 200, 'Hal Raised': 70 })
  // What the draft has is proposed to no other pay run.
  expect(bonuses((await plan('2026-12')).lines)).toEqual({ 'Gil Raised': 0, 'Hal Raised': 0 })

  const reject = `update crewden_payroll_adjustments set status = 'rejected' where employee_id = any ($1)`
  await c.sql(reject, [ids])
  const approve = () => move(draft.id, 'approved', { exchange_rate: 4 })
  await expect(approve()).rejects.toThrow('no longer holds')
  await again()
  expect(bonuses(await linesOf())).toEqual({ 'Gil Raised': 0, 'Hal Raised': 70 })
  await approve()

  // A raise from the middle of November comes to light: half of 1,000 is settled with December, once.
  await c.sql(
    `insert into crewden_salaries (workspace_id, employee_id, from_day, salary, currency)
     select workspace_id, id, '2026-11-16', 3000, 'AED' from crewden_employees where id = any ($1)`,
    [ids],
  )
  const { data: approved } = await c.owner.client
    .from('ledgra_pay_runs')
    .select()
    .eq('id', draft.id)
    .single()
  const unsettled = async () =>
    unsettledPay(
      { ...approved!, lines: await linesOf() },
      { employees: await employees(), leave: [] },
      await settledSince(draft.id, true).queryFn!({} as never),
    )
  const changes = await unsettled()
  expect(changes.map(({ amount }) => amount)).toEqual([500, 500])
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies where id = $1',
    [c.companyId],
  )
  await settleWithNext(company!.workspace_id, approved!, changes)
  expect(await unsettled()).toEqual([])
  expect(bonuses((await plan('2026-12')).lines)).toEqual({ 'Gil Raised': 500, 'Hal Raised': 500 })
  // As a draft it has the raise by itself.
  await move(draft.id, 'draft')
  expect(bonuses((await plan('2026-12')).lines)).toEqual({ 'Gil Raised': 0, 'Hal Raised': 0 })
})

it('knows what the year brought so far, and makes one form of it for whom HR took over', async () => {
  const eli = await c.add('ledgra_employees', { name: 'Eli' })
  const paid = async (month: string, who: string, date = `${month}-28`) => {
    const { id } = await run('AE', month, { [who]: facts(1200) }, { exchange_rate: 1 })
    await move(id, 'approved')
    await move(id, 'paid', { bank_account_id: bank, exchange_rate: 1, date })
  }
  await paid('2023-11', eli)
  await paid('2023-12', eli)
  const [{ id }] = (await c.sql<{ id: string }>(
    `insert into crewden_employees (workspace_id, first_name, last_name) select workspace_id, 'Eli', 'Ray' from ledgra_companies where id = $1 returning id`,
    [c.companyId],
  )) as [{ id: string }]
  await c.sql('update ledgra_employees set crewden_id = $2 where id = $1', [eli, id])
  await paid('2023-10', `hr-${id}`)
  // Planned for one year and paid in the next, or the other way round, it belongs where it was paid.
  await paid('2022-12', eli, '2023-01-02')
  await paid('2024-01', eli, '2023-12-29')

  const year = {
    p_company_id: c.companyId,
    p_country: 'AE',
    p_from: '2023-01-01',
    p_to: '2023-12-31',
  }
  expect(await c.call('ledgra_pay_sums', year)).toMatchObject([
    { employee_id: `hr-${id}`, payslips: 5, gross_pay: 6000 },
  ])
  const earlier = await c.call('ledgra_earlier_pays', { ...year, p_before: '2023-12-01' })
  const slip = { gross_pay: 1200, federal_tax: 0 }
  expect(earlier).toMatchObject({ [eli]: { ...slip, gross_pay: 2400 }, [`hr-${id}`]: slip })
  const person = {
    ...{ id: `hr-${id}`, details_id: eli, national_id: null },
    ...{ hire_date: null, termination_date: null },
  }
  const december = { country: 'AE', pay_period_start: '2023-12-01' }
  const known = taxFactsOf(person.id, person, december, earlier as unknown as EarlierPays)
  expect(known.earlier).toMatchObject({ gross_pay: 3600 })
  expect(known.earlier!.share_of_year).toBeCloseTo(1 / 4)
})

it('makes files for the bank and payslips of what was approved, never of what a window still shows', async () => {
  const { id } = await run('AE', '2025-02', { a: facts(1000) }, { exchange_rate: 1 })
  const { client } = c.owner
  const ofRun = { company_id: c.companyId, pay_run_id: id }
  const file = async (more = {}) => {
    const made = { format: 'ACH', file_content: '', total_amount: 1000, record_count: 1 }
    const row = { ...ofRun, ...made, file_name: 'payroll-ACH-2025-02-28.ach', ...more }
    return (await client.from('ledgra_bank_files').insert(row)).error?.code
  }
  const { data: line } = await client
    .from('ledgra_pay_run_lines')
    .select()
    .eq('pay_run_id', id)
    .single()
  const slip = async (employee_id: string) => {
    const row = { ...ofRun, pay_run_line_id: line!.id, employee_id, pdf_data: '' }
    return (await client.from('ledgra_payslips').insert(row)).error?.code
  }
  expect([await file(), await slip('a')]).toEqual(['PT409', 'PT409'])
  await move(id, 'approved')
  expect([await file(), await slip('a')]).toEqual([undefined, undefined])
  expect([await file({ total_amount: 900 }), await slip('b')]).toEqual(['PT409', 'PT409'])
  expect(await file({ file_name: 'payroll.bat' })).toBe('23514')
})

it('refuses a country whose taxes it does not know, figures that do not add up, and pay below zero', async () => {
  await expect(run('US', '2026-08', { a: facts(1) }, { country: 'DE' })).rejects.toThrow('taxed')
  const line = { employee_id: 'a', employee_name: 'Ida', gross_pay: 100, net_pay: 99.99 }
  const p_run = {
    country: 'AE',
    currency: 'AED',
    pay_period_start: '2026-08-01',
    pay_period_end: '2026-08-31',
    payment_date: '2026-08-31',
  }
  const save = (p_lines: object[]) =>
    c.call('ledgra_save_pay_run', { p_company_id: c.companyId, p_run, p_lines })
  await expect(save([line])).rejects.toThrow('The figures of Ida don')
  const below = await save([{ ...line, other_deductions: 150, net_pay: -50 }])
  await expect(move(below.id, 'approved')).rejects.toThrow('More is taken off the pay of Ida')
})

it('shows pay to nobody else, and logs no account number but that it changed', async () => {
  const id = await c.add('ledgra_employees', { name: 'Bo', bank_iban: 'SECRET-1' })
  await c.owner.client.from('ledgra_employees').update({ bank_iban: 'SECRET-3' }).eq('id', id)
  await c.owner.client
    .from('ledgra_employees')
    .update({ bank_iban: 'SECRET-2', role: 'Chef' })
    .eq('id', id)
  const [{ log }] = (await c.sql<{ log: string }>(
    'select jsonb_agg(l)::text as log from ledgra_audit_log l',
  )) as [{ log: string }]
  expect(log).toContain('Chef')
  expect(log.match(/"changed": \["bank_iban"\]/g)).toHaveLength(2)
  expect(log).not.toContain('SECRET')
  for (const table of ['ledgra_employees', 'ledgra_pay_runs', 'ledgra_pay_run_lines'] as const) {
    expect((await clerk.client.from(table).select()).data).toEqual([])
  }
  const { error } = await clerk.client.rpc('ledgra_hr_people', { p_company_id: c.companyId })
  expect(error?.code).toBe('42501')
  // A refusal doesn't tell who is on leave either.
  const leave = { employee_id: id, unpaid: true, days: 1, start_date: '2026-08-03' }
  const absence = { company_id: c.companyId, ...leave, end_date: '2026-08-03' }
  const record = async ({ client }: TestUser) =>
    (await client.from('ledgra_leave_records').insert(absence)).error?.code
  expect(await record(c.owner)).toBeUndefined()
  expect([await record(c.owner), await record(clerk)]).toEqual(['23514', '42501'])
})

it('keeps what HR pays from editors, also in a company that they set up themselves', async () => {
  const [{ workspace_id }] = (await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies where id = $1',
    [c.companyId],
  )) as [{ workspace_id: string }]
  const person = { workspace_id, first_name: 'Eve', last_name: 'Moss' }
  const people = ({ client }: TestUser) => client.from('crewden_employees')
  const { data: eve } = await people(c.owner)
    .insert({ ...person, job_title: 'Cook', salary: 4000, notes: 'Wants more' })
    .select('id')
    .single()

  expect((await people(clerk).select('salary')).error?.code).toBe('42501')
  expect((await people(clerk).select('id').gt('salary', 3999)).error?.code).toBe('42501')
  expect((await people(clerk).insert({ ...person, salary: 1 })).error?.code).toBe('42501')
  // People are HR's: nobody else finds them to change, nor whom payroll takes someone for.
  for (const change of [{ salary: 9000 }, { notes: 'Gone' }, { email: clerk.email }]) {
    const { data } = await people(clerk).update(change).eq('id', eve!.id).select('id')
    expect(data).toEqual([])
  }
  expect((await people(clerk).delete().eq('id', eve!.id).select('id')).data).toEqual([])
  expect((await people(c.owner).select('id').eq('id', eve!.id)).data).toHaveLength(1)

  const paid = async (who: TestUser, p_company_id: string) => {
    const { data } = await who.client.rpc('ledgra_hr_people', { p_company_id })
    return (data as { id: string; salary: number; notes: string }[]).find(
      ({ id }) => id === eve!.id,
    )
  }
  const company = { workspace_id, name: 'Side door' }
  const { data: own } = await clerk.client
    .from('ledgra_companies')
    .insert(company)
    .select()
    .single()
  // Nor learn there who leaves before it is known.
  const [{ last_day }] = (await c.sql<{ last_day: string }>(
    `update crewden_employees set termination_date = current_date + 9, leaves_as = 'resigned'
     where id = $1 returning termination_date::text as last_day`,
    [eve!.id],
  )) as [{ last_day: string }]
  const hidden = { job_title: 'Cook', salary: null, notes: null, termination_date: null }
  const shown = { salary: 4000, notes: 'Wants more', termination_date: last_day }
  expect(await paid(clerk, own!.id)).toMatchObject(hidden)
  expect(await paid(c.owner, own!.id)).toMatchObject(shown)
  // Nor pay them there, which would keep everyone else from doing so.
  const details = { company_id: own!.id, name: 'Eve', crewden_id: eve!.id }
  const { data: alias } = await clerk.client
    .from('ledgra_employees')
    .insert(details)
    .select('id')
    .single()
    .throwOnError()
  for (const employee_id of [`hr-${eve!.id}`, alias!.id]) {
    const p_run = { country: 'AE', currency: 'AED', payment_date: '2026-07-28' }
    const july = { pay_period_start: '2026-07-01', pay_period_end: '2026-07-28' }
    const { error } = await clerk.client.rpc('ledgra_save_pay_run', {
      p_company_id: own!.id,
      p_run: { ...p_run, ...july },
      p_lines: [{ employee_id, employee_name: 'Eve', gross_pay: 1, net_pay: 1 }],
    })
    expect(error?.code).toBe('42501')
  }
  // Nor can they vouch for somebody else.
  const aide = await c.backend.user('aide')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role) values ($1, $2, 'viewer')`,
    [workspace_id, aide.id],
  )
  const member = { email: aide.email, role: 'ledgra_admin' }
  await clerk.client.from('ledgra_members').insert({ company_id: own!.id, ...member })
  expect(await paid(aide, own!.id)).toMatchObject(hidden)

  // Nor widen the role that an admin gave to someone.
  const guide = await c.backend.user('guide')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role) values ($1, $2, 'viewer')`,
    [workspace_id, guide.id],
  )
  const roles = clerk.client.from('ledgra_roles')
  const own_role = { company_id: own!.id, name: 'Guide' }
  const { data: role } = await roles.insert(own_role).select().single()
  const { error } = await c.owner.client
    .from('ledgra_members')
    .insert({ company_id: own!.id, email: guide.email, role_id: role!.id })
  expect(error).toBeNull()
  await roles.update({ permissions: { payroll: ['view'] } }).eq('id', role!.id)
  expect(await paid(guide, own!.id)).toMatchObject(hidden)

  // A role that names pay opens it, from whoever has it from an admin, and only while it lasts.
  await c.add('ledgra_members', member)
  expect(await paid(aide, c.companyId)).toMatchObject(shown)
  const clerkRole = { email: clerk.email, role_id: await c.add('ledgra_roles', hrRole) }
  await aide.client.from('ledgra_members').insert({ company_id: c.companyId, ...clerkRole })
  expect(await paid(clerk, c.companyId)).toMatchObject(shown)
  await clerk.client
    .from('ledgra_employees')
    .insert({ company_id: c.companyId, name: 'Kim', salary: 1 })
  const logged = async () =>
    (
      await clerk.client
        .from('ledgra_audit_log')
        .select()
        .match({ company_id: c.companyId, area: 'payroll' })
    ).data!.length
  expect(await logged()).toBeGreaterThan(0)
  await c.owner.client
    .from('ledgra_members')
    .delete()
    .eq('email', clerk.email)
    .eq('company_id', c.companyId)
  expect(await logged()).toBe(0)
})

it('lets only those who pay send the pay of somebody to another account', async () => {
  const entry = await c.backend.user('entry')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role) select workspace_id, $2, 'viewer' from ledgra_companies where id = $1`,
    [c.companyId, entry.id],
  )
  const role_id = await c.add('ledgra_roles', { ...hrRole, name: 'Entry' })
  await c.add('ledgra_members', { email: entry.email, role_id })
  const people = await c.sql<{ id: string }>(
    `insert into crewden_employees (workspace_id, first_name, last_name, email)
     select workspace_id, person, 'Fox', person || '@fox.com' from ledgra_companies, unnest('{Ivo,Jo}'::text[]) person
     where id = $1 order by person returning id`,
    [c.companyId],
  )
  const [ivo, jo] = people.map(({ id }) => id)
  const tied = await c.add('ledgra_employees', { name: 'Ivo', crewden_id: ivo, bank_iban: 'IVO' })
  await c.add('ledgra_employees', { name: 'Jo', email: 'jo@fox.com', bank_iban: 'JO' })
  const details = entry.client.from('ledgra_employees')
  const add = { company_id: c.companyId, name: 'Own', bank_iban: 'OWN' }
  const own = await details.insert(add).select('id').single().throwOnError()
  const attempts = [
    details.update({ bank_iban: 'OWN' }).eq('id', tied),
    // Out of the way, so that there is room for another.
    details.update({ crewden_id: null }).eq('id', tied),
    details.delete().eq('id', tied),
    details.insert({ ...add, crewden_id: jo! }),
    details.insert({ ...add, email: ' JO@fox.com' }),
    details.update({ crewden_id: jo! }).eq('id', own.data!.id),
    details.update({ email: 'jo@fox.com' }).eq('id', own.data!.id),
  ]
  const answers = await Promise.all(attempts)
  expect(answers.map(({ error }) => error?.code)).toEqual(attempts.map(() => '42501'))
  // What else they look after stays theirs to change.
  await details.update({ national_id: '7', name: 'Ivo Fox' }).eq('id', tied).throwOnError()
})

it('does nothing with a pay run until the last of its payslips has come', async () => {
  const draft = await run('AE', '2027-09', { u: facts(1000) }, { lines_missing: 2 })
  await expect(move(draft.id, 'approved')).rejects.toThrow('Not all payslips')
  const line = (employee_id: string) => ({
    employee_id,
    employee_name: employee_id,
    base_salary: 500,
    gross_pay: 500,
    net_pay: 500,
  })
  const add = (...people: string[]) =>
    c.call('ledgra_add_pay_run_lines', { p_id: draft.id, p_lines: people.map(line) })
  await expect(add('v', 'w', 'x')).rejects.toThrow('awaits 2 payslips')
  // Whoever comes twice is noticed, whichever call they are in.
  await expect(add('v', 'u')).rejects.toThrow('u is in this pay run twice')
  expect(await add('v', 'w')).toMatchObject({ employee_count: 3, gross_total: 2000 })
  await expect(add('x')).rejects.toThrow('has all its payslips')
  const rows = await c.sql(
    'select employee_id from ledgra_pay_run_lines where pay_run_id = $1 order by position',
    [draft.id],
  )
  expect(rows.map(({ employee_id }) => employee_id)).toEqual(['u', 'v', 'w'])
})

it('lets nobody approve the pay that they wrote, while somebody else may', async () => {
  const permissions = { payroll: ['view', 'edit', 'approve', 'post'] }
  const role_id = await c.add('ledgra_roles', { name: 'Payroll', permissions })
  await c.add('ledgra_members', { email: clerk.email, role_id })
  const { id } = await run('US', '2031-01', { z: facts(4000) })
  // Who changed one line of a colleague's pay run wrote it too.
  const [line] = await c.sql('select id from ledgra_pay_run_lines where pay_run_id = $1', [id])
  const raise = { p_line: { ...line, benefits: 500 } }
  await clerk.client.rpc('ledgra_save_pay_run_line', raise).throwOnError()
  const chief = await c.backend.user('chief')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, $2, 'admin' from ledgra_companies where id = $1`,
    [c.companyId, chief.id],
  )
  const approve = async ({ client }: TestUser) =>
    (await client.rpc('ledgra_move_pay_run', { p_id: id, p_status: 'approved' })).error?.message
  expect(await approve(clerk)).toMatch('Nobody approves their own pay runs')
  expect(await approve(c.owner)).toMatch('Nobody approves their own pay runs')
  expect(await approve(chief)).toBeUndefined()
  // Whoever only knows the rate at which it is booked wrote nothing of it.
  const abroad = await run('AE', '2031-02', { z: facts(4000) })
  const priced = { p_id: abroad.id, p_status: 'approved', p_details: { exchange_rate: 4 } }
  await chief.client.rpc('ledgra_move_pay_run', priced).throwOnError()
  const { data } = await chief.client.from('ledgra_pay_runs').select().eq('id', abroad.id)
  expect(data).toMatchObject([{ exchange_rate: 4, written_by: [c.owner.id] }])
})

it('gives each day to one leave, and takes sick days off a holiday', async () => {
  const employee_id = await c.add('ledgra_employees', { name: 'Mia' })
  const holiday = { start_date: '2026-08-03', end_date: '2026-08-14', days: 10, unpaid: false }
  const save = (...p_leave: object[]) =>
    c.call('ledgra_save_leave', { p_company_id: c.companyId, p_leave })
  const recorded = () =>
    c.sql<{ id: string; days: number }>(
      `select id, start_date::text, end_date::text, days::float from ledgra_leave_records
       where employee_id = $1 order by start_date`,
      [employee_id],
    )
  await save({ employee_id, ...holiday })
  await expect(save({ employee_id, ...holiday })).rejects.toThrow('is recorded already')
  const [first] = await recorded()
  const ill = { start_date: '2026-08-05', end_date: '2026-08-07', days: 3, unpaid: false }
  await save(
    { id: first!.id, end_date: '2026-08-04', days: 2 },
    { employee_id, ...holiday, start_date: '2026-08-08', days: 5 },
    { employee_id, ...ill },
  )
  expect((await recorded()).map(({ days }) => days)).toEqual([2, 3, 5])
  // Whoever sees no pay writes none of it.
  const colleague = await c.backend.user('colleague')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, $2, 'editor' from ledgra_companies where id = $1`,
    [c.companyId, colleague.id],
  )
  const { error } = await colleague.client.rpc('ledgra_save_leave', {
    p_company_id: c.companyId,
    p_leave: [{ id: first!.id, days: 0 }],
  })
  expect(error?.code).toBe('42501')
})
