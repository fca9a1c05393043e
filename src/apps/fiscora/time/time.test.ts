import { afterAll, beforeAll, expect, it } from 'vitest'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let ben: TestUser
let mia: TestUser
let project: string

const ownHours = (who: TestUser) => who.client.from('ledgra_time_entries')
const log = async (who: TestUser, entry: object) =>
  (
    await ownHours(who)
      .insert({
        company_id: c.companyId,
        project_id: project,
        date: '2027-01-04',
        hours: 1,
        rate: 50,
        ...entry,
      })
      .select()
      .single()
  ).data!
const submit = (who: TestUser, p_start = '2027-01-04', p_end = '2027-01-10') =>
  who.client.rpc('ledgra_submit_timesheet', { p_company_id: c.companyId, p_start, p_end })
const decide = (who: TestUser, p_id: string, p_status = 'approved') =>
  who.client.rpc('ledgra_decide_timesheet', { p_id, p_status })
const figures = async () =>
  (
    (await c.call('ledgra_project_figures', { p_company_id: c.companyId })) as unknown as Record<
      string,
      object
    >
  )[project]

beforeAll(async () => {
  c = await openTestCompany()
  ben = await c.backend.user('ben')
  mia = await c.backend.user('mia')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, u.id, u.role from ledgra_companies, (values ($2::uuid, 'editor'), ($3::uuid, 'viewer')) u (id, role)
     where ledgra_companies.id = $1`,
    [c.companyId, ben.id, mia.id],
  )
  await c.add('ledgra_tax_rates', { name: 'VAT', rate: 10, is_default: true })
  const contact_id = await c.add('ledgra_contacts', { name: 'Harbor' })
  project = await c.add('ledgra_projects', { name: 'Atrium', contact_id, budget: 1000 })
})
afterAll(() => c.backend.close())

it('keeps one timer for each person and logs what it ran, however the clocks stand', async () => {
  const start = (who = ben) =>
    who.client.rpc('ledgra_start_timer', { p_project_id: project, p_rate: 40 })
  // Two windows at once.
  const started = await Promise.all([start(), start()])
  expect(started.map(({ error }) => error?.message).sort()).toEqual([
    'A timer is already running. Stop it first.',
    undefined,
  ])
  const { id } = started.find(({ data }) => data?.id)!.data!
  const stop = (p_hours?: number) =>
    ben.client.rpc('ledgra_stop_timer', { p_id: id, ...(p_hours !== undefined && { p_hours }) })
  const ranFor = (length: string) =>
    c.sql('update ledgra_time_entries set timer_started_at = now() - $2::interval where id = $1', [
      id,
      length,
    ])

  await ranFor('61 hours')
  expect((await stop()).error?.message).toContain('more than a day')
  expect((await stop(25)).error?.message).toBe('Hours per entry cannot exceed 24')
  await ranFor('90 minutes')
  expect((await stop()).data).toMatchObject([{ hours: 1.5, timer_started_at: null }])
  expect((await stop()).data).toEqual([])
  await ownHours(ben).delete().eq('id', id)
  // Someone who may only look starts none.
  expect((await start(mia)).error?.code).toBe('42501')
})

it('takes a week to approval by someone else, and only then to one invoice', async () => {
  const monday = await log(ben, { hours: 6 })
  const sunday = await log(ben, { date: '2027-01-10', hours: 1.5, rate: 60 })
  await log(ben, { date: '2027-01-11', hours: 8 })
  await ben.client.rpc('ledgra_start_timer', { p_project_id: project, p_date: '2027-01-05' })

  // No page could show when this one begins.
  expect((await submit(ben, '-infinity')).error?.code).toBe('23514')
  const sheet = (await submit(ben)).data!
  expect(sheet).toMatchObject({ status: 'pending', total_hours: 7.5, user_id: ben.id })
  expect((await submit(ben)).error?.message).toBe('No unsubmitted time entries in this period')
  const change = await ownHours(ben).update({ hours: 7 }).eq('id', monday.id)
  expect(change.error?.message).toBe('Cannot edit a time entry that is pending or approved')
  const removal = await ownHours(ben).delete().eq('id', monday.id)
  expect(removal.error?.message).toBe('Cannot delete a time entry that is pending or approved')

  // Neither a bookkeeper nor a viewer approves, and nobody writes the columns by hand.
  for (const who of [ben, mia]) expect((await decide(who, sheet.id)).error?.code).toBe('42501')
  const forged = await ownHours(ben).update({ approval_status: 'approved' }).eq('id', sunday.id)
  expect(forged.error?.code).toBe('42501')

  // Sent back, the hours can be changed and handed in again.
  expect((await decide(c.owner, sheet.id, 'rejected')).error).toBeNull()
  expect((await ownHours(ben).update({ hours: 7 }).eq('id', monday.id)).error).toBeNull()
  const again = (await submit(ben)).data!
  expect(again.total_hours).toBe(8.5)
  const bill = (p_entry_ids: string[]) =>
    c.owner.client.rpc('ledgra_bill_time', { p_project_id: project, p_entry_ids })
  const both = [monday.id, sunday.id]
  expect((await bill(both)).error?.message).toContain('billed or changed meanwhile')
  expect((await decide(c.owner, again.id)).error).toBeNull()
  expect((await decide(c.owner, again.id)).error?.message).toBe(
    'This timesheet was already approved.',
  )
  expect(await figures()).toMatchObject({ unbilled_hours: 8.5, unbilled_total: 440 })

  // Two windows bill at once: every hour stands on one invoice.
  const bills = await Promise.all([bill(both), bill(both)])
  expect(bills.filter(({ error }) => error)).toHaveLength(1)
  const invoice = bills.find(({ data }) => data)!.data as { id: string }
  expect(invoice).toMatchObject({ subtotal: 440, tax_total: 44 })
  expect(await figures()).toMatchObject({
    unbilled_hours: 0,
    invoiced_total: 0, // A draft has earned nothing yet.
    logged_hours: 16.5,
    labor_cost: 840,
  })
  expect((await ownHours(ben).delete().eq('id', monday.id)).error?.message).toBe(
    'Cannot delete an invoiced time entry',
  )
  await c.move('invoice', invoice.id, 'sent')
  expect(await figures()).toMatchObject({ invoiced_total: 440 })
  // What was billed on a paper that is void can be billed anew.
  await c.move('invoice', invoice.id, 'void')
  expect(await figures()).toMatchObject({ invoiced_total: 0, unbilled_total: 440 })
})

it('lets nobody approve their own hours, and a project member log them who may only look', async () => {
  await log(c.owner, { date: '2027-02-01' })
  const own = (await submit(c.owner, '2027-02-01', '2027-02-01')).data!
  expect((await decide(c.owner, own.id)).error?.message).toBe(
    'Someone else decides about your own timesheet.',
  )
  expect(await log(mia, {})).toBeNull()
  await c.add('ledgra_project_members', { project_id: project, user_id: mia.id })
  expect(await log(mia, {})).toMatchObject({ user_id: mia.id })
  expect(await log(mia, { user_id: ben.id })).toBeNull()
})

it('counts foreign expenses at their own rate and leaves out those that were rejected', async () => {
  const other = await c.add('ledgra_projects', { name: 'Pier' })
  for (const [amount, currency, rate, status] of [
    [100, 'USD', null, 'approved'],
    [90, 'EUR', 0.9, 'approved'],
    [500, 'USD', null, 'rejected'],
  ]) {
    await c.sql(
      `insert into ledgra_expenses (company_id, project_id, date, amount, currency, exchange_rate, status, description)
       values ($1, $2, '2027-01-05', $3, $4, $5, $6, 'Travel')`,
      [c.companyId, other, amount, currency, rate, status],
    )
  }
  const all = (await c.call('ledgra_project_figures', {
    p_company_id: c.companyId,
  })) as unknown as Record<string, object>
  expect(all[other]).toMatchObject({ expenses_total: 200 })
})

it('moves a project only along its statuses', async () => {
  const { client } = c.owner
  const id = await c.add('ledgra_projects', { name: 'Quay' })
  const move = async (status: string) =>
    (await client.from('ledgra_projects').update({ status }).eq('id', id)).error?.message
  expect(await move('completed')).toBeUndefined()
  expect(await move('on_hold')).toBe('Cannot move project from completed to on_hold')
  expect(await move('active')).toBeUndefined()
})

it('ends the timer of someone who leaves, so that they can start one elsewhere', async () => {
  const lee = await c.backend.user('lee')
  const place = [c.companyId, lee.id]
  const workspace = '(select workspace_id from ledgra_companies where id = $1)'
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role) values (${workspace}, $2, 'editor')`,
    place,
  )
  await lee.client.rpc('ledgra_start_timer', { p_project_id: project })
  const running = () => c.sql('select 1 from ledgra_time_entries where user_id = $1', [lee.id])
  expect(await running()).toHaveLength(1)
  await c.sql(
    `delete from workspace_members where workspace_id = ${workspace} and user_id = $2`,
    place,
  )
  expect(await running()).toEqual([])
})

it('keeps the hours of someone whose account ends, with their name', async () => {
  const kim = await c.backend.user('kim')
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, $2, 'editor' from ledgra_companies where id = $1`,
    [c.companyId, kim.id],
  )
  const { id } = await log(kim, { date: '2027-02-08', hours: 3 })
  await kim.client.rpc('ledgra_start_timer', { p_project_id: project })
  expect((await c.backend.service.auth.admin.deleteUser(kim.id)).error).toBeNull()

  const { data: kept } = await ownHours(c.owner).select('id').eq('user_id', kim.id)
  expect(kept).toEqual([{ id }])
  const names = c.owner.client.from('former_colleagues').select('name').eq('user_id', kim.id)
  expect((await names).data).toEqual([{ name: 'kim' }])
  // They were handed in, or nobody could approve and bill them.
  const sheets = c.owner.client.from('ledgra_timesheet_approvals').select()
  const { data: sheet } = await sheets.eq('user_id', kim.id).single()
  expect(sheet).toMatchObject({ status: 'pending', total_hours: 3, period_start: '2027-02-08' })
  expect((await decide(c.owner, sheet!.id)).error).toBeNull()
  const bill = { p_project_id: project, p_entry_ids: [id], p_by: 'person' }
  const { data: invoice } = await c.owner.client.rpc('ledgra_bill_time', bill)
  const lines = c.owner.client.from('ledgra_invoice_lines').select('description')
  expect((await lines.eq('invoice_id', (invoice as { id: string }).id)).data).toEqual([
    { description: 'Atrium: kim' },
  ])
})

it('bills hours again that were taken off a draft invoice', async () => {
  const days = ['2027-04-05', '2027-04-06', '2027-04-07']
  const ids: string[] = []
  for (const [at, date] of days.entries()) {
    ids.push((await log(ben, { date, hours: [4, 3, 2][at]! })).id)
  }
  await submit(ben, days[0]!, days[2]!)
  const sheets = c.owner.client.from('ledgra_timesheet_approvals').select('id')
  const { data: sheet } = await sheets.eq('period_start', days[0]!).single()
  await decide(c.owner, sheet!.id)
  const invoice = await c.call('ledgra_bill_time', { p_project_id: project, p_entry_ids: ids })
  const open = async () => {
    const { data } = await ownHours(ben).select('id').in('id', ids).is('invoice_id', null)
    return data!.map(({ id }) => ids.indexOf(id)).sort()
  }
  const { data: lines } = await c.owner.client
    .from('ledgra_invoice_lines')
    .select()
    .eq('invoice_id', invoice.id)
  const [line] = lines!
  const keep = (list: object[]) => c.save('invoice', { id: invoice.id }, list)
  // Of nine hours six stay, so the last two can be billed again; the third hour is a present.
  await keep([{ ...line, quantity: 6 }])
  expect(await open()).toEqual([2])
  await keep([{ description: 'A fixed price', quantity: 1, unit_price: 100 }])
  expect(await open()).toEqual([0, 1, 2])
})

it('keeps hours whose task is deleted, and lets a company go with all of them', async () => {
  const task_id = await c.add('ledgra_project_tasks', { project_id: project, name: 'Drawings' })
  const { id } = await log(ben, { date: '2027-03-01', task_id })
  await submit(ben, '2027-03-01', '2027-03-01')
  const tasks = c.owner.client.from('ledgra_project_tasks')
  expect((await tasks.delete().eq('id', task_id)).error).toBeNull()
  const { data: kept } = await ownHours(ben).select().eq('id', id).single()
  expect(kept).toMatchObject({ task_id: null, approval_status: 'pending' })
  const gone = { p_company_id: c.companyId, p_name: 'Northwind' }
  expect((await c.owner.client.rpc('ledgra_delete_company', gone)).error).toBeNull()
})
