import { useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useBusy } from '#core/ui/useBusy.ts'
import { utcToday } from '#lib/day.ts'
import type { ContactImportRow, ImportOutcome } from '#lib/ledger/listImport.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import { exportWorkbook } from '../reports/kit/exportWorkbook.ts'
import type { FinanceContact } from '../trade/ContactPicker.tsx'
import { contactCells, contactColumns, contactsCsv } from './contactFile.ts'
import { ImportPreviewDialog } from './ImportPreviewDialog.tsx'
import { importContacts } from './importContacts.ts'
import { ListImportExportMenu } from './ListImportExportMenu.tsx'
import { mapContactImport } from './readImportSheet.ts'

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
  const rows = () => shown.map(contactCells)

  return (
    <>
      <ListImportExportMenu
        disabled={isBusy}
        onExportCSV={() => {
          saveTextFile(`${filename}.csv`, contactsCsv(shown))
        }}
        onExportExcel={() =>
          attempt(
            () =>
              exportWorkbook({
                filename,
                title,
                company: company.legal_name || company.name,
                currency: company.base_currency,
                sheets: [sheetFromRows(title, contactColumns, rows(), { autoFilter: true })],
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
