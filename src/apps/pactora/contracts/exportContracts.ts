/*
 * Writes contracts to a file and reports how many there were. There are two forms: exportCSV gives
 * a short list with stored keys, and exportContracts gives the full set of columns with labels, as
 * CSV or as a workbook. The full form takes headers and values from one table of columns, so both
 * formats hold the same. An empty list ends in an error message and no file.
 */
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import {
  contractPriorities,
  contractStatuses,
  contractTypes,
  kindOf,
} from '#lib/contracts/contracts.ts'
import { writeQuotedCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { writeTags } from '#lib/tagText.ts'
import type { Contract } from '../records/contracts.ts'

type Cell = string | number | null | undefined
/**
 * 1 gives "1 contract", 2 gives "2 contracts".
 */
const counted = (count: number) => `${count} contract${count === 1 ? '' : 's'}`

/** The columns of a whole export. The import reads them back. */
export const contractExportColumns: Record<string, (contract: Contract) => Cell> = {
  Number: ({ contract_number }) => contract_number,
  Title: ({ title }) => title,
  Counterparty: ({ counterparty }) => counterparty,
  // Writes the label, or the stored key if contractTypes doesn't know it, so that an unknown type
  // isn't lost. Status and priority do likewise: "negotiation" becomes "In negotiation".
  Type: ({ contract_type }) => kindOf(contractTypes, contract_type)?.label ?? contract_type,
  Status: ({ status }) => kindOf(contractStatuses, status)?.label ?? status,
  Priority: ({ priority }) => kindOf(contractPriorities, priority)?.label ?? priority,
  Value: ({ value }) => value,
  Currency: ({ currency }) => currency,
  'Effective Date': ({ effective_date }) => effective_date,
  'Expiration Date': ({ expiration_date }) => expiration_date,
  'Notice Period (Days)': ({ notice_period_days }) => notice_period_days,
  'Renewal Notice Date': ({ renewal_notice_date }) => renewal_notice_date,
  'Auto Renew': ({ auto_renew }) => (auto_renew ? 'Yes' : 'No'),
  'Renewal Terms': ({ renewal_terms }) => renewal_terms,
  Department: ({ department }) => department,
  Jurisdiction: ({ jurisdiction }) => jurisdiction,
  'Governing Law': ({ governing_law }) => governing_law,
  // Several tags share one cell, and a tag may itself contain a comma, as "Berlin, Mitte" does in
  // the test; writeTags has to keep them apart.
  Tags: ({ tags }) => writeTags(tags),
  Description: ({ description }) => description,
}

/** The selected contracts, by their keys, for programs. */
export function exportCSV(selected: readonly Contract[]): void {
  if (selected.length === 0) return void toast.error('No contracts selected')
  // Headers and cells are matched by position alone, so a column must be added at the same place
  // in both lists.
  const headers = [
    'Title',
    'Type',
    'Status',
    'Priority',
    'Value',
    'Currency',
    'Effective Date',
    'Expiration Date',
    'Risk Score',
    'Department',
  ]
  const rows = selected.map((contract) => [
    contract.title,
    contract.contract_type,
    contract.status,
    contract.priority,
    contract.value,
    contract.currency,
    contract.effective_date,
    contract.expiration_date,
    contract.risk_score,
    contract.department,
  ])
  saveTextFile(`contracts-export-${utcToday()}.csv`, writeQuotedCsv(headers, rows), 'text/csv')
  toast.success(`Exported ${counted(selected.length)}`)
}

/**
 * base is the start of the file name, before the day and the ending.
 */
export async function exportContracts(
  contracts: readonly Contract[],
  format: 'csv' | 'xlsx',
  base = 'contracts',
): Promise<void> {
  if (contracts.length === 0) return void toast.error('No contracts to export')
  const name = `${base}-${utcToday()}.${format}`
  // Object.entries and Object.keys give these names in the order in which they are written above,
  // so headers and cells line up.
  const columns = Object.entries(contractExportColumns)
  if (format === 'csv') {
    const rows = contracts.map((contract) => columns.map(([, value]) => value(contract)))
    saveTextFile(name, writeQuotedCsv(Object.keys(contractExportColumns), rows))
  } else {
    // Loaded only when a workbook is asked for, so a CSV export does without this code.
    const { writeWorkbook } = await import('#lib/tables/writeWorkbook.ts')
    // The workbook gets the contracts and the functions that read them, where the CSV gets
    // finished cells. A column is at least 14 wide: "Title" gets 14, "Notice Period (Days)" gets
    // 20.
    const sheet = {
      name: 'Contracts',
      rows: contracts,
      columns: columns.map(([header, value]) => ({
        header,
        value,
        width: Math.max(header.length, 14),
      })),
    }
    saveFile(name, await writeWorkbook([sheet as never]))
  }
  // Comes after the saving, so a workbook that fails to be written isn't reported as exported.
  toast.success(`Exported ${counted(contracts.length)} as ${format.toUpperCase()}`)
}
