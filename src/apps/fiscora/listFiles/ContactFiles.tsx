import { useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useBusy } from '#core/ui/useBusy.ts'
import { writeCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import type { ContactImportRow, ImportOutcome } from '#lib/ledger/listImport.ts'
import { type ColumnSpec, sheetFromRows } from '#lib/reports/workbook.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { exportWorkbook } from '../reports/kit/exportWorkbook.ts'
import type { FinanceContact } from '../trade/ContactPicker.tsx'
import { ImportPreviewDialog } from './ImportPreviewDialog.tsx'
import { importContacts } from './importContacts.ts'
import { ListImportExportMenu } from './ListImportExportMenu.tsx'
import { mapContactImport } from './readImportSheet.ts'

/** Under the titles by which an import finds them again. */
const columns: ColumnSpec[] = [
  { header: 'Name', width: 32 },
  { header: 'Company', width: 28 },
  { header: 'Email', width: 30 },
  { header: 'Phone', width: 18 },
  { header: 'Tax ID', width: 18 },
  { header: 'Type', width: 12 },
  { header: 'Payment Terms', kind: 'qty', width: 15 },
  { header: 'Currency', width: 10 },
  { header: 'Tags', width: 20 },
  { header: 'Notes', width: 36 },
]
const cellsOf = (row: FinanceContact) => [
  row.name,
  row.company_name,
  row.email,
  row.phone,
  row.tax_id,
  row.contact_type,
  row.payment_terms,
  row.currency,
  row.tags?.join('; ') ?? null,
  row.notes,
]

interface ContactFilesProps {
  kind: 'customer' | 'vendor'
  /** What the list shows. */
  shown: readonly FinanceContact[]
  /** All contacts of the company. */
  known: readonly FinanceContact[]
  canImport: boolean
}

/** The menu with which customers and vendors go out as files and come in. */
export function ContactFiles({ kind, shown, known, canImport }: ContactFilesProps) {
  const company = useActiveCompany()
  const [isBusy, run] = useBusy()
  const [found, setFound] = useState<ImportOutcome<ContactImportRow>>()
  if (!company) return null
  const title = kind === 'customer' ? 'Customers' : 'Vendors'
  const filename = `${title.toLowerCase()}-${utcToday()}`
  const attempt = (work: () => Promise<unknown>, failure: string) =>
    run(() => work().catch((cause) => financeToast.error(cause, failure)))
  const rows = () => shown.map(cellsOf)

  return (
    <>
      <ListImportExportMenu
        disabled={isBusy}
        onExportCSV={() => {
          const text = writeCsv([columns.map(({ header }) => header), ...rows()], {
            byteOrderMark: true,
          })
          saveTextFile(`${filename}.csv`, text)
        }}
        onExportExcel={() =>
          attempt(
            () =>
              exportWorkbook({
                filename,
                title,
                company: company.legal_name || company.name,
                currency: company.base_currency,
                sheets: [sheetFromRows(title, columns, rows(), { autoFilter: true })],
              }),
            'Excel export failed',
          )
        }
        {...(canImport && {
          onImport: (file: File) =>
            attempt(
              async () => setFound(await mapContactImport(file)),
              'The file could not be read.',
            ),
        })}
      />
      {found && (
        <ImportPreviewDialog
          open
          onOpenChange={() => setFound(undefined)}
          {...found}
          entityName="contacts"
          columns={[
            { key: 'name', label: 'Name' },
            { key: 'company_name', label: 'Company' },
            { key: 'email', label: 'E-mail' },
            { key: 'phone', label: 'Phone' },
            { key: 'payment_terms', label: 'Terms' },
          ]}
          onConfirm={(contacts) => importContacts(company.id, contacts, known, kind)}
        />
      )}
    </>
  )
}
