/*
 * Fills a company of 5,000 people, starts the backend on it and measures two things as one HR
 * user. First some long pages are timed, once cold and then as a median. After that a December pay
 * run goes through its whole life, from reading salaries to paying, while a second loop keeps
 * asking for a small answer and notes its longest wait. The payroll steps depend on each other:
 * each works with the lines or the state of the run that the step before left.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createClient } from '@supabase/supabase-js'
import { sign } from 'hono/jwt'
import { migratedSnapshot } from '../../backend/engine/migratedSnapshot.ts'
import { openEngine } from '../../backend/engine/openEngine.ts'
import type { Database, Json } from '../../src/lib/database.generated.ts'
import { accountTemplates } from '../../src/lib/ledger/accountTemplates.ts'
import { type PayPeriod, workOutLine } from '../../src/lib/payroll/payLine.ts'
import type { HrEmployee } from '../../src/lib/payroll/people.ts'
import type { Figure } from '../bench.ts'
import { medianTime } from '../median.ts'
import { startProcess } from './parts/startProcess.ts'

const people = 5000
const secret = 'a secret for a bench, long enough to sign with'
/**
 * Gives fixed, valid UUIDs from one digit: '1' becomes 11111111-1111-4111-8111-111111111111.
 */
const [ann, workspace, company] = ['1', '2', '3'].map(
  (n) => `${n.repeat(8)}-1111-4111-8111-${n.repeat(12)}`,
) as [string, string, string]

/** A large employer: a year of timesheets for everyone, the doors that they opened, and the pay of eleven months. */
async function fillCompany(data: string) {
  await mkdir(data, { recursive: true })
  await writeFile(join(data, 'settings.env'), `SECRET=${secret}\n`)
  const engine = await openEngine({
    folder: join(data, 'database'),
    snapshot: await migratedSnapshot(),
    ownerLimit: Infinity,
  })
  await engine.asOwner(async (db) => {
    // After the replica setting, ordinary triggers and foreign key checks rest until the
    // transaction ends, so this SQL must keep the references right itself. It does so with ids
    // computed from names, such as md5('p7') for person 7 in every table. The 50 weeks give
    // 250,000 timesheets, and the eleven paid months 55,000 lines. December has no run yet, but
    // one in ten people has an approved adjustment of 100 for it.
    await db.exec(`
      insert into auth.users (id, email, email_confirmed_at) values ('${ann}', 'ann@example.com', now());
      insert into public.workspaces (id, name, created_by) values ('${workspace}', 'Northwind', '${ann}');
      insert into public.ledgra_companies (id, workspace_id, name, created_by) values ('${company}', '${workspace}', 'Northwind', '${ann}');
      set local session_replication_role = replica;
      insert into public.crewden_employees (id, workspace_id, first_name, last_name, email, job_title, salary, hire_date)
      select md5('p' || n)::uuid, '${workspace}', 'Person', 'Number ' || n, 'person' || n || '@example.com', 'Engineer', 3000 + n % 4000, '2020-01-01'
      from generate_series(1, ${people}) n;
      insert into public.crewden_salaries (workspace_id, employee_id, from_day, salary)
      select '${workspace}', id, hire_date, salary from public.crewden_employees;
      insert into public.ledgra_employees (company_id, name, crewden_id, country)
      select '${company}', last_name, id, 'AE' from public.crewden_employees;
      insert into public.crewden_payroll_adjustments (workspace_id, employee_id, amount, currency, effective_date, status)
      select '${workspace}', md5('p' || n)::uuid, 100, 'AED', '2026-12-01', 'approved' from generate_series(1, ${people}, 10) n;
      insert into public.crewden_timesheets (workspace_id, employee_id, week_start, total_hours, created_at)
      select '${workspace}', md5('p' || n)::uuid, date '2026-01-05' + 7 * week, 40, now() - (50 - week) * interval '7 days' + n * interval '1 second'
      from generate_series(1, ${people}) n, generate_series(0, 49) week;
      insert into public.ledgra_pay_runs (id, company_id, run_number, country, currency, pay_frequency, pay_period_start, pay_period_end, payment_date, status)
      select md5('r' || month)::uuid, '${company}', 'PAY-' || month, 'AE', 'AED', 'monthly', first, (first + interval '1 month - 1 day')::date, first + 27, 'paid'
      from generate_series(1, 11) month, lateral (select make_date(2026, month, 1) as first) m;
      insert into public.ledgra_pay_run_lines (company_id, pay_run_id, position, employee_id, employee_name, base_salary, gross_pay, net_pay)
      select '${company}', md5('r' || month)::uuid, n, 'hr-' || md5('p' || n)::uuid, 'Number ' || n, 3000, 3000, 3000
      from generate_series(1, 11) month, generate_series(1, ${people}) n`)
    // Each statement writes 500 people with 200 openings, 100,000 rows, and ten of them make a
    // million. Someone is denied whenever n + at is a multiple of 100, which happens twice per
    // person.
    for (let from = 1; from <= people; from += 500) {
      await db.exec(`insert into public.crewden_badge_access_logs (workspace_id, log_title, employee_id, employee_name, access_point, access_result, created_at)
        select '${workspace}', 'Main entrance', md5('p' || n)::uuid, 'Person Number ' || n, 'Door ' || n % 40,
          case when (n + at) % 100 = 0 then 'denied' else 'granted' end, now() - at * interval '12 hours' - n * interval '1 second'
        from generate_series(${from}, ${from + 499}) n, generate_series(1, 200) at`)
    }
  })
  // Gives the planner the true sizes of the tables before anything is timed.
  await engine.asOwner((db) => db.exec('analyze'))
  // The database folder must be free before the backend's process opens it.
  await engine.close()
}

/** How long HR of 5,000 people waits for its pages, and how long everybody else waits while they are paid. */
export default async function benchPeople(): Promise<Figure[]> {
  const data = await mkdtemp(join(tmpdir(), 'bench-'))
  await fillCompany(data)
  const { url, anonKey, stop } = await startProcess(data)
  // The filled user has no password, so a token signed with the secret from settings.env takes the
  // place of signing in.
  const claims = { sub: ann, role: 'authenticated', aud: 'authenticated' }
  const exp = Math.floor(Date.now() / 1000) + 3600
  const token = await sign({ ...claims, email: 'ann@example.com', exp }, secret, 'HS256')
  const client = createClient<Database>(url, anonKey, { accessToken: async () => token })
  const must = async <Data>(answer: PromiseLike<{ data: Data; error: unknown }>) => {
    const { data, error } = await answer
    if (error) throw error
    return data
  }
  // Returns a query that hasn't been sent yet, so a caller can still narrow it to one person. Many
  // rows can share a created_at, and the order by id keeps the choice of the first 200 steady.
  const newest = (table: 'crewden_badge_access_logs' | 'crewden_timesheets') =>
    client
      .from(table)
      .select()
      .eq('workspace_id', workspace)
      .order('created_at', { ascending: false })
      .order('id')
      .range(0, 199)
  const someone = client.from('crewden_employees').select('id').limit(1)
  const one = (await must(someone))![0]!.id
  const views: Record<string, () => PromiseLike<{ data: unknown; error: unknown }>> = {
    'the list of people': () => client.rpc('crewden_directory', { p_workspace_id: workspace }),
    'the badge log': () => newest('crewden_badge_access_logs'),
    'the badges of one person': () => newest('crewden_badge_access_logs').eq('employee_id', one),
    timesheets: () => newest('crewden_timesheets'),
  }
  const figures: Figure[] = []
  for (const [what, view] of Object.entries(views)) {
    // The first call is timed alone because it may have to read data from disk after the start;
    // mixed into the median it would go unseen.
    const began = performance.now()
    await must(view())
    const first = Math.round(performance.now() - began)
    const time = Math.round(await medianTime(() => must(view()), 9))
    const measured = `first after a start ${first} ms, then ${time} ms`
    figures.push({ what, measured, promised: 'at most 300 ms' })
  }

  // The order of the spreads matters: a template's own is_system wins over false, while company_id
  // is set last and can't be overridden.
  const chart = accountTemplates[0]!.accounts.map((each) => ({
    is_system: false,
    ...each,
    company_id: company,
  }))
  await must(client.from('ledgra_accounts').insert(chart))
  // The bank account needs the id of a ledger account, so the chart must be in place and contain
  // the code 1010.
  const accounts = await must(
    client.from('ledgra_accounts').select('id').match({ company_id: company, code: '1010' }),
  )
  const account = { company_id: company, account_name: 'Bank', account_id: accounts![0]!.id }
  const bank = await must(client.from('ledgra_bank_accounts').insert(account).select().single())

  // What somebody else waits for a small answer meanwhile.
  let isOver = false
  let longest = 0
  // Starts at once and runs beside the steps, with one request after another. It shares longest
  // with step, which sets it back to 0. A wait counts for the step in which it ends.
  const others = (async () => {
    while (!isOver) {
      const began = performance.now()
      await must(client.from('workspaces').select('id'))
      longest = Math.max(longest, performance.now() - began)
    }
  })()
  // Runs one piece of work, notes how long it took and how long the other loop waited meanwhile,
  // and passes the result on. Steps must not overlap, since they share that one maximum.
  const step = async <Data>(what: string, work: () => Promise<Data>) => {
    longest = 0
    const began = performance.now()
    const done = await work()
    const time = Math.round(performance.now() - began)
    const measured = `others wait ${Math.round(longest)} ms, ${time} ms in all`
    figures.push({ what, measured, promised: 'others wait at most 200 ms' })
    return done
  }
  // December follows the eleven months already paid and matches the date of the approved
  // adjustments.
  const period: PayPeriod = {
    country: 'AE',
    pay_frequency: 'monthly',
    pay_period_start: '2026-12-01',
    pay_period_end: '2026-12-31',
    payment_date: '2026-12-28',
  }
  const facts = { unpaid_days: 0, overtime_pay: 0, untaxed_pay: 0, other_deductions: 0 }
  const known: HrEmployee[] = []
  // Reads page by page, with the last known id as the place to go on from. The first call has no
  // such id, and spreading undefined adds nothing. The loop counts on each answer bringing at
  // least one more person.
  await step('reading what everyone earns', async () => {
    while (known.length < people) {
      const after = known.at(-1)?.id
      const next = { p_company_id: company, ...(after && { p_after: after }) }
      known.push(...((await must(client.rpc('ledgra_hr_people', next))) as unknown as HrEmployee[]))
    }
  })
  // The prefix hr- is the same as in the filled lines. The bonus runs from 0 to 9 with the
  // position, so the lines differ. What workOutLine returns is spread last and would win over a
  // field of the same name above it.
  const lines = known.map((person, at) => ({
    employee_id: `hr-${person.id}`,
    employee_name: `${person.first_name} ${person.last_name}`,
    department: null,
    adjustment_ids: [],
    ...workOutLine(
      { ...facts, base_salary: Number(person.salary), bonus: at % 10, state_code: null },
      period,
      [],
    ),
  }))
  // Changes the type only; the value is passed on as it is.
  const json = (value: object) => value as Json
  type PayRun = Database['public']['Tables']['ledgra_pay_runs']['Row']
  type PayRunLine = Database['public']['Tables']['ledgra_pay_run_lines']['Row']
  /** As many payslips at a time as the page sends. */
  const inParts = async (all: readonly object[], send: (part: Json) => Promise<unknown>) => {
    // Waits for each part before the next is sent: 5,000 lines make ten calls of 500, and an empty
    // list makes none. The senders below rely on this, as they keep the newest state of the run
    // between parts.
    for (let at = 0; at < all.length; at += 500) await send(json(all.slice(at, at + 500)))
  }
  let run = {} as PayRun
  // The run is first saved without lines and says that 5,000 are missing, then the parts are
  // added. Each answer replaces run, so the later steps start from its newest state.
  await step('creating the pay run', async () => {
    const p_run = json({ ...period, currency: 'AED', exchange_rate: 4, lines_missing: people })
    const first = { p_company_id: company, p_run, p_lines: [] }
    run = (await must(client.rpc('ledgra_save_pay_run', first))) as unknown as PayRun
    await inParts(lines, async (p_lines) => {
      const saved = await must(client.rpc('ledgra_add_pay_run_lines', { p_id: run.id, p_lines }))
      run = saved as unknown as PayRun
    })
  })
  const rows: PayRunLine[] = []
  await step('reading it', async () => {
    // Five pages of 1,000. The order by position and id is the same for each page, so that none
    // skips or repeats a line.
    for (let from = 0; from < people; from += 1000) {
      const page = client.from('ledgra_pay_run_lines').select().eq('pay_run_id', run.id)
      rows.push(
        ...(await must(
          page
            .order('position')
            .order('id')
            .range(from, from + 999),
        ))!,
      )
    }
  })
  // Raises each bonus by 1 and works the line out again from its saved values. The id tells which
  // saved line the result belongs to.
  const raised = rows.map((row) => ({
    id: row.id,
    ...workOutLine({ ...row, bonus: row.bonus + 1 }, period, []),
  }))
  await step('working it out again', () =>
    inParts(raised, async (p_lines) => {
      // Sends along the updated_at that was last seen. It is taken from the answer to the part
      // before, so parts sent side by side would carry an outdated value.
      const change = { p_id: run.id, p_seen: run.updated_at, p_lines }
      const saved = await must(client.rpc('ledgra_change_pay_run_lines', change))
      run = saved as unknown as PayRun
    }),
  )
  // The total comes from the last answer of the step before, so it is the one after the raised
  // bonuses.
  await step('approving and paying it', async () =>
    must(
      client.rpc('crewden_process_pay_run', {
        p_id: run.id,
        p_net_total: run.net_total,
        p_bank_account_id: bank!.id,
      }),
    ),
  )
  // Must be set before the other loop is awaited, or that would never end. Awaiting it lets its
  // last request finish while the backend still runs, and throws if one of its requests failed.
  isOver = true
  await others
  await stop()
  await rm(data, { recursive: true })
  return figures
}
