import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let bank: string
beforeAll(async () => {
  c = await openTestCompany()
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
})
afterAll(() => c.backend.close())

const spend = async (date: string, amount: number) => {
  const { data, error } = await c.owner.client.rpc('ledgra_post_entry', {
    p_company_id: c.companyId,
    p_entry: { date, description: 'Paper' },
    p_lines: [
      { account_id: c.accounts['6100']!, debit: amount },
      { account_id: c.accounts['1010']!, credit: amount },
    ],
  })
  if (error) throw new Error(error.message)
  return data[0]!.id
}
const reverse = (id: string, p_date?: string) =>
  c.owner.client.rpc('ledgra_reverse_entry', { p_entry_id: id, ...(p_date && { p_date }) })
const lines = () =>
  c.sql(
    `select date::text, amount::float, txn_type, status from ledgra_bank_transactions
     where bank_account_id = $1 order by date, txn_type`,
    [bank],
  )

it('writes what a posting moved at the bank, and takes it back with the entry', async () => {
  const entry = await spend('2024-02-29', 12.5)
  const line = { date: '2024-02-29', amount: 12.5, txn_type: 'debit', status: 'posted' }
  expect(await lines()).toEqual([line])
  // The row rules keep what the books say.
  const { error } = await c.owner.client
    .from('ledgra_bank_transactions')
    .update({ amount: 1 })
    .eq('bank_account_id', bank)
  expect(error?.message).toContain('Take its posting back first')
  await reverse(entry, '2024-02-29')
  expect(await lines()).toEqual([])
})

it('closes a sealed month for the bank account alone', async () => {
  const entry = await spend('2024-03-31', 40)
  const [report] = await c.sql<{ id: string }>(
    `insert into ledgra_reconciliation_reports (company_id, bank_account_id, period_start, period_end)
     values ($1, $2, '2024-03-01', '2024-03-31') returning id`,
    [c.companyId, bank],
  )
  for (const change of [
    'ledgra_bank_transactions set reconciliation_report_id = $1',
    "ledgra_reconciliation_reports set status = 'signed_off' where id = $1",
  ]) {
    await c.sql(`update ${change}`, [report!.id])
  }
  await expect(spend('2024-03-01', 1)).rejects.toThrow('sealed from 2024-03-01 to 2024-03-31')
  await spend('2024-04-01', 1)
  const { error } = await c.owner.client.from('ledgra_bank_transactions').insert({
    company_id: c.companyId,
    bank_account_id: bank,
    date: '2024-03-15',
    amount: 1,
    txn_type: 'credit',
  })
  expect(error?.message).toContain('reconciled and sealed')

  // Taken back today, the entry's line stays in its month and today has the money's way back.
  await reverse(entry)
  expect(await lines()).toMatchObject([
    { date: '2024-03-31', txn_type: 'debit' },
    { date: '2024-04-01', txn_type: 'debit' },
    { amount: 40, txn_type: 'credit' },
  ])
})
