import { bookedDigits } from '#lib/currency.ts'
import type { Day } from '#lib/day.ts'
import type { TableFile } from '#lib/tables/cells.ts'
import type { DecimalMark } from '#lib/tables/numberText.ts'
import { parseAccountRows } from './accountRows.ts'
import { parseTrialBalanceRows } from './balanceRows.ts'
import { parseContactRows } from './contactRows.ts'
import { detectSheetKind, minDetectConfidence } from './detectKind.ts'
import { parseBillRows, parseInvoiceRows } from './documentRows.ts'
import { parseItemRows } from './itemRows.ts'
import { parseJournalRows } from './journalRows.ts'
import { type MigrationKind, migrationKindKeys } from './kinds.ts'
import { emptyBundle, type MigrationBundle } from './records.ts'
import { extractTable, type ParseOutcome, type SheetTable } from './sheetTable.ts'
import { findMigrationSource } from './sources.ts'
import { type DateOrder, dayInTitles } from './values.ts'

/** The report on one sheet. */
export interface ParseUnit {
  fileName: string
  sheetName: string
  /** The prior system that was chosen. */
  provider: string
  entity: MigrationKind
  /** 0 where nobody knows what the sheet holds. */
  confidence: number
  rowCount: number
  errors: string[]
  warnings: string[]
}

export interface ParsedMigrationFile {
  fileName: string
  units: ParseUnit[]
  bundle: MigrationBundle
  errors: string[]
  /** The day of which its trial balance says it is. */
  balanceDay: Day | null
}

export interface ParseOptions {
  sourceId: string
  /** How the file shows that it writes days, where it does; else that of the source. */
  dateOrder?: DateOrder
  decimal?: DecimalMark
  /** The company's currency, for documents that name none. */
  currency?: string
  /** What a sheet is said to hold; the others are told by their columns. */
  kindOf?: (sheetName: string) => MigrationKind | undefined
}

/** The sheets of a file that have rows of data. */
export function readMigrationWorkbook(file: TableFile, decimal?: DecimalMark, digits?: number) {
  const sheets = file.sheets.flatMap(({ name, rows }) => {
    const table = extractTable(rows, { fileName: file.name, sheetName: name, decimal, digits })
    return table ? [table] : []
  })
  return {
    sheets,
    errors: sheets.length ? [] : [`${file.name}: no data rows found in any sheet`],
  }
}

/** Parses a sheet as one kind and adds its records to the bundle. */
export function parseSheetAs(
  bundle: MigrationBundle,
  table: SheetTable,
  kind: MigrationKind,
  sourceId: string,
  { dateOrder = findMigrationSource(sourceId).dateOrder, currency }: Partial<ParseOptions> = {},
) {
  const add = <Row>(list: Row[], { rows, errors, warnings }: ParseOutcome<Row>) => {
    for (const row of rows) list.push(row)
    return { rowCount: rows.length, errors, warnings }
  }
  switch (kind) {
    case 'accounts':
      return add(bundle.accounts, parseAccountRows(table))
    case 'contacts':
      return add(bundle.contacts, parseContactRows(table))
    case 'items':
      return add(bundle.items, parseItemRows(table))
    case 'invoices':
      return add(bundle.invoices, parseInvoiceRows(table, dateOrder, currency))
    case 'bills':
      return add(bundle.bills, parseBillRows(table, dateOrder, currency))
    case 'journals':
      return add(bundle.journals, parseJournalRows(table, dateOrder))
    case 'trial_balance':
      return add(bundle.trial_balance, parseTrialBalanceRows(table))
  }
}

/** Everything that one file of another program holds. Whatever is wrong with it becomes a message. */
export function parseMigrationFile(file: TableFile, options: ParseOptions): ParsedMigrationFile {
  const { sourceId, decimal, kindOf } = options
  const bundle = emptyBundle()
  const { sheets, errors } = readMigrationWorkbook(
    file,
    decimal,
    options.currency ? bookedDigits(options.currency) : undefined,
  )
  let balanceDay: Day | null = null
  const units = sheets.map((table): ParseUnit => {
    const { fileName, sheetName, headers, originalHeaders } = table
    const names = { fileName, sheetName, provider: sourceId }
    const chosen = kindOf?.(sheetName)
    const found = chosen
      ? { entity: chosen, confidence: 1 }
      : detectSheetKind(headers, sheetName, fileName)[0]
    if (!found || found.confidence < minDetectConfidence) {
      const columns = originalHeaders.filter((header) => header.trim()).slice(0, 8)
      return {
        ...names,
        entity: 'accounts',
        confidence: 0,
        rowCount: 0,
        errors: [
          `Could not tell what "${sheetName}" contains (columns: ${columns.join(', ')}). Choose a data type manually and re-upload this file alone.`,
        ],
        warnings: [],
      }
    }
    if (found.entity === 'trial_balance') {
      balanceDay ??= dayInTitles(table.titles, options.dateOrder ?? 'dmy')
    }
    return { ...names, ...found, ...parseSheetAs(bundle, table, found.entity, sourceId, options) }
  })
  return { fileName: file.name, units, bundle, errors, balanceDay }
}

/** The records of several files, kind by kind, in the order of the files. */
export function joinBundles(bundles: readonly MigrationBundle[]): MigrationBundle {
  const joined = emptyBundle()
  for (const bundle of bundles) {
    for (const kind of migrationKindKeys) {
      const list: unknown[] = joined[kind]
      for (const record of bundle[kind]) list.push(record)
    }
  }
  return joined
}
