import { expect, it } from 'vitest'
import { netByAccount, total } from '#lib/reports/balances.ts'
import { openTestCompany } from '../../../tests/ground/financeCompany.ts'
import type { LedgerSum } from './ledger/sums.ts'
import type { AgedContact } from './reports/management/managementQueries.ts'

/** The same numbers from 0 to 1 for each seed. */
function randomFrom(seed: number) {
  let state = seed
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

const credits = { credit_note: 'invoice', retainer: 'invoice', vendor_credit: 'bill' } as const
const days = ['2026-11-20', '2026-12-10', '2026-12-31']

// Money owed, paid, credited and taken back, in an order that nobody planned. What is refused changes nothing.
it.each([17, 4])('agrees with its papers after each of many steps, from %d', async (seed) => {
  const c = await openTestCompany()
  const next = randomFrom(seed)
  const one = <Item>(all: readonly Item[]) => all[Math.floor(next() * all.length)]
  const ask = async <Answer>(name: string, args: object = {}) =>
    (await c.call(name, { p_company_id: c.companyId, ...args })) as unknown as Answer
  const onOrAfter = (...from: string[]) =>
    [`2026-${next() < 0.5 ? 11 : 12}-${10 + Math.floor(next() * 19)}`, ...from].sort().at(-1)
  const amountUpTo = (most: number) =>
    next() < 0.5 ? most : Math.max(0.01, Math.round(most * next() * 100) / 100)

  const banks: Record<string, string> = {
    USD: await c.add('ledgra_bank_accounts', {
      ...{ account_name: 'Operating', account_id: c.accounts['1010'] },
    }),
    EUR: await c.add('ledgra_bank_accounts', {
      ...{ account_name: 'Euros', account_id: c.accounts['1020'], currency: 'EUR' },
    }),
  }
  for (const [rate_date, quote_currency, rate] of [
    ['2026-10-01', 'EUR', 0.83],
    ['2026-12-01', 'EUR', 0.751],
    ['2026-10-01', 'KWD', 0.3071],
  ])
    await c.add('ledgra_fx_rates', { base_currency: 'USD', quote_currency, rate_date, rate })
  const tax_rate_id = await c.add('ledgra_tax_rates', { name: 'VAT', rate: 19 })
  const people = {
    invoice: await c.add('ledgra_contacts', { name: 'Aster Studio' }),
    bill: await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' }),
  }

  interface Paper {
    id: string
    currency: string
    issued: string
    left: number
  }
  const papers = (kind: string, left = 'amount_due') =>
    c.sql<Paper>(
      `select id, currency, issue_date::text as issued, ${left}::float as left from ledgra_${kind}s
       where company_id = $1 and ${left} > 0 and status <> 'draft' order by created_at, id`,
      [c.companyId],
    )
  const idsOf = (table: string, where = 'true') =>
    c.sql<{ id: string }>(
      `select id from ledgra_${table} where company_id = $1 and ${where} order by created_at, id`,
      [c.companyId],
    )
  const line = () => ({
    ...{ description: 'Work', quantity: 3, unit_price: amountUpTo(500) },
    ...(next() < 0.6 && { tax_rate_id, discount_percent: 7 }),
  })
  const side = () => (next() < 0.5 ? 'invoice' : 'bill')

  const steps: (() => Promise<unknown>)[] = [
    async () => {
      const kind = side()
      const day = onOrAfter()
      const currency = one(['USD', 'EUR', 'EUR', 'KWD'])
      const dates = { issue_date: day, due_date: day }
      const status = kind === 'bill' ? 'awaiting_payment' : 'sent'
      await c.save(kind, { contact_id: people[kind], ...dates, currency }, [line(), line()], status)
    },
    async () => {
      const kind = side()
      const paper = one(await papers(kind))
      if (!paper) return
      const { id, currency, issued, left } = paper
      const payment_date = onOrAfter(issued)
      const bank_account_id = banks[currency]
      await c.pay(kind, id, { amount: amountUpTo(left), payment_date, bank_account_id })
    },
    async () => {
      const kind = side()
      const payment = one(await idsOf(`${kind}_payments`))
      if (payment) await c.call('ledgra_delete_payment', { p_kind: kind, p_payment_id: payment.id })
    },
    async () => {
      const kind = side()
      const paper = one(await papers(kind))
      if (paper) await c.move(kind, paper.id, 'void')
    },
    async () => {
      const kind = one(['credit_note', 'retainer', 'vendor_credit'] as const)!
      const currency = one(['USD', 'EUR'])!
      const credit = { contact_id: people[credits[kind]], issue_date: onOrAfter(), currency }
      const details = { bank_account_id: banks[currency] }
      const amounts = kind === 'credit_note' ? {} : { amount: amountUpTo(400) }
      const lines = kind === 'credit_note' ? [line()] : undefined
      await c.save(kind, { ...credit, ...amounts }, lines, 'open', details)
    },
    async () => {
      const kind = one(['credit_note', 'retainer', 'vendor_credit'] as const)!
      const credit = one(await papers(kind, 'amount_remaining'))
      const owed = (await papers(credits[kind])).filter(
        (each) => each.currency === credit?.currency,
      )
      const paper = one(owed)
      if (!credit || !paper) return
      const date = onOrAfter(credit.issued, paper.issued)
      const amount = amountUpTo(Math.min(credit.left, paper.left))
      const p_use = { [`${credits[kind]}_id`]: paper.id, amount, date }
      await c.call('ledgra_use_credit', { p_kind: kind, p_id: credit.id, p_use })
    },
    async () => {
      const use = one(await idsOf('credit_uses'))
      if (use) await c.call('ledgra_take_back_credit', { p_use_id: use.id })
    },
    async () => {
      const currency = one(['USD', 'EUR', 'EUR'])!
      const owed = (await papers('bill')).filter((each) => each.currency === currency).slice(0, 3)
      const payment_date = onOrAfter(...owed.map(({ issued }) => issued))
      const run = { payment_date, currency, bank_account_id: banks[currency] }
      const lines = owed.map(({ id, left }) => ({ bill_id: id, amount: left }))
      if (owed.length > 0) await c.save('payment_run', run, lines, 'processed')
    },
    async () => {
      const run = one(await idsOf('payment_runs', "status = 'processed'"))
      if (run) await c.move('payment_run', run.id, 'void')
    },
  ]

  let done = 0
  for (let n = 1; n <= 80; n += 1) {
    // New papers and payments come twice as often as the rest.
    const step = Math.floor(next() * (steps.length + 2)) % steps.length
    await steps[step]!().then(
      () => {
        done += 1
      },
      () => {},
    )
    const where = `step ${n}, kind ${step}`
    const pairs =
      await ask<{ key: string; booked: number; expected: number }[]>('ledgra_check_books')
    for (const { key, booked, expected } of pairs) expect(booked, `${where}: ${key}`).toBe(expected)
    const [contacts] = await c.sql<{ owe: number }>(
      'select sum(outstanding_balance)::float as owe from ledgra_contacts where company_id = $1',
      [c.companyId],
    )
    const bookedFor = (kind: string) => pairs.find(({ key }) => key === kind)!.booked
    expect(contacts!.owe, `${where}: contacts`).toBe(
      total([bookedFor('receivables'), -bookedFor('payables')]),
    )
    if (n % 10 > 0) continue
    for (const day of days) {
      const held = netByAccount(await ask<LedgerSum[]>('ledgra_sums', { p_to: day }))
      for (const [p_kind, code, sign] of [
        ['ar', '1200', 1],
        ['ap', '2000', -1],
      ] as const) {
        const owed = await ask<AgedContact[]>('ledgra_aged_detail', { p_kind, p_as_of: day })
        const listed = total(owed.map(({ subtotal }) => subtotal.outstanding))
        // A foreign payment that was written down before an earlier one is a cent off until both are told.
        expect(
          Math.abs(listed - sign * (held.get(c.accounts[code]!) ?? 0)),
          `${where}: ${p_kind} on ${day}`,
        ).toBeLessThan(0.05)
      }
    }
  }
  expect(done).toBeGreaterThan(60)

  // What the customer is told, in each currency.
  await ask('ledgra_make_statements', {
    ...{ p_contact_id: people.invoice, p_from: '2026-11-01', p_to: '2099-12-31' },
  })
  const told = await c.sql(
    `select currency, closing_balance::float as owed from ledgra_customer_statements
     where company_id = $1 and closing_balance <> 0 order by 1`,
    [c.companyId],
  )
  const owed = await c.sql(
    `select currency, sum(amount_due)::float as owed from ledgra_invoices
     where company_id = $1 and amount_due > 0 group by 1 order by 1`,
    [c.companyId],
  )
  expect(told).toEqual(owed)

  // Two returns, the first one filed before what was taken back today: together they owe what the ledger does.
  let due = 0
  for (const [period_start, period_end] of [
    ['2026-11-01', '2026-12-31'],
    ['2027-01-01', '2099-12-31'],
  ]) {
    const p_id = await c.add('ledgra_tax_returns', { period_start, period_end })
    await c.call('ledgra_move_tax_return', { p_id, p_status: 'filed' })
    const [filed] = await c.sql<{ due: number }>(
      "select (totals ->> 'net_due')::float as due from ledgra_tax_returns where id = $1",
      [p_id],
    )
    due += filed!.due
  }
  const held = await c.trialBalance()
  expect(due).toBeCloseTo(-(held['2200'] ?? 0) - (held['1410'] ?? 0), 2)
  await c.backend.close()
})
