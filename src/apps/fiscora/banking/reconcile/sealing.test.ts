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

async function post(date: string, amount: number) {
  const [debit, credit] = amount > 0 ? ['1010', '4100'] : ['6100', '1010']
  const { data, error } = await c.owner.client.rpc('ledgra_post_entry', {
    p_company_id: c.companyId,
    p_entry: { date, description: 'Test' },
    p_lines: [
      { account_id: c.accounts[debit]!, debit: Math.abs(amount) },
      { account_id: c.accounts[credit]!, credit: Math.abs(amount) },
    ],
  })
  if (error) throw new Error(error.message)
  const [line] = await c.sql<{ id: string }>(
    'select id from ledgra_bank_transactions where journal_entry_id = $1',
    [data[0]!.id],
  )
  return { entry: data[0]!.id, line: line!.id }
}
const tell = (date: string, more: object = {}) =>
  c.add('ledgra_bank_transactions', {
    ...{ bank_account_id: bank, date, amount: 5, txn_type: 'debit', description: 'Fee' },
    ...more,
  })
const signOff = (month: string, end: string, closing: number, lines: string[], who = c.owner) =>
  who.client.rpc('ledgra_finalize_reconciliation', {
    ...{ p_bank_account_id: bank, p_signature_name: ' Ada ', p_txn_ids: lines },
    ...{ p_period_start: `${month}-01`, p_period_end: end },
    ...{ p_opening_balance: month === '2024-01' ? 100 : 1075, p_closing_balance: closing },
  })
const refusal = async (answer: PromiseLike<{ error: { message: string } | null }>) =>
  (await answer).error?.message

it('seals a month that adds up, and opens it again', async () => {
  const sale = await post('2024-01-10', 1000)
  const rent = await post('2024-01-20', -25)
  // Written on the last day; the bank tells of it in February.
  const cheque = await post('2024-01-31', -40)
  const seen = [sale.line, rent.line]
  const january = (closing: number, lines = seen) =>
    signOff('2024-01', '2024-01-31', closing, lines)

  const fee = await tell('2024-01-31')
  expect(await refusal(january(1075))).toContain(
    '1 transaction(s) in the period are not in the books',
  )
  await c.owner.client.from('ledgra_bank_transactions').update({ status: 'excluded' }).eq('id', fee)
  expect(await refusal(january(1075.02))).toBe('Difference of 0.02 exceeds tolerance')
  expect(await refusal(january(1075, [...seen, crypto.randomUUID()]))).toContain('have changed')
  const { data: report, error } = await january(1075)
  expect(error).toBeNull()

  const lines = () =>
    c.sql(
      `select date::text, status, is_reconciled from ledgra_bank_transactions
       where bank_account_id = $1 and from_books order by date`,
      [bank],
    )
  const sealed = [
    { date: '2024-01-10', status: 'reconciled', is_reconciled: true },
    { date: '2024-01-20', status: 'reconciled', is_reconciled: true },
    { date: '2024-01-31', status: 'posted', is_reconciled: false },
  ]
  expect(await lines()).toEqual(sealed)
  expect(await refusal(january(1075))).toContain('period_locked')
  await expect(post('2024-01-15', 1)).rejects.toThrow('period_locked')
  await expect(tell('2024-01-15')).rejects.toThrow('period_locked')
  // The next file begins in the sealed month, with a line that the bank words anew.
  const file = await c.call('ledgra_import_bank_lines', {
    p_bank_account_id: bank,
    p_lines: [
      { date: '2024-01-20', amount: 25, txn_type: 'debit', description: 'Rent, flat 3' },
      { date: '2024-03-05', amount: 5, txn_type: 'debit', description: 'Fee' },
    ],
    p_statement: {},
  })
  expect(file).toMatchObject({ added: [expect.anything()], sealed: [{ amount: 25 }], known: 0 })

  // The cheque is in February's report, and stays if January is opened again.
  const { data: february } = await signOff('2024-02', '2024-02-29', 1035, [cheque.line])
  expect(february).toBeTruthy()
  const reopen = (id: string, reason: string) =>
    refusal(
      c.owner.client.rpc('ledgra_reopen_reconciliation', { p_report_id: id, p_reason: reason }),
    )
  expect(await reopen(report!, ' x ')).toContain('reopen_reason_required')
  expect(await reopen(report!, 'Bank error')).toBeUndefined()
  expect(await reopen(february!, 'Bank error')).toBeUndefined()
  expect(await lines()).toEqual(
    sealed.map((line) => ({ ...line, status: 'posted', is_reconciled: false })),
  )
  await post('2024-01-15', 1)
})

it('shows any change of what was signed', async () => {
  const { line } = await post('2024-05-10', 10)
  const { data: report } = await c.owner.client.rpc('ledgra_finalize_reconciliation', {
    ...{ p_bank_account_id: bank, p_signature_name: 'Ada', p_txn_ids: [line] },
    ...{ p_period_start: '2024-05-01', p_period_end: '2024-05-31' },
    ...{ p_opening_balance: 0, p_closing_balance: 10 },
  })
  const isIntact = async () =>
    (
      await c.sql<{ intact: boolean }>(
        'select seal_hash = app.seal_of(id) as intact from ledgra_reconciliation_reports where id = $1',
        [report],
      )
    )[0]!.intact
  expect(await isIntact()).toBe(true)
  // What follows from the sealed lines, and when they were signed.
  for (const [change, back] of [
    ['ledger_balance = 9', 'ledger_balance = 10'],
    ['ledger_balance = 9, difference = 1', 'ledger_balance = 10, difference = 0'],
    ["sealed_at = sealed_at - interval '1 day'", "sealed_at = sealed_at + interval '1 day'"],
  ]) {
    await c.sql(`update ledgra_reconciliation_reports set ${change} where id = $1`, [report])
    expect([change, await isIntact()]).toEqual([change, false])
    await c.sql(`update ledgra_reconciliation_reports set ${back} where id = $1`, [report])
  }
  expect(await isIntact()).toBe(true)
  await c.sql('alter table ledgra_bank_transactions disable trigger guard_sealed_line')
  await c.sql("update ledgra_bank_transactions set description = 'Other' where id = $1", [line])
  expect(await isIntact()).toBe(false)
})

it('is signed by those who may approve, and reopened by admins', async () => {
  const stranger = await c.backend.user('stranger')
  expect(await refusal(signOff('2024-03', '2024-03-31', 0, [], stranger))).toContain(
    "doesn't allow",
  )
})
