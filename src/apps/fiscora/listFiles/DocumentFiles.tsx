import { useState } from 'react'
import { useBusy } from '#core/ui/useBusy.ts'
import { utcToday } from '#lib/day.ts'
import type { BillImportRow, ImportOutcome, InvoiceImportRow } from '#lib/ledger/listImport.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { financeToast } from '../kit/financeToast.ts'
import type { Listed } from '../trade/documents.ts'
import { exportBillsWorkbook, exportDocumentsCsv, exportInvoicesWorkbook } from './documentFiles.ts'
import { ImportPreviewDialog } from './ImportPreviewDialog.tsx'
import { importBillsAsDrafts, importInvoicesAsDrafts } from './importDrafts.ts'
import { ListImportExportMenu } from './ListImportExportMenu.tsx'
import { mapBillImport, mapInvoiceImport } from './readImportSheet.ts'

interface DocumentFilesProps {
  kind: 'invoice' | 'bill'
  /** Everything that the list shows, and what further down doesn't fit on it. */
  read: () => Promise<readonly Listed<'invoice' | 'bill'>[]>
  canImport: boolean
}

const dates = [
  { key: 'issue_date' as const, label: 'Issue date' },
  { key: 'due_date' as const, label: 'Due date' },
  { key: 'currency' as const, label: 'Currency' },
  { key: 'notes' as const, label: 'Notes' },
]

/** The menu with which lists of invoices and bills go out as files, and come in as drafts. */
export function DocumentFiles({ kind, read, canImport }: DocumentFilesProps) {
  const company = useActiveCompany()
  const [isBusy, run] = useBusy()
  const [found, setFound] = useState<
    | { kind: 'invoice'; outcome: ImportOutcome<InvoiceImportRow> }
    | { kind: 'bill'; outcome: ImportOutcome<BillImportRow> }
  >()
  if (!company) return null
  const currency = company.base_currency
  const name = `${kind}s-${utcToday()}`
  const options = { company: company.legal_name || company.name, currency }

  const attempt = (work: () => Promise<unknown>, failure: string) =>
    run(() => work().catch((cause) => financeToast.error(cause, failure)))

  const exportWorkbook = async () => {
    const documents = await read()
    return kind === 'invoice'
      ? exportInvoicesWorkbook(documents as Listed<'invoice'>[], name, options)
      : exportBillsWorkbook(documents as Listed<'bill'>[], name, options)
  }
  const open = async (file: File) =>
    setFound(
      kind === 'invoice'
        ? { kind, outcome: await mapInvoiceImport(file, currency) }
        : { kind, outcome: await mapBillImport(file, currency) },
    )
  const close = () => setFound(undefined)

  return (
    <>
      <ListImportExportMenu
        disabled={isBusy}
        onExportCSV={() =>
          attempt(async () => exportDocumentsCsv(kind, await read(), name), 'Export failed')
        }
        onExportExcel={() => attempt(exportWorkbook, 'Excel export failed')}
        {...(canImport && {
          onImport: (file: File) => attempt(() => open(file), 'The file could not be read.'),
        })}
      />
      {found?.kind === 'invoice' && (
        <ImportPreviewDialog
          open
          onOpenChange={close}
          {...found.outcome}
          entityName="invoices"
          columns={[{ key: 'invoice_number', label: 'Invoice #' }, ...dates]}
          onConfirm={(rows) => importInvoicesAsDrafts(company.id, rows)}
        />
      )}
      {found?.kind === 'bill' && (
        <ImportPreviewDialog
          open
          onOpenChange={close}
          {...found.outcome}
          entityName="bills"
          columns={[{ key: 'bill_number', label: 'Bill #' }, ...dates]}
          onConfirm={(rows) => importBillsAsDrafts(company.id, rows)}
        />
      )}
    </>
  )
}
