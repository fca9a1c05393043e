import { openTableFile } from '#core/tables/openTableFile.ts'
import {
  type ImportSheet,
  mapBills,
  mapContacts,
  mapInvoices,
  toImportSheet,
} from '#lib/ledger/listImport.ts'

/** The first sheet of a CSV, XLSX or XLS file. */
export async function readImportSheet(file: File): Promise<ImportSheet> {
  const { sheets, conventions } = await openTableFile(file)
  return toImportSheet(sheets[0]?.rows ?? [], conventions)
}

export const mapContactImport = async (file: File) => mapContacts(await readImportSheet(file))

/** Documents that name no currency are in the usual one. */
export const mapInvoiceImport = async (file: File, usualCurrency?: string) =>
  mapInvoices(await readImportSheet(file), usualCurrency)

export const mapBillImport = async (file: File, usualCurrency?: string) =>
  mapBills(await readImportSheet(file), usualCurrency)
