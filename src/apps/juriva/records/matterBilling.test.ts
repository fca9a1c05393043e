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
  const { data: workspace } = await client.from('workspaces').select('id').single().throwOnError()
  const p_matter = { workspace_id: workspace.id, title: 'Lease' }
  const p_parties = [{ name: 'Umbra Ltd', role: 'client' }] as never
  const { data: matter } = await client.rpc('juriva_open_matter', { p_matter, p_parties })
  const opened = await client.rpc('juriva_open_project', { p_matter_id: matter!.id })
  const date = new Date().toISOString().slice(0, 10)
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
  expect(await figures()).toMatchObject({
    value: 1016.94,
    unbilled: 0,
    matters: [{ value: 1016.94 }],
  })

  await move('invoice', invoice.id, 'sent')
  await pay('invoice', invoice.id, { amount: 300, payment_date: date })
  await pay('invoice', invoice.id, { amount: invoice.total - 300, payment_date: date })
  const log = await sql(
    `select event, details ->> 'message' as invoice from public.history where record_id = $1 order by id`,
    [matter!.id],
  )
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
  expect((await books.eq('id', opened.data!).single()).data).toEqual({
    name: expect.stringMatching(/Lease of a mill$/),
    ledgra_contacts: { name: 'Penumbra Ltd' },
  })
})
