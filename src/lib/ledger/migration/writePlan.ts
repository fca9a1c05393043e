import { nameKey } from '#lib/text.ts'
import { documentToWrite } from './documentToWrite.ts'
import type { MigrationLookups, MigrationPlan, PlanSection } from './plan.ts'
import type { BalanceRecord } from './records.ts'
import { accountOfLine, accountResolver } from './resolveAccount.ts'

/** What became of the records of one kind. */
export interface KindResult {
  created: number
  skipped: number
  failed: number
  errors: string[]
}

/** In the order in which they are written. */
export const resultLabels = {
  accounts: 'Chart of accounts',
  contacts: 'Contacts',
  items: 'Items',
  invoices: 'Invoices',
  bills: 'Bills',
  journals: 'Journal entries',
  openingEntry: 'Opening balances',
} as const
export type ResultKey = keyof typeof resultLabels
export type MigrationResult = Record<ResultKey, KindResult>

export interface MigrationProgress {
  kind: ResultKey
  done: number
  total: number
}

/** What the database answers for each record: nothing for one that was written. */
export interface RecordOutcome {
  skipped?: string
  failed?: string
}

/** The company's books, as far as an import needs them. */
interface Books {
  write(kind: string, records: object[]): Promise<RecordOutcome[]>
  accounts(): Promise<MigrationLookups['accounts']>
  contacts(): Promise<MigrationLookups['contacts']>
}

/** So many records go at a time: enough to be quick, few enough to show how far it is. */
const atOnce = 100

/** Writes a plan kind by kind. What can't be written is counted with its reason and holds up nothing else. */
export async function writePlan(
  plan: MigrationPlan,
  books: Books,
  onProgress: (progress: MigrationProgress) => void = () => {},
): Promise<MigrationResult> {
  const write = async <Item>(
    key: ResultKey,
    { creates, skips, errors }: PlanSection<Item>,
    nameOf: (item: Item) => string,
    recordOf: (item: Item) => object,
    { kind = key as string, faultOf = (_: Item): string | undefined => undefined } = {},
  ): Promise<KindResult> => {
    const result = {
      created: 0,
      skipped: skips.length,
      failed: errors.length,
      errors: [...errors],
    }
    const sound = creates.filter((item) => {
      const fault = faultOf(item)
      if (fault) {
        result.failed += 1
        result.errors.push(`${nameOf(item)}: ${fault}`)
      }
      return !fault
    })
    for (let start = 0; start < sound.length; start += atOnce) {
      onProgress({ kind: key, done: start, total: sound.length })
      const part = sound.slice(start, start + atOnce)
      const outcomes = await books.write(kind, part.map(recordOf))
      for (const [index, { skipped, failed }] of outcomes.entries()) {
        if (failed) {
          result.failed += 1
          result.errors.push(`${nameOf(part[index]!)}: ${failed}`)
        } else if (skipped) result.skipped += 1
        else result.created += 1
      }
    }
    return result
  }

  const accounts = await write(
    'accounts',
    plan.accounts,
    ({ code, name }) => `${code} ${name}`.trim(),
    ({ source_type, ...account }) => account,
  )
  const contacts = await write(
    'contacts',
    { ...plan.contacts, creates: [...plan.contacts.creates, ...plan.autoContacts] },
    ({ name }) => name,
    (contact) => contact,
  )
  const items = await write(
    'items',
    plan.items,
    ({ name }) => name,
    (item) => item,
  )

  const contactIds = new Map((await books.contacts()).map(({ id, name }) => [nameKey(name), id]))
  const find = accountResolver(await books.accounts())
  const contactOf = (name: string) => contactIds.get(nameKey(name)) ?? null
  const accountOf = (text: string | null) => (text && find(text, text)?.id) || null

  const invoices = await write(
    'invoices',
    plan.invoices,
    (invoice) => `Invoice ${invoice.invoice_number || invoice.contact_name}`,
    (invoice) => ({
      import_key: invoice.import_key,
      ...documentToWrite(
        invoice,
        invoice.invoice_number,
        contactOf(invoice.contact_name),
        accountOf,
      ),
    }),
  )
  const bills = await write(
    'bills',
    plan.bills,
    (bill) => `Bill ${bill.bill_number || bill.contact_name}`,
    (bill) => ({
      import_key: bill.import_key,
      ...documentToWrite(bill, bill.bill_number, contactOf(bill.contact_name), accountOf),
    }),
  )

  const lineOf = ({ account_code, account_name, ...line }: BalanceRecord) => ({
    ...line,
    account_id: accountOfLine(find, { account_code, account_name, ...line })?.id,
  })
  const faultOf = ({ lines }: { lines: readonly BalanceRecord[] }) => {
    const missing = lines.filter((line) => !accountOfLine(find, line))
    const names = missing.slice(0, 5).map(({ account_name }) => `"${account_name}"`)
    if (missing.length > 0) {
      return `there is no account ${names.join(', ')}${missing.length > 5 ? ' and others' : ''}. Import the chart of accounts too, or add it.`
    }
  }
  const journals = await write(
    'journals',
    plan.journals,
    ({ entry_number, date }) => `Entry ${entry_number ?? date}`,
    ({ lines, description, ...entry }) => ({
      ...entry,
      description: description ?? 'Imported from prior system',
      lines: lines.map(lineOf),
    }),
    { faultOf },
  )
  const { openingEntry: opening, openingRefusal } = plan
  const openingEntry = await write(
    'openingEntry',
    {
      creates: opening ? [opening] : [],
      skips: openingRefusal ? [{ label: 'Trial balance', reason: openingRefusal }] : [],
      errors: [],
    },
    () => 'Opening balances',
    ({ date, lines }) => ({
      date,
      description: 'Opening balances',
      lines: lines.map(lineOf),
    }),
    { kind: 'opening', faultOf },
  )
  if (openingRefusal) openingEntry.errors.push(openingRefusal)
  if (opening && openingEntry.created) openingEntry.errors.push(...opening.errors)
  return { accounts, contacts, items, invoices, bills, journals, openingEntry }
}
