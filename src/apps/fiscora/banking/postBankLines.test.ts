import { afterAll, beforeAll, expect, it } from 'vitest'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'

let c: TestCompany
let bank: string
let savings: string
let customer: string
beforeAll(async () => {
  c = await openTestCompany()
  const open = (account_name: string, code: string, more: object = {}) =>
    c.add('ledgra_bank_accounts', { account_name, account_id: c.accounts[code], ...more })
  bank = await open('Operating', '1010')
  savings = await open('Savings', '1020')
  customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
})
afterAll(() => c.backend.close())

const told = (date: string, amount: number, txn_type: string, more: object = {}) =>
  c.add('ledgra_bank_transactions', {
    ...{ bank_account_id: bank, date, amount, txn_type, description: 'From the bank' },
    ...more,
  })
const line = async (id: string) =>
  (
    await c.sql<{ status: string; journal_entry_id: string; transfer_id: string }>(
      'select status, journal_entry_id, transfer_id from ledgra_bank_transactions where id = $1',
      [id],
    )
  )[0]!
const balance = async (id: string) =>
  Number(
    (
      await c.sql<{ b: string }>('select balance b from ledgra_bank_accounts where id = $1', [id])
    )[0]!.b,
  )

/** The lines of a plain posting: the bank's account on one side, another one on the other. */
const post = (
  id: string,
  amount: number,
  code: string,
  more: object = {},
  account = '1010',
  how = 'ledgra_post_bank_txn',
) =>
  c.call(how, {
    p_txn_id: id,
    p_lines: [
      { account_id: c.accounts[account], [amount > 0 ? 'debit' : 'credit']: Math.abs(amount) },
      {
        account_id: c.accounts[code],
        [amount > 0 ? 'credit' : 'debit']: Math.abs(amount),
        ...more,
      },
    ],
  })
const takeBack = (id: string) => c.call('ledgra_unpost_bank_txn', { p_txn_id: id })

it('posts a line as the bank says it, once, and takes it back whole', async () => {
  const before = await c.trialBalance()
  const id = await told('2024-02-29', 45.1, 'debit')
  await expect(post(id, -45, '6100')).rejects.toThrow('has to move 45.10')
  await expect(post(id, 45.1, '6100')).rejects.toThrow('has to move 45.10')
  await post(id, -45.1, '6100')
  await expect(post(id, -45.1, '6100')).rejects.toThrow('Already posted')
  expect(await c.trialBalance(before)).toEqual({ 1010: -45.1, 6100: 45.1 })
  await takeBack(id)
  expect(await c.trialBalance(before)).toEqual({})
  // What was wrong is gone from its own month as well.
  const [sum] = await c.sql(
    `select sum(l.base_debit - l.base_credit)::float as sum from ledgra_journal_lines l
     join ledgra_journal_entries e on e.id = l.journal_entry_id
     where l.account_id = $1 and e.date < '2024-03-01'`,
    [c.accounts['6100']],
  )
  expect(sum).toEqual({ sum: 0 })
  await post(id, -45.1, '6300')
  expect(await c.trialBalance(before)).toEqual({ 1010: -45.1, 6300: 45.1 })
})

it('settles what a contact owes, the oldest first, and opens it again', async () => {
  const invoice = (issue_date: string, unit_price: number) =>
    c.save(
      'invoice',
      { contact_id: customer, issue_date, due_date: issue_date },
      [{ description: 'Work', quantity: 1, unit_price }],
      'sent',
    )
  const late = await invoice('2024-02-01', 100)
  const early = await invoice('2024-01-01', 60)
  const due = () =>
    c.sql('select amount_due::float as due, status from ledgra_invoices order by issue_date')
  const before = await c.trialBalance()

  const id = await told('2024-03-01', 90, 'credit')
  const tooMuch = await told('2024-03-02', 170, 'credit')
  const owed = { contact_id: customer }
  await expect(post(id, 90, '1200')).rejects.toThrow('Choose the contact')
  await expect(post(tooMuch, 170, '1200', owed)).rejects.toThrow('open invoices of 160.00 USD')
  await post(id, 90, '1200', owed)
  expect(await c.trialBalance(before)).toEqual({ 1010: 90, 1200: -90 })
  expect(await due()).toEqual([
    { due: 0, status: 'paid' },
    { due: 70, status: 'partial' },
  ])

  const [payment] = await c.sql<{ id: string }>(
    'select id from ledgra_invoice_payments where invoice_id = $1',
    [early.id],
  )
  const alone = c.call('ledgra_delete_payment', { p_kind: 'invoice', p_payment_id: payment!.id })
  await expect(alone).rejects.toThrow('paid by a line of the bank')
  const { error } = await c.owner.client.rpc('ledgra_reverse_entry', {
    p_entry_id: (await line(id)).journal_entry_id,
  })
  expect(error?.message).toContain('belongs to a line of the bank')

  await takeBack(id)
  expect(await c.trialBalance(before)).toEqual({})
  expect(await due()).toEqual([
    { due: 60, status: 'sent' },
    { due: 100, status: 'sent' },
  ])

  // Without a name, the only one of just its amount is meant.
  const plain = await told('2024-03-02', 60, 'credit')
  expect(await c.call('ledgra_recognise_bank_line', { p_txn_id: plain })).toMatchObject({
    contact_id: customer,
    numbers: [early.invoice_number, late.invoice_number],
  })

  // What the line names is paid first, and what is more than all that is open stays as credit.
  const named = await told('2024-03-03', 40, 'credit', {
    description: `For ${late.invoice_number}.`,
  })
  expect(await c.call('ledgra_recognise_bank_line', { p_txn_id: named })).toMatchObject({
    contact_id: customer,
    numbers: [late.invoice_number, early.invoice_number],
  })
  await post(named, 40, '1200', owed)
  expect((await due()).map(({ due }) => due)).toEqual([60, 60])
  const credits = () => c.sql('select amount::float, status from ledgra_retainers')
  await post(tooMuch, 170, '1200', owed, '1010', 'ledgra_post_bank_txn_with_credit')
  expect(await c.trialBalance(before)).toEqual({ 1010: 210, 1200: -160, 2400: -50 })
  expect((await due()).map(({ due }) => due)).toEqual([0, 0])
  expect(await credits()).toEqual([{ amount: 50, status: 'open' }])
  await takeBack(tooMuch)
  expect(await c.trialBalance(before)).toEqual({ 1010: 40, 1200: -40 })
  expect(await credits()).toEqual([{ amount: 50, status: 'void' }])
})

it('knows what went through the ledger account before the bank account was added', async () => {
  const pay = (date: string, amount: number, code = '2100') =>
    c.call('ledgra_post_entry', {
      p_company_id: c.companyId,
      p_entry: { date, description: 'Fuel' },
      p_lines: [
        { account_id: c.accounts['6400'], debit: amount },
        { account_id: c.accounts[code], credit: amount },
      ],
    })
  await pay('2024-02-01', 30)
  await pay('2024-02-02', 12.5)
  // Another bank's line paid the card before it was one of the company's accounts.
  await post(await told('2024-02-03', 17.4, 'debit'), -17.4, '2100')
  const card = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Card', account_id: c.accounts['2100'], balance: 100 },
  })
  const lines = await c.sql(
    `select date::text, amount::float, txn_type, status from ledgra_bank_transactions
     where bank_account_id = $1 order by date`,
    [card],
  )
  expect(lines).toEqual([
    { date: '2024-02-01', amount: 30, txn_type: 'debit', status: 'posted' },
    { date: '2024-02-02', amount: 12.5, txn_type: 'debit', status: 'posted' },
    { date: '2024-02-03', amount: 17.4, txn_type: 'credit', status: 'posted' },
  ])
  expect(await balance(card)).toBe(74.9)
  // The bank's own balance holds them already.
  await c.call('ledgra_import_bank_lines', {
    p_bank_account_id: card,
    p_lines: [{ date: '2024-02-10', amount: 7, txn_type: 'debit', description: 'Parking' }],
    p_statement: { file_name: 'card.csv', closing_balance: 200 },
  })
  expect(await balance(card)).toBe(200)

  // The same holds where the account is moved there.
  await pay('2024-02-03', 4, '1000')
  const till = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Till', account_id: c.accounts['2050'] },
  })
  await c.sql('update ledgra_bank_accounts set account_id = $2 where id = $1', [
    till,
    c.accounts['1000'],
  ])
  expect(await balance(till)).toBe(-4)
})

it('converts a foreign account at the rate of the day', async () => {
  const euros = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Euros', account_id: c.accounts['1090'], currency: 'EUR' },
  })
  const id = await told('2024-04-02', 80, 'debit', { bank_account_id: euros })
  await expect(post(id, -80, '6100', {}, '1090')).rejects.toThrow('no exchange rate for EUR')
  await c.add('ledgra_fx_rates', {
    ...{ rate_date: '2024-04-01', base_currency: 'USD', quote_currency: 'EUR', rate: 0.8 },
  })
  const before = await c.trialBalance()
  await post(id, -80, '6100', {}, '1090')
  expect(await c.trialBalance(before)).toEqual({ 1090: -100, 6100: 100 })
})

it('moves money between accounts with one entry, and pairs it with what the banks say', async () => {
  const held = [await balance(bank), await balance(savings)]
  const before = await c.trialBalance()
  const out = await told('2024-05-02', 500, 'debit')
  const transfer = {
    ...{ from_bank_account_id: bank, to_bank_account_id: savings, transfer_date: '2024-05-02' },
    ...{ amount: 500, memo: ' rent ' },
  }
  const ask = (more: object) =>
    c.call('ledgra_transfer', { p_company_id: c.companyId, p_transfer: { ...transfer, ...more } })
  await expect(ask({ from_line_id: out, amount: 499 })).rejects.toThrow("the bank's line 500.00")
  const made = (await ask({ from_line_id: out })) as unknown as Record<string, string>
  expect(await c.trialBalance(before)).toEqual({ 1010: -500, 1020: 500 })
  expect(await line(out)).toMatchObject({ status: 'posted', transfer_id: made.transfer_id })

  // The other bank tells of it a day later; the pair counts once.
  const arrived = await told('2024-05-03', 500, 'credit', { bank_account_id: savings })
  const match = { p_line_id: arrived, p_candidate_id: made.to_line_id }
  await expect(c.call('ledgra_match_bank_lines', { ...match, p_line_id: out })).rejects.toThrow(
    'Already posted',
  )
  await c.call('ledgra_match_bank_lines', match)
  expect(await line(made.to_line_id!)).toMatchObject({ status: 'excluded' })
  expect([await balance(bank), await balance(savings)]).toEqual([held[0]! - 500, held[1]! + 500])
  // Parted, both stand by themselves again.
  await takeBack(arrived)
  expect(await line(arrived)).toMatchObject({ status: 'uncategorized', journal_entry_id: null })
  expect(await line(made.to_line_id!)).toMatchObject({ status: 'posted' })
  await c.call('ledgra_match_bank_lines', match)

  await takeBack(out)
  expect(await c.trialBalance(before)).toEqual({})
  expect([await line(out), await line(arrived)]).toMatchObject([
    { status: 'uncategorized', transfer_id: null },
    { status: 'uncategorized', transfer_id: null },
  ])
  // Posted against the other bank's account, a line is a transfer too.
  // and the line that the other bank told of is its other side.
  expect(await c.call('ledgra_recognise_bank_line', { p_txn_id: out })).toEqual({
    ...{ kind: 'transfer', name: 'Savings', account_id: c.accounts['1020'] },
  })
  await post(out, -500, '1020')
  const { transfer_id } = await line(out)
  expect(transfer_id).not.toBeNull()
  expect(await line(arrived)).toMatchObject({ status: 'posted', transfer_id })
  expect(await c.trialBalance(before)).toEqual({ 1010: -500, 1020: 500 })
})
