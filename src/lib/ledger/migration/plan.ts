import type { Day } from '#lib/day.ts'
import { exactSum } from '#lib/number.ts'
import { nameKey } from '#lib/text.ts'
import { sumOf } from './balanceRows.ts'
import { documentAmounts } from './documentToWrite.ts'
import type {
  AccountRecord,
  BalanceRecord,
  BillRecord,
  ContactRecord,
  DocumentRecord,
  InvoiceRecord,
  ItemRecord,
  JournalRecord,
  MigrationBundle,
} from './records.ts'

/** What the company holds before the import. */
export interface MigrationLookups {
  accounts: { id: string; code: string | null; name: string; sub_type: string | null }[]
  contacts: { id: string; name: string; contact_type: string }[]
  items: { id: string; name: string; sku: string | null }[]
  /** In lower case, with the keys under which earlier imports came. */
  invoiceNumbers: ReadonlySet<string>
  /** The same, each number with its vendor, as `billKey` gives them. */
  billNumbers: ReadonlySet<string>
  journalNumbers: ReadonlySet<string>
  /** The opening balances that stand. */
  opening: { number: string | null; date: Day } | null
}

/** What a record is known by when its file is imported again, whatever became of its name meanwhile. */
export type Keyed<Record> = Record & { import_key: string }

export interface PlanSection<Record> {
  creates: Record[]
  skips: { label: string; reason: string }[]
  errors: string[]
}

export interface OpeningEntry {
  date: Day
  lines: BalanceRecord[]
  /** Notes about the entry. */
  errors: string[]
  totalDebit: number
  totalCredit: number
}

export interface MigrationPlan {
  accounts: PlanSection<AccountRecord>
  contacts: PlanSection<ContactRecord>
  items: PlanSection<ItemRecord>
  invoices: PlanSection<Keyed<InvoiceRecord>>
  bills: PlanSection<Keyed<BillRecord>>
  journals: PlanSection<Keyed<JournalRecord>>
  openingEntry: OpeningEntry | null
  /** Why the trial balance of the upload isn't posted. */
  openingRefusal: string | null
  autoContacts: ContactRecord[]
}

const emptySection = <Record>(): PlanSection<Record> => ({ creates: [], skips: [], errors: [] })

/** The longest name that a record of ours can have. */
const isTooLong = (kind: string, name: string, most: number) =>
  name.length > most &&
  `${kind} "${name.slice(0, 40)}…": the name is longer than ${most} characters`

export function planAccounts(
  records: readonly AccountRecord[],
  { accounts }: Pick<MigrationLookups, 'accounts'>,
): PlanSection<AccountRecord> {
  const plan = emptySection<AccountRecord>()
  const codes = new Set(accounts.map(({ code }) => nameKey(code ?? '')).filter(Boolean))
  const names = new Set(accounts.map(({ name }) => nameKey(name)))
  const ofUpload = new Set<string>()
  for (const record of records) {
    const code = nameKey(record.code)
    const name = nameKey(record.name)
    const long = isTooLong('Account', record.name, 120)
    if (code && codes.has(code)) {
      plan.skips.push({
        label: `${record.code} ${record.name}`,
        reason: ofUpload.has(code) ? 'duplicate code in upload' : 'account code already exists',
      })
    } else if (!code && names.has(name)) {
      plan.skips.push({ label: record.name, reason: 'account name already exists' })
    } else if (!record.account_type) {
      plan.errors.push(
        `Account "${record.name}": source type "${record.source_type || '(blank)'}" could not be mapped — row skipped. Re-import after fixing the Type column, or add it manually.`,
      )
    } else if (long) {
      plan.errors.push(long)
    } else {
      plan.creates.push(record)
      if (code) {
        codes.add(code)
        ofUpload.add(code)
      }
      names.add(name)
    }
  }
  return plan
}

/** Someone who is a customer in one list and a vendor in another is one contact, and both. */
export function planContacts(
  records: readonly ContactRecord[],
  { contacts }: Pick<MigrationLookups, 'contacts'>,
): { section: PlanSection<ContactRecord>; knownNames: Set<string> } {
  const section = emptySection<ContactRecord>()
  const existing = new Set(contacts.map(({ name }) => nameKey(name)))
  const added = new Map<string, number>()
  for (const record of records) {
    const name = nameKey(record.name)
    const index = added.get(name)
    const long = isTooLong('Contact', record.name, 120)
    if (existing.has(name)) {
      section.skips.push({ label: record.name, reason: 'contact already exists' })
    } else if (long) {
      section.errors.push(long)
    } else if (index === undefined) {
      added.set(name, section.creates.push(record) - 1)
    } else {
      const first = section.creates[index]!
      const isOther = first.contact_type !== record.contact_type
      section.creates[index] = isOther ? { ...first, contact_type: 'both' } : first
      section.skips.push({
        label: record.name,
        reason: isOther ? 'joined with the contact of that name' : 'duplicate name in upload',
      })
    }
  }
  return { section, knownNames: new Set([...existing, ...added.keys()]) }
}

export function planItems(
  records: readonly ItemRecord[],
  { items }: Pick<MigrationLookups, 'items'>,
): PlanSection<ItemRecord> {
  const plan = emptySection<ItemRecord>()
  const skus = new Set(items.map(({ sku }) => nameKey(sku ?? '')).filter(Boolean))
  const names = new Set(items.map(({ name }) => nameKey(name)))
  for (const record of records) {
    const long = isTooLong('Item', record.name, 200)
    if (record.sku && skus.has(nameKey(record.sku))) {
      plan.skips.push({ label: record.name, reason: `SKU ${record.sku} already exists` })
    } else if (names.has(nameKey(record.name))) {
      plan.skips.push({ label: record.name, reason: 'item name already exists' })
    } else if (long) {
      plan.errors.push(long)
    } else {
      plan.creates.push(record)
      names.add(nameKey(record.name))
    }
  }
  return plan
}

/** Two vendors may use the same number. */
export const billKey = (number: string, vendor: string | null | undefined): string =>
  `${nameKey(number)} of ${nameKey(vendor ?? '')}`

/** Equal keys count up, so that two equal records of one file are two. */
function countedKeys(): (key: string) => string {
  const counts = new Map<string, number>()
  return (key) => {
    const count = (counts.get(key) ?? 0) + 1
    counts.set(key, count)
    return count === 1 ? key : `${key} #${count}`
  }
}

/** `keyOf` tells a numbered document from others: by its number alone, unless said otherwise. */
export function planDocuments<Document extends DocumentRecord>(
  documents: readonly Document[],
  numberOf: (document: Document) => string,
  existing: ReadonlySet<string>,
  word: 'invoice' | 'bill',
  keyOf: (document: Document) => string = (document) => nameKey(numberOf(document)),
): PlanSection<Keyed<Document>> {
  const plan = emptySection<Keyed<Document>>()
  const taken = new Set<string>()
  const counted = countedKeys()
  for (const document of documents) {
    const { contact_name: contact, issue_date: date } = document
    const number = numberOf(document).trim()
    const { total } = documentAmounts(document)
    const key = number
      ? keyOf(document)
      : counted(`no number, ${nameKey(contact)}, ${date}, ${total.toFixed(2)}`)
    const name = `${word} ${number || '(no number)'}`
    if (existing.has(key)) {
      plan.skips.push({
        label: number || `${contact} ${date}`.trim(),
        reason: number ? `${word} number already exists` : `${word} was imported before`,
      })
    } else if (taken.has(key)) {
      plan.skips.push({ label: number, reason: 'duplicate number in upload' })
    } else if (document.lines.length === 0) {
      plan.errors.push(`${name}: no lines — skipped`)
    } else if (total < 0) {
      plan.errors.push(
        `${name}: below zero. Enter it as a credit of ${contact || 'its contact'} instead.`,
      )
    } else {
      plan.creates.push({ ...document, import_key: key })
      taken.add(key)
    }
  }
  return plan
}

/** Entries up to the opening day are in the opening balances already. */
export function planJournals(
  records: readonly JournalRecord[],
  { journalNumbers }: Pick<MigrationLookups, 'journalNumbers'>,
  openingDate?: Day,
): PlanSection<Keyed<JournalRecord>> {
  const plan = emptySection<Keyed<JournalRecord>>()
  const taken = new Set<string>()
  const counted = countedKeys()
  for (const record of records) {
    const { entry_number: number, date, description, lines } = record
    const about = `${date} ${description ?? ''}`.trim()
    const amount = sumOf(lines, 'debit').toFixed(2)
    const key = number ? nameKey(number) : counted(`no number, ${amount}, ${about}`)
    const reason =
      (journalNumbers.has(key) &&
        (number ? 'entry number already exists' : 'entry was imported before')) ||
      (taken.has(key) && 'duplicate number in upload') ||
      (openingDate && date <= openingDate && 'in the opening balances already')
    if (reason) {
      plan.skips.push({ label: number ?? about, reason })
    } else {
      plan.creates.push({ ...record, import_key: key })
      taken.add(key)
    }
  }
  return plan
}

/** One entry from all balances, balanced against "Retained Earnings" where the source's aren't. */
export function buildOpeningEntry(
  { trial_balance: rows }: Pick<MigrationBundle, 'trial_balance'>,
  openingDate: Day,
): OpeningEntry | null {
  if (rows.length === 0) return null
  const lines: BalanceRecord[] = rows.map((row) => ({ ...row }))
  const errors: string[] = []
  let [totalDebit, totalCredit] = [sumOf(rows, 'debit'), sumOf(rows, 'credit')]
  const difference = exactSum([totalDebit, -totalCredit])
  // A cent is rounding; but no entry is posted that is off by one.
  if (difference !== 0) {
    const off = Math.abs(difference)
    const [debit, credit] = difference > 0 ? [0, off] : [off, 0]
    lines.push({ account_code: null, account_name: 'Retained Earnings', debit, credit })
    totalDebit = exactSum([totalDebit, debit])
    totalCredit = exactSum([totalCredit, credit])
    if (off > 0.01) {
      errors.push(
        `Source trial balance was off by ${off.toFixed(2)}; a balancing line to Retained Earnings was added.`,
      )
    }
  }
  return { date: openingDate, lines, errors, totalDebit, totalCredit }
}

/** Contacts that documents name and no list brings along. */
function planAutoContacts(
  invoices: readonly InvoiceRecord[],
  bills: readonly BillRecord[],
  knownNames: ReadonlySet<string>,
): ContactRecord[] {
  const found = new Map<string, ContactRecord>()
  const mention = (name: string, type: 'customer' | 'vendor') => {
    const key = nameKey(name)
    if (!key || knownNames.has(key)) return
    const known = found.get(key)
    if (known) {
      if (known.contact_type !== type) known.contact_type = 'both'
      return
    }
    found.set(key, {
      name: name.trim(),
      contact_type: type,
      email: null,
      phone: null,
      company_name: null,
      tax_id: null,
      payment_terms: null,
      currency: null,
      notes: 'Auto-created during migration (referenced by imported documents).',
    })
  }
  for (const { contact_name } of invoices) mention(contact_name, 'customer')
  for (const { contact_name } of bills) mention(contact_name, 'vendor')
  return [...found.values()]
}

export function buildMigrationPlan(
  bundle: MigrationBundle,
  lookups: MigrationLookups,
  { openingDate }: { openingDate: Day },
): MigrationPlan {
  const { opening } = lookups
  const { section: contacts, knownNames } = planContacts(bundle.contacts, lookups)
  const invoices = planDocuments(
    bundle.invoices,
    ({ invoice_number }) => invoice_number,
    lookups.invoiceNumbers,
    'invoice',
  )
  const bills = planDocuments(
    bundle.bills,
    ({ bill_number }) => bill_number,
    lookups.billNumbers,
    'bill',
    ({ bill_number, contact_name }) => billKey(bill_number, contact_name),
  )
  const openingEntry = opening ? null : buildOpeningEntry(bundle, openingDate)
  return {
    accounts: planAccounts(bundle.accounts, lookups),
    contacts,
    items: planItems(bundle.items, lookups),
    invoices,
    bills,
    journals: planJournals(bundle.journals, lookups, opening?.date ?? openingEntry?.date),
    openingEntry,
    openingRefusal:
      opening && bundle.trial_balance.length > 0
        ? `Opening balances stand already, in entry ${opening.number ?? 'without a number'} of ${opening.date}. Reverse that entry to post others.`
        : null,
    autoContacts: planAutoContacts(invoices.creates, bills.creates, knownNames),
  }
}
