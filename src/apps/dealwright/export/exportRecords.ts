/*
 * Writes CRM records to files, as one CSV file per kind or one workbook with a sheet per kind.
 * exportTables turns the records into rows of text by way of column maps, in which the key is the
 * header and the function writes the cell. exportDealwrightData passes these tables to writeCsv
 * or, through sheetOf, to writeWorkbook, and returns a sentence for the user. With no kind chosen
 * it writes nothing and returns undefined.
 */
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { counted } from '#core/ui/notation.ts'
import { writeCsv } from '#lib/csv.ts'
import { dayOf, localToday } from '#lib/day.ts'
import { type CompanyRollup, classifyCompanyHealth } from '#lib/deals/companies.ts'
import type { Activity, Contact, Deal, Stage } from '#lib/deals/deal.ts'
import { type WorkbookSheet, writeWorkbook } from '#lib/tables/writeWorkbook.ts'
import { writeTags } from '#lib/tagText.ts'

/**
 * This order is the order of files and sheets, whatever order the kinds were ticked in. The names
 * must match the record lists in Exported, since exportTables reads options[kind].
 */
export const exportedKinds = ['companies', 'deals', 'contacts', 'activities'] as const
export type ExportedKind = (typeof exportedKinds)[number]

interface Exported {
  format: 'csv' | 'xlsx'
  entities: readonly ExportedKind[]
  companies: readonly CompanyRollup[]
  deals: readonly Deal[]
  contacts: readonly Contact[]
  activities: readonly Activity[]
  stages: readonly Stage[]
  /** Whose names the activities carry: also of deals that aren't taken along. */
  allDeals: readonly Deal[]
  money: (value: number) => string
}

/**
 * The order of the keys is the order of the columns.
 */
type Columns<Row> = Record<string, (row: Row) => string>

/** A calendar day stays that day; a moment is the day that it was for the reader. */
const dayText = (at: string | null | undefined): string =>
  !at ? '' : at.length === 10 ? at : dayOf(new Date(at))

const dealColumns = (stages: readonly Stage[]): Columns<Deal> => {
  const names = new Map(stages.map(({ id, name }) => [id, name]))
  return {
    Title: (deal) => deal.title,
    Company: (deal) => deal.companyName,
    Contact: (deal) => deal.contactName,
    'Contact Email': (deal) => deal.contactEmail,
    Value: (deal) => String(deal.value),
    Currency: (deal) => deal.currency,
    // A stage missing from the list is written as its id rather than left blank.
    Stage: (deal) => names.get(deal.stageId) ?? deal.stageId,
    Priority: (deal) => deal.priority,
    Probability: (deal) => `${deal.probability}%`,
    Outcome: (deal) => deal.outcome,
    'Outcome Reason': (deal) => deal.outcomeReason ?? '',
    'Expected Close': (deal) => dayText(deal.expectedCloseDate),
    Created: (deal) => dayText(deal.createdAt),
    'Closed At': (deal) => dayText(deal.closedAt),
    Labels: (deal) => deal.labels.join('; '),
    Notes: (deal) => deal.notes,
  }
}

const companyColumns = (money: Exported['money']): Columns<CompanyRollup> => ({
  'Company Name': (company) => company.name,
  'Total Deals': (company) => String(company.deals.length),
  'Open Pipeline': (company) => money(company.totalPipeline),
  'Won Revenue': (company) => money(company.wonValue),
  'Win Rate': (company) => `${company.winRate}%`,
  'Won Deals': (company) => String(company.wonCount),
  'Lost Deals': (company) => String(company.lostCount),
  'Open Deals': (company) => String(company.openCount),
  Contacts: (company) => String(company.contacts.length),
  'Last Activity': (company) => dayText(company.lastActivity),
  Health: (company) => classifyCompanyHealth(company),
})

const contactColumns: Columns<Contact> = {
  Name: (contact) => contact.name,
  Email: (contact) => contact.email,
  Phone: (contact) => contact.phone,
  Company: (contact) => contact.company,
  Tags: ({ tags }) => writeTags(tags),
  Created: (contact) => dayText(contact.createdAt),
}

const activityColumns = (deals: readonly Deal[]): Columns<Activity> => {
  const titles = new Map(deals.map(({ id, title }) => [id, title]))
  return {
    Type: (activity) => activity.type,
    Title: (activity) => activity.title,
    // Empty when even the full list of deals lacks the id.
    Deal: (activity) => titles.get(activity.dealId) ?? '',
    // Written as stored, not cut down to a day by dayText.
    Scheduled: (activity) => activity.scheduledAt,
    Completed: (activity) => activity.completedAt ?? '',
    Description: (activity) => activity.description,
  }
}

const titles: Record<ExportedKind, string> = {
  companies: 'Companies',
  deals: 'Deals',
  contacts: 'Contacts',
  activities: 'Activities',
}

/** Every cell is text, under the header that stands first. */
export function exportTables(options: Exported): { kind: ExportedKind; rows: string[][] }[] {
  const { entities, stages, money, allDeals } = options
  // The cast gives up the row types. It holds because columns and records are looked up by the
  // same kind below.
  const columns = {
    companies: companyColumns(money),
    deals: dealColumns(stages),
    contacts: contactColumns,
    activities: activityColumns(allDeals),
  } as Record<ExportedKind, Columns<unknown>>
  return exportedKinds
    .filter((kind) => entities.includes(kind))
    .map((kind) => {
      // Object.values and Object.keys run in the same order, so each cell lands under its own
      // header.
      const cells = Object.values(columns[kind])
      return {
        kind,
        rows: [
          Object.keys(columns[kind]),
          ...options[kind].map((record) => cells.map((cell) => cell(record))),
        ],
      }
    })
}

const sheetOf = ({ kind, rows }: { kind: ExportedKind; rows: string[][] }) => {
  const [head = [], ...body] = rows
  // The index travels with the row so that look can shade every second one: index 0 stays plain, 1
  // is filled.
  const numbered = body.map((cells, index) => ({ cells, index }))
  const sheet: WorkbookSheet<(typeof numbered)[number]> = {
    name: titles[kind],
    headerLook: { bold: true, ink: '#FFFFFF', fill: '#4F46E5', align: 'center' },
    columns: head.map((header, column) => {
      // The width is judged by the first 20 records, so a longer text further down doesn't count.
      // A header of 5 characters over a longest cell of 22 gives 22 + 3 = 25; the least is 8 + 3 =
      // 11 and the most is 40.
      const shown = body.slice(0, 20).map((cells) => cells[column]!.length)
      return {
        header,
        value: ({ cells }) => cells[column],
        look: ({ index }) => (index % 2 ? { fill: '#F8F9FA' } : undefined),
        width: Math.min(40, Math.max(8, header.length, ...shown) + 3),
      }
    }),
    rows: numbered,
  }
  return sheet as WorkbookSheet<unknown>
}

/** Hands the records over as files, and says what was written. */
export async function exportDealwrightData(options: Exported): Promise<string | undefined> {
  const tables = exportTables(options)
  if (tables.length === 0) return undefined
  const date = localToday()
  // Leaves out the header row of each table: 3 deals and 5 contacts make 4 and 6 rows, which count
  // as 3 + 5 = 8 records.
  const count = tables.reduce((sum, { rows }) => sum + rows.length - 1, 0)
  if (options.format === 'csv') {
    for (const { kind, rows } of tables) {
      // Spreadsheets know by its mark that a file holds more than Latin letters.
      const text = writeCsv(rows, { byteOrderMark: true, lineEnd: '\r\n' })
      // The kind in the name keeps the files of one export apart, as they share the date.
      saveTextFile(`dealwright-${kind}-${date}.csv`, text)
    }
    return `Exported ${count} records as CSV`
  }
  const file = await writeWorkbook(tables.map(sheetOf))
  saveFile(`dealwright-companies-export-${date}.xlsx`, file)
  return `Exported ${count} records across ${counted(tables.length, 'sheet')}`
}
