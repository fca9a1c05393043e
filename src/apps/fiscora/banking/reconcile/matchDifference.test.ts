import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import { bankFaults } from '../../../../../tests/ground/bankFaults.ts'
import { openTestCompany, type TestCompany } from '../../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let bank: string
beforeAll(async () => {
  c = await openTestCompany()
  bank = await c.add('ledgra_bank_accounts', {
    account_name: 'Operating',
    account_id: c.accounts['1010'],
  })
})
afterEach(async () => expect(await bankFaults(c)).toEqual([]))
afterAll(() => c.backend.close())

it('posts the cents by which a match differs, and takes them back with it', async () => {
  const { data: posted } = await c.owner.client.rpc('ledgra_post_entry', {
    p_company_id: c.companyId,
    p_entry: { date: '2024-01-10', description: 'Rent' },
    p_lines: [
      { account_id: c.accounts['6200']!, debit: 100 },
      { account_id: c.accounts['1010']!, credit: 100 },
    ],
  })
  const entry = posted![0]!.id
  const [candidate] = await c.sql<{ id: string }>('select id from ledgra_bank_transactions')
  const tell = (amount: number) =>
    c.add('ledgra_bank_transactions', {
      ...{ bank_account_id: bank, date: '2024-01-11', txn_type: 'debit', description: 'Rent' },
      amount,
    })
  const match = async (line: string) =>
    (
      await c.owner.client.rpc('ledgra_match_bank_lines', {
        p_line_id: line,
        p_candidate_id: candidate!.id,
      })
    ).error?.message

  expect(await match(await tell(100.06))).toContain('more than the tolerance')
  const line = await tell(100.04)
  expect(await match(line)).toBeUndefined()
  const matched = { 1010: -100.04, 6200: 100, 8900: 0.04 }
  expect(await c.trialBalance()).toEqual(matched)

  await c.owner.client.rpc('ledgra_unmatch_bank_line', { p_line_id: line })
  expect(await c.trialBalance()).toEqual({ 1010: -100, 6200: 100 })
  expect(await match(line)).toBeUndefined()
  expect(await c.trialBalance()).toEqual(matched)
  // The posting itself is taken back: nothing of it is left.
  await c.owner.client.rpc('ledgra_reverse_entry', { p_entry_id: entry })
  expect(await c.trialBalance()).toEqual({})
})
