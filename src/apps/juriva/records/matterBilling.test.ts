/*
 * Follows worked hours from a matter through its project in the books to invoices, payments and
 * credit notes, and compares what each side then says. The first test is about cents, invoice
 * lines, the matter's log and a changed client; the second about credits against payments and the
 * hourly rate of each matter. Both share one company, opened once and closed at the end, so what
 * the first test enters is still there when the second runs.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let company: TestCompany

beforeAll(async () => {
  company = await openTestCompany('EUR')
})
afterAll(() => company.backend.close())

it('says of a matter what its invoice says, to the cent, and logs what became of that', async () => {
  const { owner, companyId, sql, move, pay } = company
  const { client } = owner
  // `single()` fails unless exactly one row comes back, so the owner must see just one workspace
  // here.
  const { data: workspace } = await client.from('workspaces').select('id').single().throwOnError()
  const p_matter = { workspace_id: workspace.id, title: 'Lease' }
  const p_parties = [{ name: 'Umbra Ltd', role: 'client' }] as never
  const { data: matter } = await client.rpc('juriva_open_matter', { p_matter, p_parties })
  const opened = await client.rpc('juriva_open_project', { p_matter_id: matter!.id })
  const date = new Date().toISOString().slice(0, 10)
  // Chosen so that rounding shows: the products are 65.9967, 350.9415, 78.8634 and 521.144. Their
  // plain sum of 1016.9456 would round to 1016.95, while the sum of the rounded amounts is
  // 1016.94.
  const worked = [
    [0.33, 199.99],
    [1.17, 299.95],
    [0.42, 187.77],
    [2.08, 250.55],
  ].map(([hours, rate], n) => ({
    hours: hours!,
    rate: rate!,
    date,
    user_id: owner.id,
    description: ['Visit', 'Call', 'Letter', 'Hearing'][n]!,
  }))
  const { data: entries } = await client
    .from('ledgra_time_entries')
    .insert(worked.map((row) => ({ ...row, company_id: companyId, project_id: opened.data! })))
    .select('id')
    .throwOnError()
  // Asks anew at each call, for a range of one day, so the same question can be put before and
  // after billing.
  const figures = async () => {
    const days = { p_from: date, p_to: date }
    const { data } = await client.rpc('juriva_hours', { p_workspace_id: workspace.id, ...days })
    return data
  }
  // 66.00 + 350.94 + 78.86 + 521.14; rounded only at the end it would be a cent more.
  expect(await figures()).toMatchObject({ value: 1016.94, unbilled: 1016.94 })
  const billed = await client.rpc('ledgra_bill_time', {
    p_project_id: opened.data!,
    p_entry_ids: entries.map(({ id }) => id),
    p_by: 'work',
  })
  const invoice = billed.data as { id: string; subtotal: number; total: number }
  expect(invoice.subtotal).toBe(1016.94)
  // The lines are expected in the order Call, Hearing, Letter, Visit, though the entries went in
  // as Visit, Call, Letter, Hearing. Each line must lead back to exactly one entry, the one whose
  // description it bears.
  const { data: lines } = await client
    .from('ledgra_invoice_lines')
    .select('description, ledgra_time_entries(description)')
    .eq('invoice_id', invoice.id)
    .order('position')
  expect(lines).toEqual(
    ['Call', 'Hearing', 'Letter', 'Visit'].map((description) => ({
      description: expect.stringMatching(`Lease: ${description}$`),
      ledgra_time_entries: [{ description }],
    })),
  )
  // Billing moves the amount out of `unbilled` but leaves the value of the work as it was.
  expect(await figures()).toMatchObject({
    value: 1016.94,
    unbilled: 0,
    matters: [{ value: 1016.94 }],
  })

  await move('invoice', invoice.id, 'sent')
  await pay('invoice', invoice.id, { amount: 300, payment_date: date })
  // The rest is taken from the total and not from the subtotal, so the two payments cover the
  // invoice whatever was added to the subtotal.
  await pay('invoice', invoice.id, { amount: invoice.total - 300, payment_date: date })
  const log = await sql(
    `select event, details ->> 'message' as invoice from public.history where record_id = $1 order by id`,
    [matter!.id],
  )
  // The first row, from before the invoice was sent, is left out. Each of the two payments has to
  // leave a row of its own.
  expect(log.slice(1)).toEqual([
    { event: 'invoice_sent', invoice: 'INV-1001' },
    { event: 'payment_received', invoice: 'INV-1001' },
    { event: 'payment_received', invoice: 'INV-1001' },
  ])

  // The next invoice goes to whoever is the client by then.
  const { id } = matter!
  await client.from('juriva_matters').update({ title: 'Lease of a mill' }).eq('id', id)
  await client.from('juriva_parties').update({ name: 'Penumbra Ltd' }).eq('matter_id', id)
  await client.rpc('juriva_open_project', { p_matter_id: id }).throwOnError()
  const books = client.from('ledgra_projects').select('name, ledgra_contacts(name)')
  // The second call of `juriva_open_project` is expected to bring the project already there up to
  // date: it is looked up by the id from the first call, yet has the new title and the new client.
  expect((await books.eq('id', opened.data!).single()).data).toEqual({
    name: expect.stringMatching(/Lease of a mill$/),
    ledgra_contacts: { name: 'Penumbra Ltd' },
  })
})

it('tells what was credited from what was paid, and knows what an hour costs in each matter', async () => {
  const { owner, companyId, save, move, pay, useCredit, sql } = company
  const { client } = owner
  const { data: workspace } = await client.from('workspaces').select('id').single().throwOnError()
  const p_workspace_id = workspace.id
  const date = new Date().toISOString().slice(0, 10)
  // Takes a matter from opening to an invoice for a single entry of two hours, so a rate of 250
  // bills 500 and one of 400 bills 800. The invoice isn't sent yet; `credit` does that.
  const workOn = async (title: string, rate: number) => {
    const p_matter = { workspace_id: workspace.id, title }
    const p_parties = [{ name: `${title} Ltd`, role: 'client' }] as never
    const opened = await client.rpc('juriva_open_matter', { p_matter, p_parties }).throwOnError()
    const p_matter_id = opened.data!.id
    const { data: project_id } = await client
      .rpc('juriva_open_project', { p_matter_id })
      .throwOnError()
    const row = { company_id: companyId, project_id: project_id!, user_id: owner.id, date, rate }
    const entry = client.from('ledgra_time_entries').insert({ ...row, hours: 2 })
    const { data } = await entry.select('id').single().throwOnError()
    const p_entry_ids = [data.id]
    const bill = { p_project_id: project_id!, p_entry_ids }
    const invoice = (await client.rpc('ledgra_bill_time', bill).throwOnError()).data
    return { id: p_matter_id, project_id, invoice: invoice as { id: string; contact_id: string } }
  }
  const mill = await workOn('Mill', 250)
  const dock = await workOn('Dock', 400)
  // Sends the invoice, opens a credit note for the same contact, and then sets the note off
  // against the invoice. Each step uses what the one before it left, so they are awaited in turn.
  const credit = async ({ invoice: { id, contact_id } }: typeof mill, amount: number) => {
    await move('invoice', id, 'sent')
    const lines = [{ description: 'Too much', quantity: 1, unit_price: amount }]
    const note = await save('credit_note', { contact_id, issue_date: date }, lines, 'open')
    await useCredit('credit_note', note.id, { invoice_id: id, amount, date })
  }
  // Mill: 500 less 100 credited leaves 400, which the payment covers, so the invoice ends as paid.
  // Dock: all 800 are credited and nothing comes in, so it ends as credited with 0 paid.
  await credit(mill, 100)
  await pay('invoice', mill.invoice.id, { amount: 400, payment_date: date })
  await credit(dock, 800)
  const billed = async (p_matter_id: string) =>
    (await client.rpc('juriva_invoices', { p_workspace_id, p_matter_id }).throwOnError()).data
  expect(await billed(mill.id)).toMatchObject([
    { status: 'paid', total: 500, paid: 400, credited: 100 },
  ])
  expect(await billed(dock.id)).toMatchObject([
    { status: 'credited', total: 800, paid: 0, credited: 800 },
  ])
  const log = await sql<{ event: string }>(
    'select event from public.history where record_id = $1 order by id',
    [mill.id],
  )
  // The credit comes before the payment because the note was used first.
  expect(log.map(({ event }) => event)).toEqual([
    'opened',
    'invoice_sent',
    'invoice_credited',
    'payment_received',
  ])

  const rates = async () => {
    const { data } = await client.rpc('juriva_books', { p_workspace_id }).throwOnError()
    return (data as { rates: Record<string, number> }).rates
  }
  // Matched loosely, since the first test's matter may have a rate here as well. So far both
  // figures are those of the entries.
  expect(await rates()).toMatchObject({ [mill.id]: 250, [dock.id]: 400 })
  // A rate set on the project goes before the one last entered: Mill turns from 250 to 275 without
  // a new entry, and Dock stays at 400.
  const agreed = client.from('ledgra_projects').update({ default_rate: 275 })
  await agreed.eq('id', mill.project_id!).throwOnError()
  expect(await rates()).toMatchObject({ [mill.id]: 275, [dock.id]: 400 })
})
