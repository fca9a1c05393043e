import { afterAll, expect, it } from 'vitest'
import type { Json } from '#lib/database.generated.ts'
import { joinBundles, parseMigrationFile } from '#lib/ledger/migration/parseFile.ts'
import { buildMigrationPlan, type MigrationPlan } from '#lib/ledger/migration/plan.ts'
import {
  type MigrationResult,
  type RecordOutcome,
  writePlan,
} from '#lib/ledger/migration/writePlan.ts'
import { habitsBy, settleConventions } from '#lib/tables/conventions.ts'
import { readTableFile } from '#lib/tables/readTableFile.ts'
import { writeWorkbook } from '#lib/tables/writeWorkbook.ts'
import { openTestCompany, type TestCompany } from '../../../../tests/ground/financeCompany.ts'
import { loadMigrationLookups } from './loadMigrationLookups.ts'

type Files = Record<string, string | Uint8Array>

/** Reads files as the page does, in the order in which people choose them. */
function parse(files: Files, sourceId: string, currency: string) {
  return Object.entries(files).map(([name, content]) => {
    const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
    const table = readTableFile(bytes, name)
    const { decimal, dayOrder } = settleConventions(
      table.sheets.flatMap(({ rows }) => rows),
      { ...habitsBy(table.delimiter), dayOrder: 'month-first' },
    )
    return parseMigrationFile(table, {
      sourceId,
      currency,
      decimal,
      dateOrder: dayOrder === 'month-first' ? 'mdy' : 'dmy',
    })
  })
}

const open: TestCompany[] = []
afterAll(async () => {
  for (const { backend } of open) await backend.close()
})

async function company(currency: string) {
  const c = await openTestCompany(currency)
  open.push(c)
  const read = () => loadMigrationLookups(c.companyId, c.owner.client)
  return {
    ...c,
    /** What the preview of these files says, from what the company holds now. */
    plan: async (files: Files, sourceId: string, openingDate: string) => {
      const parsed = parse(files, sourceId, currency)
      const bundle = joinBundles(parsed.map((file) => file.bundle))
      return { parsed, plan: buildMigrationPlan(bundle, await read(), { openingDate }) }
    },
    run: (plan: MigrationPlan) =>
      writePlan(plan, {
        write: async (kind, records) => {
          const { data, error } = await c.owner.client.rpc('ledgra_import_records', {
            p_company_id: c.companyId,
            p_kind: kind,
            p_records: records as unknown as Json,
          })
          if (error) throw error
          return data as unknown as RecordOutcome[]
        },
        accounts: async () => (await read()).accounts,
        contacts: async () => (await read()).contacts,
      }),
    owed: (table: string) =>
      c.sql(
        `select c.name, sum(d.amount_due)::float8 as due from ${table} d join ledgra_contacts c on c.id = d.contact_id
         where d.company_id = $1 and d.status <> 'draft' group by 1 having sum(d.amount_due) > 0 order by 1`,
        [c.companyId],
      ),
  }
}

const counts = (result: MigrationResult) =>
  Object.fromEntries(
    Object.entries(result).map(([kind, { created, skipped, failed }]) => [
      kind,
      [created, skipped, failed],
    ]),
  )

// An online program in the United States: a title above each list, its sums below.
const american: Files = {
  'Customer Contact List.csv': `Northwind Studio LLC
Customer Contact List

Customer,Phone numbers,Email,Terms
Aster Studio,(555) 010-2030,Billing@Aster.example,Net 30
"Bell & Sons, Inc.",,office@bell.example,Due on receipt
Cobalt Labs,,ap@cobalt.example,Net 15
`,
  'Invoice List.csv': `Northwind Studio LLC
Invoice List
"January - December, 2026"

Date,No.,Customer,Due date,Balance,Total,Status
11/03/2026,1041,Aster Studio,12/03/2026,"1,250.00","1,250.00",Overdue
12/18/2026,1042,"Bell & Sons, Inc.",12/18/2026,400.10,"2,400.10",Partially paid
12/01/2026,1043,Cobalt Labs,12/16/2026,0.00,980.55,Paid
12/29/2026,1044,Delta Print,01/28/2027,75.25,75.25,Open
TOTAL,,,,"1,725.35","4,705.90",
`,
  'Unpaid Bills.csv': `Northwind Studio LLC
Unpaid Bills

Vendor,Date,No.,Due date,Amount,Open balance
Harbor Paper,12/05/2026,88,01/04/2027,310.40,310.40
Lumen Works,12/09/2026,88,01/08/2027,"1,002.00",502.00
Total for Lumen Works,,,,"1,002.00",502.00
`,
  'Trial Balance.csv': `Northwind Studio LLC
Trial Balance
"As of December 31, 2026"

Account,Debit,Credit
1010 Business Checking,"18,204.77",
Accounts Receivable,"1,725.35",
Accounts Payable,,812.40
3900 Retained Earnings,,"12,117.72"
Studio Fees,,"9,000.00"
Studio Supplies,"2,000.00",
TOTAL,"21,930.12","21,930.12"
`,
  'Account List.csv': `Account List
Full name,Type,Detail type,Account #
Studio Fees,Income,Service/Fee Income,
Studio Supplies,Expenses,Office Expenses,
`,
}

it('takes over the lists of an online program, once', async () => {
  const c = await company('USD')
  const { parsed, plan } = await c.plan(american, 'online-us', '2026-12-31')
  expect(
    parsed.flatMap(({ units }) => units.map(({ entity, errors }) => [entity, errors])),
  ).toEqual([
    ['contacts', []],
    ['invoices', []],
    ['bills', []],
    ['trial_balance', []],
    ['accounts', []],
  ])
  const first = await c.run(plan)
  expect(first).toMatchObject({ openingEntry: { errors: [] } })
  expect(counts(first)).toEqual({
    accounts: [2, 0, 0],
    contacts: [6, 0, 0],
    items: [0, 0, 0],
    invoices: [4, 0, 0],
    bills: [2, 0, 0],
    journals: [0, 0, 0],
    openingEntry: [1, 0, 0],
  })
  const balances = {
    '1010': 18204.77,
    '1200': 1725.35,
    '2000': -812.4,
    '3900': -12117.72,
  }
  expect(await c.trialBalance()).toMatchObject(balances)
  const owed = [
    { name: 'Aster Studio', due: 1250 },
    { name: 'Bell & Sons, Inc.', due: 400.1 },
    { name: 'Delta Print', due: 75.25 },
  ]
  expect(await c.owed('ledgra_invoices')).toEqual(owed)
  expect(await c.owed('ledgra_bills')).toEqual([
    { name: 'Harbor Paper', due: 310.4 },
    { name: 'Lumen Works', due: 502 },
  ])

  // The same files again, and the same plan from a window that was left open.
  const again = await c.run((await c.plan(american, 'online-us', '2026-12-31')).plan)
  const stale = await c.run(plan)
  for (const result of [again, stale]) {
    expect(Object.values(result).map(({ created, failed }) => [created, failed])).toEqual(
      Array(7).fill([0, 0]),
    )
  }
  expect(await c.trialBalance()).toMatchObject(balances)
  expect(await c.owed('ledgra_invoices')).toEqual(owed)

  // From here on only what is paid posts, and what was paid before still counts.
  const [partly] = await c.sql<{ id: string }>(
    `select id from ledgra_invoices where invoice_number = '1042'`,
  )
  expect(await c.pay('invoice', partly!.id, { amount: 100.1 })).toMatchObject({
    status: 'partial',
    amount_paid: 2100.1,
    amount_due: 300,
  })
  expect(await c.pay('invoice', partly!.id, { amount: 300 })).toMatchObject({ status: 'paid' })
  expect(await c.trialBalance()).toMatchObject({ ...balances, '1090': 400.1, '1200': 1325.25 })
  const [unpaid] = await c.sql<{ id: string }>(
    `select id from ledgra_invoices where invoice_number = '1041'`,
  )
  await expect(c.move('invoice', unpaid!.id, 'void')).rejects.toThrow('opening balances')
})

// A program from Europe: one row for each line, a comma for the cents, days first.
const european: Files = {
  'Verkaufsrechnungen.csv': `*ContactName;EmailAddress;*InvoiceNumber;*InvoiceDate;*DueDate;Total;AmountPaid;*Description;*Quantity;*UnitAmount;LineAmount;TaxAmount;*AccountCode;Status
Möbel Krüger GmbH;buero@krueger.example;RE-2026-118;04/11/2026;18/11/2026;1.428,00;0,00;Eichentisch;2;450,00;900,00;171,00;4000;Approved
;;RE-2026-118;;;;;Lieferung;1;300,00;300,00;57,00;4000;
Atelier Blanc;compta@blanc.example;RE-2026-119;28/11/2026;12/12/2026;1.500;500;Beratung;10;126,050;1.260,50;239,50;4000;Approved
Atelier Blanc;compta@blanc.example;RE-2026-120;02/12/2026;16/12/2026;59,50;0,00;Muster;1;50,00;50,00;9,50;4000;Draft
`,
  'Saldenliste.csv': `Account Code;Account;Debit;Credit
1010;Business Checking;7.250,00;
1200;Accounts Receivable;2.428,00;
2200;Sales Tax Payable;;467,50
3900;Retained Earnings;;9.210,50
`,
}

it('reads a European export by its own marks, line by line', async () => {
  const c = await company('EUR')
  const { plan } = await c.plan(european, 'online', '2026-12-31')
  expect(plan.autoContacts.map(({ name }) => name)).toEqual(['Möbel Krüger GmbH', 'Atelier Blanc'])
  const result = await c.run(plan)
  expect(counts(result)).toMatchObject({ invoices: [3, 0, 0], openingEntry: [1, 0, 0] })
  expect(await c.owed('ledgra_invoices')).toEqual([
    { name: 'Atelier Blanc', due: 1000 },
    { name: 'Möbel Krüger GmbH', due: 1428 },
  ])
  expect(await c.trialBalance()).toEqual({
    '1010': 7250,
    '1200': 2428,
    '2200': -467.5,
    '3900': -9210.5,
  })
  expect(
    await c.sql(
      `select i.invoice_number, i.currency, i.issue_date::text, count(*)::int as lines, sum(l.tax_amount)::float8 as tax
       from ledgra_invoices i join ledgra_invoice_lines l on l.invoice_id = i.id group by 1, 2, 3 order by 1`,
    ),
  ).toEqual([
    {
      invoice_number: 'RE-2026-118',
      currency: 'EUR',
      issue_date: '2026-11-04',
      lines: 2,
      tax: 228,
    },
    {
      invoice_number: 'RE-2026-119',
      currency: 'EUR',
      issue_date: '2026-11-28',
      lines: 1,
      tax: 239.5,
    },
    {
      invoice_number: 'RE-2026-120',
      currency: 'EUR',
      issue_date: '2026-12-02',
      lines: 1,
      tax: 9.5,
    },
  ])
  // A draft was in no books: sent from here, it posts like any other.
  const [draft] = await c.sql<{ id: string }>(
    `select id from ledgra_invoices where status = 'draft'`,
  )
  await c.move('invoice', draft!.id, 'sent')
  expect(await c.trialBalance()).toMatchObject({ '1200': 2487.5, '2200': -477, '4000': -50 })
})

interface Row {
  [column: string]: string | number | null
}
const sheet = (name: string, rows: Row[], days: string[] = []) => ({
  name,
  above: [`${name} of Northwind`],
  columns: Object.keys(rows[0]!).map((header) => ({
    header,
    value: (row: unknown) => (row as Row)[header],
    ...(days.includes(header) && { kind: 'day' as const }),
  })),
  rows,
})

it('takes a workbook with everything in it, and says what can’t come along', async () => {
  const c = await company('USD')
  const workbook = await writeWorkbook([
    sheet('Nominal accounts', [
      { 'Nominal code': 4010, Name: 'Workshop sales', Type: 'Sales' },
      { 'Nominal code': 5010, Name: 'Timber', Type: 'Direct Expenses' },
      { 'Nominal code': 9999, Name: 'Suspense', Type: 'Odd things' },
    ]),
    sheet('Products', [
      { 'Item name': 'Oak board', SKU: 'OAK-1', 'Sales price': 39.9, 'Purchase price': 21.35 },
      { 'Item name': 'Fitting', SKU: 'FIT', 'Sales price': 80, 'Purchase price': null },
    ]),
    sheet(
      'Journal',
      [
        {
          'Journal no': 'J7',
          Date: '2026-12-20',
          Account: '5010 Timber',
          Debit: 120.5,
          Credit: null,
        },
        {
          'Journal no': 'J7',
          Date: '2026-12-20',
          Account: 'Business Checking',
          Debit: null,
          Credit: 120.5,
        },
        {
          'Journal no': 'J8',
          Date: '2027-01-04',
          Account: '1010',
          Debit: 99.99,
          Credit: null,
        },
        {
          'Journal no': 'J8',
          Date: '2027-01-04',
          Account: 'Workshop sales',
          Debit: null,
          Credit: 99.99,
        },
        { 'Journal no': 'J9', Date: '2027-01-05', Account: 'Nowhere', Debit: 5, Credit: null },
        {
          'Journal no': 'J9',
          Date: '2027-01-05',
          Account: 'Workshop sales',
          Debit: null,
          Credit: 5,
        },
        { 'Journal no': 'J10', Date: '2027-01-05', Account: 'Timber', Debit: 5, Credit: null },
        {
          'Journal no': 'J10',
          Date: '2027-01-05',
          Account: 'Workshop sales',
          Debit: null,
          Credit: 6,
        },
      ],
      ['Date'],
    ),
    sheet('Trial balance', [
      { 'Nominal code': '1010', Account: 'Business Checking', Debit: 1000.1, Credit: null },
      { 'Nominal code': '5010', Account: 'Timber', Debit: 120.5, Credit: null },
      { 'Nominal code': '4010', Account: 'Workshop sales', Debit: null, Credit: 1110.6 },
    ]),
    sheet(
      'Purchase invoices',
      [
        {
          Supplier: 'Harbor Paper',
          'Invoice no': 'A1',
          'Invoice date': '2026-12-30',
          Currency: 'GBP',
          Total: 50,
        },
        {
          Supplier: 'Harbor Paper',
          'Invoice no': null,
          'Invoice date': '2026-12-30',
          Currency: 'USD',
          Total: 12.5,
        },
      ],
      ['Invoice date'],
    ),
  ])
  const files = { 'Everything.xlsx': new Uint8Array(await workbook.arrayBuffer()) }
  const { plan } = await c.plan(files, 'desktop', '2026-12-31')
  expect(plan.openingEntry?.errors).toEqual([
    'Source trial balance was off by 10.00; a balancing line to Retained Earnings was added.',
  ])
  const result = await c.run(plan)
  expect(counts(result)).toEqual({
    accounts: [2, 0, 1],
    contacts: [1, 0, 0],
    items: [2, 0, 0],
    // No rate for pounds is known.
    bills: [1, 0, 1],
    invoices: [0, 0, 0],
    // One was before the opening day, one names an account that isn't there, and one never balanced.
    journals: [1, 1, 1],
    openingEntry: [1, 0, 0],
  })
  expect(result.bills.errors[0]).toContain('no exchange rate for GBP')
  expect(result.journals.errors[0]).toContain('"Nowhere"')
  expect(await c.trialBalance()).toMatchObject({ '1010': 1100.09, '3900': -10 })
  expect(
    await c.sql('select sku, unit_price::text, cost_price::text from ledgra_items order by 1'),
  ).toEqual([
    { sku: 'FIT', unit_price: '80', cost_price: '0' },
    { sku: 'OAK-1', unit_price: '39.9', cost_price: '21.35' },
  ])

  // With a rate set, the same workbook brings what was missing and nothing else.
  await c.sql(
    `update ledgra_companies set settings = settings || '{"fx": {"manual_rates": {"GBP": 0.8}}}' where id = $1`,
    [c.companyId],
  )
  const again = await c.run((await c.plan(files, 'desktop', '2026-12-31')).plan)
  expect(counts(again)).toMatchObject({ items: [0, 2, 0], bills: [1, 1, 0], journals: [0, 2, 1] })
})

it('imports for those who may post alone', async () => {
  const c = await company('USD')
  const stranger = await c.backend.user('stranger')
  const { error } = await stranger.client.rpc('ledgra_import_records', {
    p_company_id: c.companyId,
    p_kind: 'contacts',
    p_records: [{ name: 'Mallory', contact_type: 'customer' }],
  })
  expect(error).toBeTruthy()
  expect(await c.sql('select from ledgra_contacts')).toEqual([])
})
