/*
 * Checks on a test backend that a matter's hours are counted right and billed once, even when two
 * people act at the same moment. The three users share one workspace and act through their own
 * clients, so the database applies each one's rights; the service client only approves hours. The
 * steps build on each other: books, then projects, then hours, approval and the bill.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let ben: TestUser
let vic: TestUser
let workspace_id: string

beforeAll(async () => {
  backend = await openTestBackend()
  ann = await backend.user('ann')
  ben = await backend.user('ben')
  vic = await backend.user('vic')
  workspace_id = await backend.workspace(ann, [
    [ben, 'editor'],
    [vic, 'viewer'],
  ])
})
afterAll(() => backend.close())

/**
 * `throwOnError` stops the test where the setup fails, which is why `data!` holds.
 */
const openMatter = async (title: string, client: string) => {
  const p_parties = [{ name: client, role: 'client' }] as never
  const p_matter = { workspace_id, title }
  const { data } = await ann.client
    .rpc('juriva_open_matter', { p_matter, p_parties })
    .throwOnError()
  return data!.id
}
/**
 * Hands back the error instead of throwing, because a refusal is one of the things checked.
 */
const projectOf = async ({ client }: TestUser, p_matter_id: string) =>
  client.rpc('juriva_open_project', { p_matter_id })

it('bills each hour of a matter once, whoever presses at the same moment', async () => {
  const lease = await openMatter('Lease', 'Umbra Ltd')
  const other = await openMatter('Lease', 'Borealis GmbH')
  // No company exists in the workspace yet, so the project is refused.
  expect((await projectOf(ann, lease)).error?.message).toContain('Set up the books')

  const company = { workspace_id, name: 'Lind & Roe', base_currency: 'EUR', created_by: ann.id }
  const { data: books } = await ann.client
    .from('ledgra_companies')
    .insert(company)
    .select()
    .single()
    .throwOnError()
  // Started together on purpose: both calls have to end up with one project, not one each.
  const opened = await Promise.all([projectOf(ann, lease), projectOf(ben, lease)])
  const [project_id] = new Set(opened.map(({ data }) => data))
  expect(opened.map(({ data }) => data)).toEqual([project_id, project_id])
  const second = (await projectOf(ben, other)).data!
  // Nobody has another client's hours appear in a matter, and on its invoices.
  const moved = ben.client.from('juriva_matters').update({ project_id: project_id! })
  // 42501 is PostgreSQL's code for a missing privilege.
  expect((await moved.eq('id', other)).error?.code).toBe('42501')

  // Serves as the day of each entry and as both ends of the range that is asked for.
  const date = new Date().toISOString().slice(0, 10)
  // `more` is spread last, so it can override the row, as it does below for hours that are free.
  const log = async (by: TestUser, project: string, hours: number, more: object = {}) => {
    const row = {
      company_id: books.id,
      project_id: project,
      user_id: by.id,
      date,
      hours,
      rate: 300,
    }
    const { data } = await by.client
      .from('ledgra_time_entries')
      .insert({ ...row, ...more })
      .select()
      .single()
      .throwOnError()
    return data.id
  }
  // Only these two ids are approved and billed later, 2.5 hours in all.
  const hours = [await log(ann, project_id!, 1.5), await log(ben, project_id!, 1)]
  await log(ben, project_id!, 2, { is_billable: false })
  await log(ben, second, 4)

  const worked = async ({ client }: TestUser) =>
    (await client.rpc('juriva_hours', { p_workspace_id: workspace_id, p_from: date, p_to: date }))
      .data as { matters: { id: string }[] }
  const { matters } = await worked(ben)
  // 1.5 + 1 + 2 hours make 270 minutes, but the 2 free ones have no value: 2.5 × 300 = 750.
  expect(matters.find(({ id }) => id === lease)).toMatchObject({
    count: 3,
    minutes: 270,
    value: 750,
  })
  expect(matters.find(({ id }) => id === other)).toMatchObject({ count: 1, value: 1200 })
  // A viewer gets an empty list, not an error.
  expect((await worked(vic)).matters).toEqual([])

  await backend.service
    .from('ledgra_time_entries')
    .update({ approval_status: 'approved' })
    .in('id', hours)
    .throwOnError()
  const bill = ({ client }: TestUser) =>
    client.rpc('ledgra_bill_time', { p_project_id: project_id!, p_entry_ids: hours })
  // Both send the same entries. Either may win, so the results are sorted before they are
  // compared; capitals come first, which puts `PT409` ahead of `billed`.
  const bills = await Promise.all([bill(ann), bill(ben)])
  expect(bills.map(({ error }) => error?.code ?? 'billed').sort()).toEqual(['PT409', 'billed'])
  const invoices = async ({ client }: TestUser) =>
    (await client.rpc('juriva_invoices', { p_workspace_id: workspace_id })).data
  // 8.5 hours of both matters, 2 of them free; 2.5 for 300 each are billed.
  const all = await worked(ben)
  // 510 minutes less the 120 free ones leave 390, and 750 + 1200 = 1950. Once the first matter is
  // billed, the other's 1200 remain.
  expect(all).toMatchObject({ count: 4, minutes: 510, billable_minutes: 390, value: 1950 })
  expect(all).toMatchObject({ unbilled: 1200, entries: { length: 4 } })
  // One invoice only, so the call that lost left none behind.
  expect(await invoices(ben)).toMatchObject([
    { matter_id: lease, client: 'Umbra Ltd', total: 750, status: 'draft', currency: 'EUR' },
  ])
  expect(await invoices(vic)).toEqual([])
})
