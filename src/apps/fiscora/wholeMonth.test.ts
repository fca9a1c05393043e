/*
 * Plays November and December 2026 through a test company's books and states by hand what the
 * steps must post. One long test carries ids from step to step: opening balances, sales,
 * purchases, pay and bank statements come first, then reconciliation, revaluation and the tax
 * return, and last the reports and a forgotten bill. Expected amounts go to `expectBooked`, and
 * balances from the same hand-kept ledger later measure bank accounts, control accounts and
 * reports. The order is part of the test, because average costs, open invoices and locked periods
 * depend on what went before.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { readBankRule } from '#lib/banking/bankRules.ts'
import { pairWithBooks } from '#lib/banking/pairWithBooks.ts'
import { planRuleRun } from '#lib/banking/planRuleRun.ts'
import type { ComparedLine } from '#lib/banking/reconcile/scoreBankMatch.ts'
import type { LedgerAccount } from '#lib/ledger/accounts.ts'
import { workOutLine } from '#lib/payroll/payLine.ts'
import { balancePeriods, buildBalanceSheet, total } from '#lib/reports/balances.ts'
import { buildCashFlow } from '#lib/reports/cashFlow.ts'
import type { ExecutiveSummary } from '#lib/reports/executiveSummary.ts'
import { openTestCompany, type TestCompany } from '../../../tests/ground/financeCompany.ts'
import { keepOwnLedger, type OwnEntry } from '../../../tests/ground/ownLedger.ts'
import type { AgedContact } from './reports/management/managementQueries.ts'

/**
 * Filled once for the file. The helpers below read it when called, so they can be declared before
 * `beforeAll` has run.
 */
let c: TestCompany
beforeAll(async () => {
  c = await openTestCompany()
})
afterAll(() => c.backend.close())

/** Tax is set off on the day on which its return is filed. */
const today = new Date().toISOString().slice(0, 10)

type Row = Record<string, unknown> & { id: string }
/**
 * Adds the company's id to the arguments. The cast checks nothing: the caller names the shape of
 * the answer.
 */
const ask = async <Answer = Row>(name: string, args: object = {}) =>
  (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
/**
 * Rows of this company that equal `where` in each given field. The cast to one known table name
 * only satisfies the typed client; the real name is sent. An error is thrown, so a failed query
 * can't pass for an empty list.
 */
async function read<Found = Row>(table: string, where: object = {}): Promise<Found[]> {
  const { data, error } = await c.owner.client
    .from(table as 'ledgra_invoices')
    .select()
    .match({ company_id: c.companyId, ...where })
  if (error) throw error
  return data as unknown as Found[]
}
/**
 * Makes the following document from an existing one and answers with the new record, whose id the
 * next step needs.
 */
const next = (kind: string, id: string, to: string) =>
  c.call('ledgra_make_next', { p_kind: kind, p_id: id, p_to: to })

// Amounts are signed throughout: debits are positive and credits negative, so each posting adds up
// to zero and income appears with a minus.
it('keeps one set of figures through two months, the year’s end and what was forgotten', async () => {
  const { expectBooked, ownBalances, sums } = keepOwnLedger(c)
  // ---- the company, and what it brings along
  const operating = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Operating', account_id: c.accounts['1010'] },
  })
  const euros = await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Euros', account_id: c.accounts['1020'], currency: 'EUR' },
  })
  // A rate is euros for one dollar, so euros are divided by it: 1000 at 0.8 are 1250 dollars.
  // Three dates give the invoice, its payment and the year's end different values.
  for (const [rate_date, rate] of [
    ['2026-11-01', 0.8],
    ['2026-12-01', 0.75],
    ['2026-12-31', 0.72],
  ])
    await c.add('ledgra_fx_rates', {
      ...{ rate_date, rate, base_currency: 'USD', quote_currency: 'EUR' },
    })
  const vat = await c.add('ledgra_tax_rates', { name: 'VAT 20%', rate: 20, is_default: true })
  const aster = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  const rive = await c.add('ledgra_contacts', { name: 'Rive Gauche', currency: 'EUR' })
  const lumen = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  const warehouse = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  const lamp = await c.add('ledgra_items', {
    ...{ name: 'Desk lamp', track_inventory: true, unit_price: 100, cost_price: 30 },
  })

  // The sign picks the side, and the amount goes in without it. Lines on 1200 and 2000 also name
  // their contact; for other codes the lookup gives undefined.
  const enter = (date: string, amounts: Record<string, number>, description = 'Opening') =>
    ask<Row[]>('ledgra_post_entry', {
      p_entry: { date, description },
      p_lines: Object.entries(amounts).map(([code, amount]) => ({
        account_id: c.accounts[code],
        [amount > 0 ? 'debit' : 'credit']: Math.abs(amount),
        contact_id: { 1200: aster, 2000: lumen }[code],
      })),
    })
  // Debits of 50,000 + 1100 + 12,000 meet credits of 480 + 20,000 + 42,620, both 63,100.
  const opening = {
    1010: 50_000,
    1200: 1100,
    1500: 12_000,
    2000: -480,
    2700: -20_000,
    3800: -42_620,
  }
  await enter('2026-10-31', opening)
  const old = { issue_date: '2026-10-05', due_date: '2026-11-04', currency: 'USD', tax_total: 0 }
  // The old invoice and bill explain the 1100 and 480 already in the opening entry. Importing them
  // must post nothing, or both would count twice, so the check below lists no posting for them.
  for (const [kind, contact_id, amount] of [
    ['invoices', aster, 1100],
    ['bills', lumen, 480],
  ] as const) {
    const line = { description: 'Before', quantity: 1, unit_price: amount, amount, tax_amount: 0 }
    const document = { ...old, contact_id, subtotal: amount, total: amount, amount_paid: 0 }
    const status = kind === 'bills' ? 'awaiting_payment' : 'sent'
    const record = { ...document, import_key: kind, number: 'OLD-1', status, lines: [line] }
    expect(await ask('ledgra_import_records', { p_kind: kind, p_records: [record] })).toEqual([{}])
  }
  await ask('ledgra_post_opening_stock', {
    p_opening: { posting_date: '2026-10-31', reference: 'Opening' },
    p_lines: [{ item_id: lamp, warehouse_id: warehouse, quantity: 20, unit_cost: 30 }],
  })
  await expectBooked('opening', ['2026-10-31', opening], ['2026-10-31', { 1300: 600, 3800: -600 }])

  // ---- selling: an estimate, delivered and billed in two parts
  const estimate = await c.save(
    'estimate',
    { contact_id: aster, issue_date: '2026-11-02', expiry_date: '2099-12-31' },
    [
      {
        ...{ description: 'Desk lamp', item_id: lamp, quantity: 10, unit_price: 100 },
        ...{ discount_percent: 10, tax_rate_id: vat },
      },
      { description: 'Installation', quantity: 1, unit_price: 200, tax_rate_id: vat },
    ],
    'sent',
  )
  // 10 lamps at 100 less 10% are 900, with the installation 1100, and 20% tax makes 1320.
  const order = await next('estimate', estimate.id, 'sales_order')
  expect(order).toMatchObject({ total: 1320 })
  // Each call makes a fresh delivery note from the same order, keeps only the lines with an item,
  // which drops the installation, and overwrites their quantity with the part delivered. The note
  // is packed before it is shipped.
  const ship = async (ship_date: string, quantity: number) => {
    const note = await next('sales_order', order.id, 'delivery_note')
    const lines = await read('ledgra_delivery_note_lines', { delivery_note_id: note.id })
    const lamps = lines.filter(({ item_id }) => item_id).map((line) => ({ ...line, quantity }))
    await c.save('delivery_note', { id: note.id, ship_date }, lamps, 'packed')
    return c.move('delivery_note', note.id, 'shipped')
  }
  // Made from the delivery note, so it bills the 6 lamps delivered: 6 × 90 = 540 and 108 tax.
  // Their cost is 6 × 30 = 180.
  const first = await next('delivery_note', (await ship('2026-11-05', 6)).id, 'invoice')
  // Undefined lines leave those the invoice was made with; only dates and status change.
  const issue = (id: string, date: string, more: object = {}) =>
    c.save('invoice', { id, issue_date: date, due_date: date, ...more }, undefined, 'sent')
  await issue(first.id, '2026-11-05')
  await expectBooked(
    'first delivery',
    ['2026-11-05', { 5000: 180, 1300: -180 }],
    ['2026-11-05', { 1200: 648, 4000: -540, 2200: -108 }],
  )

  // ---- buying: ordered, received in two parts
  const bought = await c.save(
    'purchase_order',
    { contact_id: lumen, order_date: '2026-11-06' },
    [{ description: 'Lamp', item_id: lamp, quantity: 30, unit_price: 33, tax_rate_id: vat }],
    'sent',
  )
  const [ordered] = await read('ledgra_purchase_order_lines', { po_id: bought.id })
  // Receiving puts goods into stock at the ordered price against 2050, which holds them until the
  // bill comes: 10 × 33 = 330 now and 20 × 33 = 660 in December.
  const receive = (receipt_date: string, received_quantity: number) =>
    c.save(
      'goods_receipt',
      { po_id: bought.id, receipt_date },
      [{ po_line_id: ordered!.id, item_id: lamp, received_quantity }],
      'posted',
    )
  // The dearer lamps must arrive before the second shipment, since they change the average cost it
  // is booked at.
  await receive('2026-11-10', 10)
  await ship('2026-11-20', 4)
  // Made from the order, so it takes what is still unbilled: 4 lamps at 90 and the installation at
  // 200, which are 560 before tax and 672 with it.
  const rest = await next('sales_order', order.id, 'invoice')
  await issue(rest.id, '2026-11-20')
  // 14 lamps at 30 and 10 at 33 cost 31.25 each.
  await expectBooked(
    'second delivery',
    ['2026-11-10', { 1300: 330, 2050: -330 }],
    ['2026-11-20', { 5000: 125, 1300: -125 }],
    ['2026-11-20', { 1200: 672, 4000: -560, 2200: -112 }],
  )

  // ---- a lamp comes back for a credit note, which the second invoice takes
  const [sold] = (await read('ledgra_invoice_lines', { invoice_id: first.id })) as [Row]
  // The lamp comes back at the 30 it left for on 5 November, not at the present average of 31.25,
  // and is credited at its discounted 90 plus 18 tax.
  const back = await c.save(
    'sales_return',
    { contact_id: aster, original_invoice_id: first.id, return_date: '2026-11-25' },
    [
      {
        original_invoice_line_id: sold.id,
        item_id: lamp,
        quantity: 1,
        unit_price: 90,
        tax_amount: 18,
      },
    ],
    'received',
  )
  // Refunding makes a credit note, whose id stands on the return. Opened, it puts 108 on 2400;
  // used, it moves them to 1200 and leaves 672 - 108 = 564 of the second invoice to pay.
  const refunded = await c.move('sales_return', back.id, 'refunded')
  const note = refunded.refund_credit_note_id as string
  await c.save('credit_note', { id: note, issue_date: '2026-11-25' }, undefined, 'open')
  await c.useCredit('credit_note', note, { invoice_id: rest.id, amount: 108, date: '2026-11-25' })
  await expectBooked(
    'return',
    ['2026-11-25', { 1300: 30, 5000: -30 }],
    ['2026-11-25', { 4000: 90, 2200: 18, 2400: -108 }],
    ['2026-11-25', { 2400: 108, 1200: -108 }],
  )

  // ---- support, billed by itself each month
  await c.add('ledgra_recurring_schedules', {
    ...{ name: 'Support', contact_id: aster, frequency: 'monthly', next_date: '2026-11-15' },
    end_after_count: 2,
    template_data: {
      lines: [{ description: 'Support', quantity: 1, unit_price: 150, tax_rate_id: vat }],
    },
  })
  // Three runs against an end after two invoices: the extra run must not bring a third.
  for (const _ of [1, 2, 3]) await c.backend.service.functions.invoke('run-due-work')
  // Told apart by their subtotal of 150, which no other invoice has so far.
  const support = (await read<Row & { issue_date: string }>('ledgra_invoices')).filter(
    ({ subtotal }) => subtotal === 150,
  )
  expect(support.map(({ issue_date }) => issue_date).sort()).toEqual(['2026-11-15', '2026-12-15'])
  for (const { id } of support) await c.move('invoice', id, 'sent')
  await expectBooked(
    'recurring',
    ...support.map(
      ({ issue_date }): OwnEntry => [issue_date, { 1200: 180, 4000: -150, 2200: -30 }],
    ),
  )

  // ---- a customer abroad, who pays in part once the euro has risen
  const abroad = await c.save(
    'invoice',
    { contact_id: rive, issue_date: '2026-11-18', due_date: '2026-12-18', currency: 'EUR' },
    [{ description: 'Design', quantity: 1, unit_price: 1000 }],
    'sent',
  )
  // 400 euros are 533.33 dollars at December's 0.75, but clear only the 500 they were booked at
  // under 0.8. The difference is a gain on 7300, and €600 stay open at 750 dollars.
  await c.pay('invoice', abroad.id, {
    ...{ amount: 400, payment_date: '2026-12-05', bank_account_id: euros },
  })
  await expectBooked(
    'abroad',
    ['2026-11-18', { 1200: 1250, 4000: -1250 }],
    ['2026-12-05', { 1020: 533.33, 1200: -500, 7300: -33.33 }],
  )

  // ---- hours for a project, billed against what was paid ahead
  const retainer = await c.save(
    'retainer',
    { contact_id: aster, amount: 500, issue_date: '2026-11-06' },
    ...[undefined, 'open', { bank_account_id: operating }],
  )
  const atrium = await c.add('ledgra_projects', { name: 'Atrium', contact_id: aster })
  // The first two entries are billed below: 12 hours at 80 are 960, with tax 1152. `Promise.all`
  // answers in the order of its input, so `slice(0, 2)` leaves out the unbillable one.
  const hours = await Promise.all(
    [
      { date: '2026-11-16', hours: 7.5 },
      { date: '2026-12-03', hours: 4.5 },
      { date: '2026-12-04', hours: 2, is_billable: false },
    ].map((entry) => c.add('ledgra_time_entries', { project_id: atrium, rate: 80, ...entry })),
  )
  const worked = await c.call('ledgra_bill_time', {
    ...{ p_project_id: atrium, p_entry_ids: hours.slice(0, 2), p_date: '2026-12-10' },
  })
  await c.move('invoice', worked.id, 'sent')
  // The 500 paid ahead leave 652 to pay, which the bank brings on 30 December.
  await c.useCredit('retainer', retainer.id, {
    ...{ invoice_id: worked.id, amount: 500, date: '2026-12-10' },
  })
  await expectBooked(
    'hours',
    ['2026-11-06', { 1010: 500, 2400: -500 }],
    ['2026-12-10', { 1200: 1152, 4000: -960, 2200: -192 }],
    ['2026-12-10', { 2400: 500, 1200: -500 }],
  )

  // ---- what someone has paid for the company
  const train = await ask('ledgra_save_expense', {
    p_expense: {
      ...{ date: '2026-11-12', description: 'Train', amount: 72, tax_amount: 12 },
      ...{ category_account_id: c.accounts['6400'], project_id: atrium },
    },
  })
  // The 72 include 12 of tax, so 60 are cost. The whole 72 are owed on 2300 until the
  // reimbursement run pays them.
  await c.call('ledgra_approve_expense', { p_id: train.id })
  const repaid = await ask('ledgra_save_reimbursement_run', {
    p_run: { payment_date: '2026-12-01', currency: 'USD', bank_account_id: operating },
    p_expense_ids: [train.id],
  })
  await c.call('ledgra_move_reimbursement_run', { p_id: repaid.id, p_status: 'approved' })
  await c.call('ledgra_process_reimbursement_run', { p_id: repaid.id })
  await expectBooked(
    'expenses',
    ['2026-11-12', { 6400: 60, 1410: 12, 2300: -72 }],
    ['2026-12-01', { 2300: 72, 1010: -72 }],
  )

  // ---- pay, in both months
  const ida = await c.add('ledgra_employees', { name: 'Ida Holm' })
  // Kept for the bank statements below: each month's net pay, and the taxes left on 2310.
  const pay = []
  for (const month of ['2026-11', '2026-12']) {
    const period = {
      ...{ country: 'US', pay_frequency: 'monthly' as const, payment_date: `${month}-28` },
      ...{ pay_period_start: `${month}-01`, pay_period_end: `${month}-30` },
    }
    const facts = { base_salary: 4000, unpaid_days: 0, bonus: 0, overtime_pay: 0, untaxed_pay: 0 }
    // Worked out by the payroll code itself, so the check is on how the run's own totals are
    // shared among the accounts, not on the rates.
    const line = workOutLine({ ...facts, other_deductions: 0, state_code: null }, period, [])
    const run = await ask<Row & Record<'gross_total' | 'net_total' | 'employer_total', number>>(
      'ledgra_save_pay_run',
      {
        p_run: { ...period, currency: 'USD' },
        p_lines: [{ employee_id: ida, employee_name: 'Ida Holm', ...line }],
      },
    )
    for (const p_status of ['approved', 'paid'])
      await c.call('ledgra_move_pay_run', {
        ...{ p_id: run.id, p_status, p_details: { bank_account_id: operating } },
      })
    const { gross_total: gross, net_total: net, employer_total: employer } = run
    // 2310 is credited with gross and employer's share and debited with the net, so gross +
    // employer - net stays owed. November's part is paid by the tax deposit of 15 December.
    pay.push({ net, taxes: total([gross, employer, -net]) })
    await expectBooked(
      'pay',
      [period.payment_date, { 6100: gross, 6110: employer, 2310: -total([gross, employer]) }],
      [period.payment_date, { 2310: net, 1010: -net }],
    )
  }
  const [november, december] = pay as [(typeof pay)[0], (typeof pay)[0]]

  // ---- the other lamps, their bill at a higher price, and a payment run
  await receive('2026-12-02', 20)
  const made = await next('purchase_order', bought.id, 'bill')
  const [billed] = await read('ledgra_bill_lines', { bill_id: made.id })
  // The bill asks 33.50 for lamps received at 33. So 30 × 33 = 990 clear 2050 and the 15 above go
  // to 5200. Tax is 20% of 1005 = 201, as the freight has no rate, and with its 25 the bill comes
  // to 1231.
  const bill = await c.save(
    'bill',
    { id: made.id, issue_date: '2026-12-03', due_date: '2026-12-10' },
    [
      { ...billed, unit_price: 33.5 },
      { description: 'Freight', quantity: 1, unit_price: 25, account_id: c.accounts['5100'] },
    ],
    'awaiting_payment',
  )
  const [oldBill] = await read('ledgra_bills', { bill_number: 'OLD-1' })
  // Both bills leave the bank as one sum, 1231 + 480 = 1711, which is how the statement tells it.
  await c.save(
    'payment_run',
    { payment_date: '2026-12-09', bank_account_id: operating },
    [
      { bill_id: bill.id, amount: 1231 },
      { bill_id: oldBill!.id, amount: 480 },
    ],
    'processed',
  )
  await expectBooked(
    'bills',
    ['2026-12-02', { 1300: 660, 2050: -660 }],
    ['2026-12-03', { 2050: 990, 5200: 15, 5100: 25, 1410: 201, 2000: -1231 }],
    ['2026-12-09', { 2000: 1711, 1010: -1711 }],
  )

  // ---- what the banks tell: the books know some of it, rules the rest, and customers pay
  const rule = (name: string, word: string, code: string) =>
    c.add('ledgra_bank_rules', {
      ...{ name, auto_create_journal: true, actions: { contra_account_id: c.accounts[code] } },
      conditions: [{ field: 'description', op: 'contains', value: word }],
    })
  // Matching has to ignore case, as the statements say 'Account fee'.
  await rule('Rent', 'rent', '6200')
  await rule('Bank fees', 'account fee', '6800')
  await rule('Payroll taxes', 'tax deposit', '2310')
  const rules = (await read('ledgra_bank_rules')).map((row) => readBankRule(row as never))
  const banks = new Map([
    [operating, { account_id: c.accounts['1010']!, currency: 'USD' }],
    [euros, { account_id: c.accounts['1020']!, currency: 'EUR' }],
  ])
  // Takes one statement through three rounds: pair lines with what the books hold, apply the rules
  // to the rest, and post what is left as payments from Aster. Answers with the count settled in
  // each round, which together make up the lines told. The last round debits the dollar bank, so
  // it suits only dollars received.
  async function bring(bank: string, told: [date: string, amount: number, description: string][]) {
    const p_lines = told.map(([date, amount, description]) => ({
      ...{ date, description, amount: Math.abs(amount) },
      txn_type: amount > 0 ? 'credit' : 'debit',
    }))
    const statement = {
      ...{ p_bank_account_id: bank, p_lines, p_statement: { file_name: `${told[0]![0]}.csv` } },
    }
    await c.call('ledgra_import_bank_lines', statement)
    // The same statement again must add nothing, or a repeated import would double the bank's
    // money.
    expect(await c.call('ledgra_import_bank_lines', statement)).toMatchObject({ added: [] })
    // Asked afresh before each round, since a settled line must not be offered to the next.
    const open = (status: string, from_books: boolean) =>
      read<ComparedLine & Row>('ledgra_bank_transactions', {
        ...{ bank_account_id: bank, status, from_books, is_reconciled: false },
      })
    // The bank may lag by two days: pay booked on 28 November meets the line of the 30th.
    const p_pairs = pairWithBooks(await open('uncategorized', false), await open('posted', true), {
      ...{ threshold: 0.9, mostDays: 2 },
    })
    const matched = await ask('ledgra_match_bank_pairs', { p_pairs })
    const p_items = planRuleRun(rules, await open('uncategorized', false), {
      ...{ banks, taxRates: new Map() },
    })
    const { posted } = await ask<{ posted: number }>('ledgra_apply_bank_rules', { p_items })
    // The query asks for no order, so the payments are sorted to be posted oldest first.
    const left = (await open('uncategorized', false)).sort((a, b) => a.date.localeCompare(b.date))
    for (const { id, amount } of left)
      await c.call('ledgra_post_bank_txn', {
        p_txn_id: id,
        p_lines: [
          { account_id: c.accounts['1010'], debit: amount },
          { account_id: c.accounts['1200'], credit: amount, contact_id: aster },
        ],
      })
    return [matched, posted, left.length]
  }
  // The books know the 500 paid ahead and the pay run, rules take rent and fee, and 1100 and 648
  // are left.
  expect(
    await bring(operating, [
      ['2026-11-02', -1500, 'Harbor Estates rent November'],
      ['2026-11-06', 500, 'Aster Studio ahead'],
      ['2026-11-09', 1100, 'Aster Studio OLD-1'],
      ['2026-11-27', 648, 'Aster Studio'],
      ['2026-11-30', -november.net, 'Pay run'],
      ['2026-11-30', -12, 'Account fee'],
    ]),
  ).toEqual([2, 2, 2])
  // The books know the train, the payment run and the pay, and rules take rent, taxes and fee. Of
  // the two left, 744 covers two invoices: 564 after the credit note and 180 for November's
  // support.
  expect(
    await bring(operating, [
      ['2026-12-02', -72, 'Train'],
      ['2026-12-02', -1500, 'Harbor Estates rent December'],
      ['2026-12-10', -1711, 'Lumen Works'],
      ['2026-12-15', -november.taxes, 'Tax deposit'],
      ['2026-12-22', 744, 'Aster Studio'],
      ['2026-12-28', -december.net, 'Pay run'],
      ['2026-12-30', 652, 'Aster Studio Atrium'],
      ['2026-12-31', -12, 'Account fee'],
    ]),
  ).toEqual([3, 3, 2])
  expect(
    await bring(euros, [
      ['2026-12-06', 400, 'Rive Gauche'],
      ['2026-12-20', -6, 'Account fee'],
    ]),
  ).toEqual([1, 1, 0])
  // Matched lines are missing here because earlier steps booked them. The fee of €6 is 8 dollars
  // at 0.75.
  await expectBooked(
    'banks',
    ['2026-11-02', { 1010: -1500, 6200: 1500 }],
    ['2026-11-09', { 1010: 1100, 1200: -1100 }],
    ['2026-11-27', { 1010: 648, 1200: -648 }],
    ['2026-11-30', { 1010: -12, 6800: 12 }],
    ['2026-12-02', { 1010: -1500, 6200: 1500 }],
    ['2026-12-15', { 1010: -november.taxes, 2310: november.taxes }],
    ['2026-12-20', { 1020: -8, 6800: 8 }],
    ['2026-12-22', { 1010: 744, 1200: -744 }],
    ['2026-12-30', { 1010: 652, 1200: -652 }],
    ['2026-12-31', { 1010: -12, 6800: 12 }],
  )
  // €600 are still counted at the invoice's 0.8, as 750, since nothing is revalued yet. Aster owes
  // only December's support.
  expect(await ask('ledgra_aging', { p_kind: 'invoice', p_today: '2026-12-31' })).toMatchObject([
    { contactName: 'Rive Gauche', days30: 750, total: 750 },
    { contactName: 'Aster Studio', days30: 180, total: 180 },
  ])

  // From a line of the bank to what it paid, whoever posted it.
  for (const [date, amount, papers] of [
    ['2026-12-22', 744, ['INV-1002', 'INV-1003']],
    ['2026-12-10', 1711, ['RUN-1001']],
    ['2026-12-28', december.net, ['PAY-1002']],
    ['2026-12-02', 72, ['REIMB-1001']],
  ] as const) {
    // Bank lines were brought in without a sign, so 1711 finds money that went out. `from_books:
    // false` picks the bank's own line.
    const [line] = await read('ledgra_bank_transactions', { date, amount, from_books: false })
    const found = await c.call('ledgra_entry_papers', { p_entry_id: line!.journal_entry_id })
    const numbers = (found as unknown as { number: string }[]).map(({ number }) => number)
    expect(numbers.sort()).toEqual(['Operating', ...papers].sort())
  }

  // ---- each account reconciled month by month
  for (const [bank, code, months] of [
    [operating, '1010', ['2026-11-30', '2026-12-31']],
    [euros, undefined, ['2026-12-31']],
  ] as const)
    for (const until of months) {
      // Each month is finalized before the next desk is asked for, so that December can carry on
      // from November's close.
      const desk = await c.call('ledgra_reconciliation_desk', {
        ...{ p_bank_account_id: bank, p_until: until },
      })
      // Nothing waits for the bank, the opening entry included.
      expect(desk, until).toMatchObject({ postings: [] })
      const { start, lines, opening } = desk as unknown as {
        start: string
        opening: number | null
        lines: (Row & { amount: number; txn_type: string })[]
      }
      // Without an earlier reconciliation to open from, the dollar account starts at its 50,000
      // and the euro account at nothing.
      const p_opening_balance = opening ?? (code ? 50_000 : 0)
      // The hand-kept balances are in dollars, so the euro bank has no `code` here and closes at
      // 400 - 6 = 394 euros.
      const p_closing_balance = code ? ownBalances(until)[code]! : 394
      expect(
        total([
          p_opening_balance,
          ...lines.map(({ amount, txn_type }) => (txn_type === 'credit' ? amount : -amount)),
        ]),
      ).toBe(p_closing_balance)
      await c.call('ledgra_finalize_reconciliation', {
        ...{ p_bank_account_id: bank, p_period_start: start, p_period_end: until },
        ...{ p_opening_balance, p_closing_balance, p_signature_name: 'Ada' },
        p_txn_ids: lines.map(({ id }) => id),
      })
    }
  for (const [id, balance] of [
    [operating, ownBalances()['1010']],
    [euros, 394],
  ] as const)
    expect((await read('ledgra_bank_accounts', { id }))[0]).toMatchObject({ balance })

  // ---- the year's end: €600 are owed and €394 at hand, at 0.72 for a dollar
  const revalued = await c.add('ledgra_fx_revaluations', {
    ...{ period_start: '2026-11-01', period_end: '2026-12-31' },
  })
  await c.call('ledgra_post_revaluation', { p_id: revalued })
  // €600 at 0.72 are 833.33 against 750 in the books, and €394 are 547.22 against 533.33 - 8 =
  // 525.33. Both gains go to 7310.
  const gains = { 1200: 83.33, 1020: 21.89, 7310: -105.22 }
  // The same amounts with their signs turned, expected on the first day of the new year, so that
  // the gain stays in the old one.
  const taken = Object.entries(gains).map(([code, amount]) => [code, -amount])
  await expectBooked(
    'revaluation',
    ['2026-12-31', gains],
    ['2027-01-01', Object.fromEntries(taken)],
  )

  // ---- the tax return: what it says, and what the ledger then owes
  const quarter = { period_start: '2026-11-01', period_end: '2026-12-31' }
  const filing = await c.add('ledgra_tax_returns', quarter)
  const [filed] = (await c.call('ledgra_move_tax_return', {
    p_id: filing,
    p_status: 'filed',
  })) as unknown as Row[]
  // Sales of 540, 560, 1250, 300 and 960 make 3610, with 472 tax; the credit note takes off 18.
  // Input tax is 12 from the train and 201 from the bill, so 454 - 213 = 241 are due.
  expect(filed).toMatchObject({
    status: 'filed',
    totals: {
      ...{
        sales_subtotal: 3610,
        tax_collected: 472,
        output_tax: 454,
        input_tax: 213,
        net_due: 241,
      },
    },
  })
  // Moving the input tax over leaves exactly the 241 due on 2200.
  await expectBooked('tax', [today, { 2200: 213, 1410: -213 }])

  // ---- the period is closed, and every report tells the same
  const lock = await c.add('ledgra_period_locks', { lock_through_date: '2026-12-31' })
  const accounts = await read<LedgerAccount>('ledgra_accounts')
  const months = { from: '2026-11-01', to: '2026-12-31' }
  const flow = buildCashFlow(accounts, await sums(months))
  const held = (to: string) => total([ownBalances(to)['1010'] ?? 0, ownBalances(to)['1020'] ?? 0])
  expect(flow.netChange).toBe(total([held('2026-12-31'), -held('2026-10-31')]))

  // Works the result out from the hand-kept ledger alone. The codes have four digits, so comparing
  // them as text keeps their order. Those starting with 4 or 7 are income, held as credits and
  // therefore turned round; the others from 4000 up are expenses.
  const resultOf = (from: string, to: string) => {
    const result = Object.entries(ownBalances(to, from)).filter(([code]) => code >= '4000')
    const sum = (isIncome: boolean) =>
      total(
        result
          .filter(([code]) => /^(4|7)/.test(code) === isIncome)
          .map(([, amount]) => (isIncome ? -amount : amount)),
      )
    return { income: sum(true), expenses: sum(false), profit: total([sum(true), -sum(false)]) }
  }
  const sheetOn = async (day: string) => {
    const { earlier, year } = balancePeriods(day, 1)
    return buildBalanceSheet(accounts, await sums(earlier), await sums(year))
  }
  const equity = ({ equity }: Awaited<ReturnType<typeof sheetOn>>) =>
    Object.fromEntries(equity.map(({ name, balance }) => [name, balance]))
  const closing = await sheetOn('2026-12-31')
  const { profit } = resultOf('2026-01-01', '2026-12-31')
  expect(closing.totalAssets).toBe(total([closing.totalLiabilities, closing.totalEquity]))
  expect(equity(closing)).toMatchObject({ 'Current Year Earnings': profit })

  const summary = await ask<ExecutiveSummary>('ledgra_executive_summary', {
    p_year: 2026,
    p_month: 12,
  })
  const bankOn = (day: string) => ownBalances(day)['1010']!
  // December's cash adds €394 at the year-end rate, 547.22. November's is 1010 alone, as the first
  // euros came on 5 December.
  expect(summary.current).toMatchObject({
    ...resultOf('2026-12-01', '2026-12-31'),
    closingBalance: total([bankOn('2026-12-31'), 547.22]),
  })
  expect(summary.prior).toMatchObject({
    ...resultOf('2026-11-01', '2026-11-30'),
    closingBalance: bankOn('2026-11-30'),
  })

  // Who owed what on a day is what the control accounts held, though it was paid since.
  const openOn = async (p_kind: string, p_as_of: string) =>
    total(
      (await ask<AgedContact[]>('ledgra_aged_detail', { p_kind, p_as_of })).map(
        ({ subtotal }) => subtotal.outstanding,
      ),
    )
  for (const day of ['2026-10-31', '2026-11-10', '2026-11-30', '2026-12-10']) {
    expect(await openOn('ar', day), day).toBe(ownBalances(day)['1200'])
    // Payables are credits, so the sign is turned. On 10 December both bills are paid and the zero
    // would become -0, which `toBe` tells apart from 0; adding 0 makes it plain again.
    expect(await openOn('ap', day), day).toBe(-(ownBalances(day)['2000'] ?? 0) + 0)
  }

  // ---- a new year, and a bill of the old one
  const late = () =>
    c.save(
      'bill',
      { contact_id: lumen, issue_date: '2026-12-20', due_date: '2027-01-20' },
      [{ description: 'Advice', quantity: 1, unit_price: 300, tax_rate_id: vat }],
      'awaiting_payment',
    )
  // The same bill is tried twice: refused while December is locked, and accepted once the lock is
  // inactive. A new lock then closes 2026 again before the January steps.
  await expect(late()).rejects.toThrow('The books are closed through 2026-12-31')
  const locks = c.owner.client.from('ledgra_period_locks')
  expect((await locks.update({ is_active: false }).eq('id', lock)).error).toBeNull()
  await late()
  await c.add('ledgra_period_locks', { lock_through_date: '2026-12-31' })
  await expectBooked('forgotten', ['2026-12-20', { 5100: 300, 1410: 60, 2000: -360 }])
  await enter('2027-01-01', { 6200: 1500, 1010: -1500 }, 'Rent')
  await expectBooked('January', ['2027-01-01', { 6200: 1500, 1010: -1500 }])
  // Nobody closes the year: what it earned, the late bill included, is kept.
  const january = await sheetOn('2027-01-31')
  expect(january.totalAssets).toBe(total([january.totalLiabilities, january.totalEquity]))
  // The late bill costs 300, its 60 of tax left out. January's rent and the reversed revaluation
  // belong to 2027 and don't touch this figure.
  expect(equity(january)).toMatchObject({
    'Retained Earnings of Earlier Years': total([profit, -300]),
  })

  // Its tax is in the next return, and in that one alone.
  const nextReturn = async (period_start: string, period_end: string) => {
    const id = await c.add('ledgra_tax_returns', { period_start, period_end })
    await c.call('ledgra_move_tax_return', { p_id: id, p_status: 'filed' })
    return (await read('ledgra_tax_returns', { id }))[0]
  }
  // The bill's date lies in a period whose return is already filed, so its 60 arrive here as one
  // late entry: 0 - 60 = -60.
  expect(await nextReturn('2027-01-01', '2027-03-31')).toMatchObject({
    totals: { output_tax: 0, input_tax: 60, net_due: -60, late_entries: 1 },
  })
  expect(await nextReturn('2027-04-01', '2027-06-30')).toMatchObject({ totals: { net_due: 0 } })
  await expectBooked('late tax', [today, { 2200: 60, 1410: -60 }])
})
