/** What people could do to books that aren't theirs to change, or that would no longer agree. */
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest'
import type { TestUser } from '../../../../tests/ground/backend.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { tradeFaults } from '../../../../tests/ground/tradeFaults.ts'
import { workTime } from '../../../../tests/ground/workTime.ts'

/**
 * All tests here share this one company and these records, filled in by `beforeAll`. They run in
 * order on the same books, so approval rules, rates, schedules and contacts that one test leaves
 * behind are still there for the next.
 */
let c: TestCompany
let customer: string
let vendor: string
let item: string
let main: string
let branch: string
/**
 * The day in UTC, taken once when the module loads, so every document of the run carries the same
 * date.
 */
const today = new Date().toISOString().slice(0, 10)
const dates = { issue_date: today, due_date: today }
/**
 * `more` is spread last and so replaces the defaults: `line(10, { quantity: 5 })` is five at 10,
 * not one.
 */
const line = (unit_price: number, more: object = {}) => ({
  description: 'Desk lamp',
  quantity: 1,
  unit_price,
  ...more,
})
/**
 * `more` comes after the customer and the dates and can replace either.
 */
const invoice = (lines: object[], status?: string, more: object = {}) =>
  c.save('invoice', { contact_id: customer, ...dates, ...more }, lines, status)
/**
 * Works as `invoice` does, for the vendor. `who` saves it as another user, which the approval test
 * needs because the bill's writer matters there. Without a status the bill stays a draft.
 */
const bill = (lines: object[], status?: string, more: object = {}, who?: TestUser) =>
  c.save('bill', { contact_id: vendor, ...dates, ...more }, lines, status, {}, who)

// The contacts, warehouses and item come first because the opening stock refers to their ids. Ten
// pieces at 5.333333 come to 53.33333, which is no whole number of cents, so stock values have to
// be rounded from the start.
beforeAll(async () => {
  c = await openTestCompany()
  customer = await c.add('ledgra_contacts', { name: 'Aster Studio' })
  vendor = await c.add('ledgra_contacts', { name: 'Lumen Works', contact_type: 'vendor' })
  main = await c.add('ledgra_warehouses', { name: 'Main', is_default: true })
  branch = await c.add('ledgra_warehouses', { name: 'Branch' })
  item = await c.add('ledgra_items', { name: 'Desk lamp', track_inventory: true })
  await c.call('ledgra_post_opening_stock', {
    p_company_id: c.companyId,
    p_opening: { posting_date: today },
    p_lines: [{ item_id: item, warehouse_id: main, quantity: 10, unit_cost: 5.333333 }],
  })
})
// Runs after each test, also those that only try what is refused: an attempt that failed halfway
// and left something in the books would show up here.
afterEach(async () => {
  expect(await tradeFaults(c)).toEqual({})
})
afterAll(() => c.backend.close())

/** Someone who keeps the company's books without being its administrator. */
async function bookkeeper(name: string) {
  // The membership is written straight into the table, as an editor of the company's workspace.
  // Tests that need narrower rights add a `ledgra_members` row with a role for the same email
  // afterwards.
  const user = await c.backend.user(name)
  await c.sql(
    `insert into workspace_members (workspace_id, user_id, role)
     select workspace_id, $2, 'editor' from ledgra_companies where id = $1`,
    [c.companyId, user.id],
  )
  return user
}

// Mallory writes the bills, junior asks for approval and chief decides. The rule asks for approval
// of bills from 100 dollars up, and each later step tries to get a bill of 5,000 past it by a
// different way of valuing its currency.
it('lets nobody approve what they wrote, or pass a rule with a rate of their own', async () => {
  const [mallory, junior, chief] = await Promise.all(['mallory', 'junior', 'chief'].map(bookkeeper))
  const rule = { name: 'Over 100', document_type: 'bill', min_amount: 100 }
  const id = await c.add('ledgra_approval_rules', { ...rule, approver_ids: [mallory!.id] })
  const own = await bill([line(5000)], undefined, {}, mallory)
  // Asked by junior, so the refusal depends on who wrote the bill and not on who asks. It is a
  // function because it is asked again once the rule has a second approver.
  const ask = () => junior!.client.rpc('ledgra_ask_for_approval', { p_kind: 'bill', p_id: own.id })
  expect((await ask()).error?.message).toMatch('Whoever wrote this is the only approver')
  await c.owner.client
    .from('ledgra_approval_rules')
    .update({ approver_ids: [mallory!.id, chief!.id] })
    .eq('id', id)
    .throwOnError()
  // The rule now names both, yet the request goes to chief alone: the writer is left out of the
  // approvers.
  expect((await ask()).data).toMatchObject([{ approver_ids: [chief!.id] }])

  // What they agreed to is what is bought, not its price alone.
  const request = (await ask()).data![0]!.id
  await chief!.client
    .rpc('ledgra_decide_approval', { p_request_id: request, p_decision: 'approved' })
    .throwOnError()
  // Saves the same bill again at the same price, with only the description free to differ.
  const changed = (description: string) =>
    c.save('bill', { id: own.id }, [line(5000, { description })], undefined, {}, mallory)
  const statusOf = () =>
    c.sql('select status from ledgra_approval_requests where id = $1', [request])
  // This is word for word what was approved, so saving it again leaves the approval standing. The
  // next save changes only the description, and that cancels it.
  await changed('Desk lamp')
  expect(await statusOf()).toEqual([{ status: 'approved' }])
  await changed('A holiday')
  expect(await statusOf()).toEqual([{ status: 'cancelled' }])

  await c.call('ledgra_merge_settings', {
    p_company_id: c.companyId,
    p_patch: { fx: { manual_rates: { EUR: 0.9 } } },
  })
  // Their own rates come before one that the company has set.
  const rates = mallory!.client.from('ledgra_fx_rates')
  // Rates say how much of the quoted currency one dollar buys, so amounts are divided by them. At
  // the company's 0.9, 5,000 euros are about 5,556 dollars; at the bill's own rate of 1,000 they
  // would be 5, far below the rule's 100.
  const euro = { base_currency: 'USD', quote_currency: 'EUR', rate: 100_000, rate_date: today }
  await rates.insert({ company_id: c.companyId, ...euro }).throwOnError()
  const cheap = { currency: 'EUR', exchange_rate: 1000 }
  await expect(bill([line(5000)], 'awaiting_payment', cheap, mallory)).rejects.toThrow(
    'Submit this bill for approval first.',
  )
  // Nor with one that they typed for the whole company, however long ago.
  const typed = { company_id: c.companyId, base_currency: 'USD', rate: 100_000, rate_date: today }
  await mallory!.client
    .from('ledgra_fx_rates')
    .insert({ ...typed, quote_currency: 'CHF' })
    .throwOnError()
  // Makes every stored rate look 90 days old, so that the franc rate isn't refused merely for
  // being new. It is still mallory's own: at 100,000 the bill would be worth 0.05 dollars.
  await c.sql(`update ledgra_fx_rates set created_at = created_at - interval '90 days'`)
  const odd = { currency: 'CHF', exchange_rate: 100_000 }
  await expect(bill([line(5000)], 'awaiting_payment', odd, mallory)).rejects.toThrow(
    'Submit this bill for approval first.',
  )
  // While nobody else says what a currency is worth, it is judged by its usual size: 1,000 yen are no hundred dollars.
  const yen = { currency: 'JPY', exchange_rate: 150 }
  // 1,000 yen at 150 are about 6.67 dollars, so no approval is needed. Taken as 1,000 dollars, the
  // bill would have been stopped by the rule.
  const fare = await bill([line(1000)], 'awaiting_payment', yen, mallory)
  expect(fare.status).toBe('awaiting_payment')
  // Nor by changing one that the company has had for days.
  await c.sql(
    `insert into ledgra_fx_rates (company_id, rate_date, base_currency, quote_currency, rate, created_at, updated_at)
     select $1, current_date - days, 'USD', 'SEK', 10, now() - interval '9 days', now() - interval '9 days'
     from unnest('{0,9}'::int[]) days`,
    [c.companyId],
  )
  // Matches by currency alone and so changes both krona rows, today's and the one of nine days
  // ago. At the old rate of 10 the bill is worth 500 dollars and needs approval; at the new one it
  // would be worth 0.05.
  await mallory!.client
    .from('ledgra_fx_rates')
    .update({ rate: 100_000 })
    .match({ quote_currency: 'SEK' })
    .throwOnError()
  const replaced = { currency: 'SEK', exchange_rate: 100_000 }
  await expect(bill([line(5000)], 'awaiting_payment', replaced, mallory)).rejects.toThrow(
    'Submit this bill for approval first.',
  )
  const opened = { status: 'awaiting_payment', contact_id: vendor, currency: 'USD', ...dates }
  const amounts = { subtotal: 5000, tax_total: 0, total: 5000, amount_paid: 0 }
  // The import reports a refused record in its result instead of failing as a whole, so the
  // message is read from `data`. The bill is in dollars here: an import is held to the same rule
  // as a save.
  const imported = await mallory!.client.rpc('ledgra_import_records', {
    p_company_id: c.companyId,
    p_kind: 'bills',
    p_records: [{ ...opened, ...amounts, number: 'L-7', lines: [{ ...line(5000), amount: 5000 }] }],
  })
  expect(imported.data).toEqual([{ failed: 'Submit this bill for approval first.' }])
})

it('keeps bank details, recurring bills and commissions with those whose work they are', async () => {
  const sells = await bookkeeper('seller')
  const buys = await bookkeeper('buyer')
  for (const [{ email }, area] of [
    [sells, 'sales'],
    [buys, 'purchases'],
  ] as const) {
    // Each role may view and edit one area only, so whatever the two users can do differently
    // comes from that area.
    const role_id = await c.add('ledgra_roles', {
      name: area,
      permissions: { [area]: ['view', 'edit'] },
    })
    await c.add('ledgra_members', { email, role_id })
  }
  const bank = ({ client }: TestUser) =>
    client
      .from('ledgra_contact_bank_details')
      .upsert({ id: vendor, company_id: c.companyId, bank_iban: 'X1' })
  // The date far ahead keeps these schedules from falling due when a later test starts the runner,
  // which counts what it ran. That test also leaves out the name `Rent`.
  const repeat = ({ client }: TestUser, source_type: string) =>
    client.from('ledgra_recurring_schedules').insert({
      ...{ company_id: c.companyId, name: 'Rent', contact_id: vendor, source_type },
      ...{ frequency: 'monthly', next_date: '2999-01-01' },
    })
  const rate = ({ client }: TestUser) =>
    client
      .from('ledgra_commission_plans')
      .insert({ company_id: c.companyId, name: 'Mine', rate: 100 })
  // The answers stand in the order of the calls: bank details, recurring bill, recurring invoice,
  // commission plan. True means that it was allowed.
  const outcomes = async (who: TestUser) =>
    (await Promise.all([bank(who), repeat(who, 'bill'), repeat(who, 'invoice'), rate(who)])).map(
      ({ error }) => !error,
    )
  // The seller goes first, while the vendor has no bank details yet. The buyer's turn then creates
  // them, which is why the same upsert by the same buyer is refused just after.
  expect(await outcomes(sells)).toEqual([false, false, true, false])
  expect(await outcomes(buys)).toEqual([true, true, false, false])
  // Where a supplier is paid already, only those who may pay say otherwise, also by way of a new one.
  expect((await bank(buys)).error?.code).toBe('42501')
  const details = buys.client.from('ledgra_contact_bank_details')
  // A delete that finds no row it may touch is no error, so the rows it gives back are checked
  // instead.
  expect((await details.delete().eq('id', vendor).select()).data).toEqual([])

  const paid = await c.add('ledgra_contacts', { name: 'Paid', contact_type: 'vendor' })
  await c.add('ledgra_contact_bank_details', { id: paid, bank_iban: 'X2' })
  // Deleting the contact would be a way round to its bank details, so the seller is refused that
  // as well.
  const gone = await sells.client.from('ledgra_contacts').delete().eq('id', paid)
  expect(gone.error?.code).toBe('42501')

  // What a contact is called is anyone's who sells; whose bills are paid isn't.
  const twin = await c.add('ledgra_contacts', { name: 'Twin', contact_type: 'customer' })
  // The outcome of this update isn't looked at: whether or not it takes effect, the merge that
  // follows must be refused.
  await sells.client.from('ledgra_contacts').update({ contact_type: 'customer' }).eq('id', vendor)
  const merged = await sells.client.rpc('ledgra_merge_contacts', {
    ...{ p_source_id: vendor, p_target_id: twin },
  })
  expect(merged.error?.message).toMatch('doesn')
  // Puts the vendor's type back, since the later tests save bills and purchase orders for the same
  // contact.
  await c.owner.client.from('ledgra_contacts').update({ contact_type: 'vendor' }).eq('id', vendor)
})

it('gives whoever hands in expenses names to choose among, and no balances', async () => {
  const drives = await bookkeeper('driver')
  const permissions = { expenses: ['view', 'edit'] }
  const role_id = await c.add('ledgra_roles', { name: 'Drives', permissions })
  await c.add('ledgra_members', { email: drives.email, role_id })
  // The account has a real IBAN and a balance, so there is something that the list of names could
  // give away.
  await c.add('ledgra_bank_accounts', {
    ...{ account_name: 'Main', account_id: c.accounts['1010'], iban: 'X2', balance: 70 },
  })
  // For both tables the whole rows stay hidden, while `ledgra_names` still answers with entries to
  // choose from.
  for (const table of ['ledgra_contacts', 'ledgra_bank_accounts'] as const) {
    expect((await drives.client.from(table).select()).data).toEqual([])
    const names = await drives.client.rpc('ledgra_names', {
      p_company_id: c.companyId,
      p_kind: table.replace('ledgra_', ''),
    })
    expect(names.data).not.toEqual([])
    expect(JSON.stringify(names.data)).not.toMatch(/iban|balance/)
  }
  // Nor do they use up numbers, or write into the log.
  const company = { p_company_id: c.companyId }
  const invoices = { ...company, p_sequence_type: 'invoice', p_fallback_prefix: 'INV' }
  const note = { ...company, p_entity_id: 'any', p_action: 'archive_alert.force_heal' }
  const used = [
    await drives.client.rpc('ledgra_allocate_next_number', invoices),
    await drives.client.rpc('ledgra_log_alert', note),
  ]
  // 42501 is the Postgres code for insufficient privilege: the calls fail for want of a right, not
  // because of their arguments.
  expect(used.map(({ error }) => error?.code)).toEqual(['42501', '42501'])
})

it('numbers on behind thousands of imported documents at once, and fills what they left free', async () => {
  // Each call takes a number for good, even though no entry is written with it.
  const next = async () =>
    (
      await c.sql<{ number: string }>(`select app.next_number($1, 'journal') as number`, [
        c.companyId,
      ])
    )[0]!.number
  // Cuts off the `JE-` and keeps the figure, from which the imported entries count on.
  const last = Number((await next()).slice(3))
  await c.sql(
    `insert into ledgra_journal_entries (company_id, entry_number, date, description)
     select $1, 'JE-' || $2::int + n, '2026-01-01', '' from generate_series(1, 20000) n where n <> 15000`,
    [c.companyId, last],
  )
  const began = workTime()
  // With `last` at 7, the import fills 8 to 20007 except 15007. The first call gets the gap,
  // JE-15007, and the second goes on behind the import with JE-20008.
  expect([await next(), await next()]).toEqual([`JE-${last + 15_000}`, `JE-${last + 20_001}`])
  expect(workTime() - began).toBeLessThan(1000)
})

it('changes what is owed by invoices, bills and their payments alone', async () => {
  const [accounts] = await c.sql<{ receivables: string; payables: string }>(
    `select app.posting_account($1, 'receivables') as receivables, app.posting_account($1, 'payables') as payables`,
    [c.companyId],
  )
  for (const account_id of Object.values(accounts!)) {
    const company = { p_company_id: c.companyId }
    // Functions rather than promises, so that each attempt starts only when its turn comes and its
    // refusal is awaited. All five run against both the receivables and the payables account.
    const attempts = [
      () => invoice([line(10, { account_id })], 'sent'),
      () => bill([line(10, { account_id })], 'awaiting_payment'),
      () => c.save('retainer', { contact_id: customer, amount: 5, account_id }, undefined, 'open'),
      () =>
        c.call('ledgra_post_adjustment', {
          ...company,
          p_header: { adjustment_date: today, shrinkage_account_id: account_id },
          p_lines: [{ item_id: item, warehouse_id: main, quantity_delta: -1, reason: 'theft' }],
        }),
      () =>
        c.call('ledgra_issue_transfer', {
          ...company,
          p_header: {
            transfer_date: today,
            from_warehouse_id: main,
            to_warehouse_id: branch,
            in_transit_account_id: account_id,
          },
          p_lines: [{ item_id: item, quantity: 1 }],
        }),
    ]
    for (const attempt of attempts) {
      await expect(attempt()).rejects.toThrow('holds what open invoices and bills come to')
    }
  }
  // Even one cent can't be settled from a draft, as the bill would then be paid without ever
  // having been owed.
  const cent = await bill([line(0.01)])
  await expect(c.move('bill', cent.id, 'paid')).rejects.toThrow('Draft bills cannot be paid')
})

it('records a payment once, however often it is sent', async () => {
  const { id } = await invoice([line(100)], 'sent')
  const other = await invoice([line(100)], 'sent')
  // The id is chosen by the sender, and it is what marks a repeated payment as the same one.
  const payment = { id: crypto.randomUUID(), amount: 40 }
  // Three arrive at once and a fourth follows, yet 40 is paid and 60 still due. Counted each time,
  // they would come to 160 on an invoice of 100.
  await Promise.all([1, 2, 3].map(() => c.pay('invoice', id, payment)))
  expect(await c.pay('invoice', id, payment)).toMatchObject({ amount_paid: 40, amount_due: 60 })
  // Sixty would fit what is still due, so only the used id stands in the way. The same id is then
  // refused on another invoice, both as a payment and by way of marking it paid.
  await expect(c.pay('invoice', id, { ...payment, amount: 60 })).rejects.toThrow('recorded already')
  await expect(c.pay('invoice', other.id, payment)).rejects.toThrow('recorded already')
  await expect(c.move('invoice', other.id, 'paid', { id: payment.id })).rejects.toThrow(
    'recorded already',
  )
})

it('counts goods on their own order and invoice', async () => {
  const order = (kind: string, more: object) =>
    c.save(kind, more, [line(10, { item_id: item, quantity: 5 })], 'sent')
  // Table and column are put into the statement as they are, so they must be names written in this
  // test; the id is passed as a parameter.
  const lineOf = async (table: string, column: string, id: string) =>
    (await c.sql<{ id: string }>(`select id from ${table} where ${column} = $1`, [id]))[0]!.id
  const bought = { contact_id: vendor, order_date: today }
  // Two orders alike in vendor, item, quantity and price, so only the id of the line tells which
  // one the goods belong to.
  const [mine, other] = [
    await order('purchase_order', bought),
    await order('purchase_order', bought),
  ]
  const po_line_id = await lineOf('ledgra_purchase_order_lines', 'po_id', other.id)
  const elsewhere = "isn't on the document that this is for"
  const received = [{ po_line_id, item_id: item, received_quantity: 2 }]
  const receipt = (po_id: string) =>
    c.save('goods_receipt', { po_id, receipt_date: today }, received, 'posted')
  await expect(receipt(mine.id)).rejects.toThrow(elsewhere)
  expect((await receipt(other.id)).status).toBe('posted')
  // Names no order line at all, which is refused just like a line of another order.
  const unordered = [{ item_id: item, received_quantity: 1000, unit_cost: 999 }]
  await expect(
    c.save('goods_receipt', { po_id: mine.id, receipt_date: today }, unordered, 'posted'),
  ).rejects.toThrow(elsewhere)

  const sold = await invoice([line(100)], 'sent')
  const original_invoice_line_id = await lineOf('ledgra_invoice_lines', 'invoice_id', sold.id)
  const back = [{ original_invoice_line_id, item_id: item, quantity: 1, unit_price: 100 }]
  const take = (original_invoice_id: string) =>
    c.save('sales_return', { contact_id: customer, original_invoice_id }, back, 'received')
  const another = await invoice([line(1)], 'sent')
  // The wrong invoice is tried first, while nothing has been taken back yet; the same return then
  // goes through on the right one.
  await expect(take(another.id)).rejects.toThrow(elsewhere)
  expect((await take(sold.id)).status).toBe('received')
})

it('keeps one record from stopping the others', async () => {
  // A day that no page can show, and texts that every list would carry along.
  await expect(
    c.save('estimate', { contact_id: customer, issue_date: today, expiry_date: 'infinity' }, [
      line(1),
    ]),
  ).rejects.toThrow('days_of_our_time')
  await expect(c.add('ledgra_contacts', { name: 'X', notes: 'x'.repeat(5e6) })).rejects.toThrow(
    'modest_texts',
  )
  // The limit also holds for text inside a JSON column, not just for plain ones.
  const fat = { name: 'Y', billing_address: { line1: 'x'.repeat(5e6) } }
  await expect(c.add('ledgra_contacts', fat)).rejects.toThrow('modest_texts')

  // Due today unless told otherwise, so the runner below picks up the schedules that are saved.
  const schedule = (name: string, lines: unknown, next_date = today) =>
    c.add('ledgra_recurring_schedules', {
      ...{ name, contact_id: customer, source_type: 'invoice', frequency: 'daily', next_date },
      template_data: { lines },
    })
  await expect(schedule('Mistyped', [line(1)], '1927-01-01')).rejects.toThrow(
    'within the last year',
  )
  // One line more than the 5,000 allowed.
  const endless = Array(5001).fill(line(1))
  await expect(schedule('Endless', endless)).rejects.toThrow('At most 5,000 lines')
  // This can be saved although its lines are no list; the error comes only when it is run.
  await schedule('Broken', { not: 'a list' })
  await schedule('Whole', [line(7)])
  const { data } = await c.owner.client.functions.invoke('ledgra-recurring-runner')
  // The broken schedule counts as run too. It makes nothing and keeps its error, while the other
  // still makes its invoice.
  expect(data).toEqual({ ran: 2 })
  expect(
    await c.sql(
      `select name, made_count, last_error is null as is_well from ledgra_recurring_schedules where name <> 'Rent' order by name`,
    ),
  ).toEqual([
    { name: 'Broken', made_count: 0, is_well: false },
    { name: 'Whole', made_count: 1, is_well: true },
  ])
})

it('shows outsiders no file as a logo that its chooser may not open', async () => {
  const [company] = await c.sql<{ workspace_id: string }>(
    'select workspace_id from ledgra_companies where id = $1',
    [c.companyId],
  )
  // A second company in the same workspace, whose list of people has finance as a mere employee.
  const closed = await c.backend.company(c.owner, company!.workspace_id)
  const finance = await bookkeeper('finance')
  const people = [{ email: finance.email, role: 'employee' }]
  await c.owner.client
    .rpc('sharewick_merge_settings', { p_company_id: closed, p_patch: { access: { people } } })
    .throwOnError()
  // As an administrator here, finance may change this company's logo, so a refusal below is about
  // the file that the address names.
  await c.add('ledgra_members', { email: finance.email, role: 'ledgra_admin' })
  // Selecting the id makes a change visible: an update that reaches no row would give an empty
  // list and no error.
  const choose = (path: string, host = 'files.example') =>
    finance.client
      .from('ledgra_companies')
      .update({ logo_url: `https://${host}/orvane-hub/${company!.workspace_id}/${path}` })
      .eq('id', c.companyId)
      .select('id')
  expect((await choose(`sharewick/${closed}/board.pdf`)).error?.code).toBe('42501')
  // Nor in an address that seems to name another file first.
  const twofold = await choose(`sharewick/${closed}/board.pdf`, 'files.example/orvane-hub.x')
  expect(twofold.error?.code).toBe('42501')
  expect((await choose(`fiscora/companies/${c.companyId}/logo.png`)).data).toHaveLength(1)
})
