import { useQuery } from '@tanstack/react-query'
import type { LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { NoRows } from '../kit/NoRows.tsx'
import { usePhoneColumns } from '../kit/usePhoneColumns.ts'
import { DocumentFiles } from '../listFiles/DocumentFiles.tsx'
import { ExcelExportButton } from '../reports/kit/exportButtons.tsx'
import { exportWorkbook } from '../reports/kit/exportWorkbook.ts'
import {
  type DocumentKind,
  documentCount,
  documentKinds,
  documentsOf,
  type Listed,
  listedDocuments,
  readEveryDocument,
} from './documents.ts'
import { useDocumentSearch } from './useDocumentSearch.ts'

interface DocumentListProps<K extends DocumentKind> {
  kind: K
  /** "Invoices". */
  label: string
  icon: LucideIcon
  /** By stored status; "all", "overdue" and "unpaid" are understood too. */
  filters: readonly { value: string; label: string }[]
  /** Their ids are the fields that sort them, so that the database can. */
  columns: Column<Listed<K>>[]
  /** Where the caller may write one. */
  add?: Command
  rowCommands?: (document: Listed<K>) => Command[]
  onOpen: (document: Listed<K>) => void
  /** What is shown as a workbook, for kinds that the menu for files doesn't know. */
  workbook?: (
    documents: readonly Listed<K>[],
    status: string,
  ) => Omit<WorkbookSpec, 'company' | 'currency'>
  /** What will be here, for a list without any. */
  description: string
  /** Above the list: what the documents come to. */
  children?: ReactNode
}

const everything = { status: 'all', search: '' }

/** The documents of one kind, the newest first, found by number or contact. */
export function DocumentList<K extends DocumentKind>({
  kind,
  label,
  icon,
  filters,
  columns: allColumns,
  add,
  rowCommands,
  onOpen,
  workbook,
  description,
  children,
}: DocumentListProps<K>) {
  const columns = usePhoneColumns(allColumns, 'contact_name')
  const { companyId } = useCompanyContext()
  const company = useActiveCompany()
  const [filter, setFilter] = useState(everything)
  const [sort, setSort] = useState<Sort>()
  const [all, setAll] = useState(false)
  const wanted = { status: filter.status, ...useDocumentSearch(filter.search), sort }
  const query = useQuery({
    ...documentsOf(kind, companyId, wanted, all),
    // The list stays in view while a narrower one is read.
    placeholderData: (before) => before,
  })
  useLiveRows([documentKinds[kind].table], 'company_id', companyId)
  const isCut = !all && query.data?.length === listedDocuments
  const { data: count = 0 } = useQuery(documentCount(kind, companyId, wanted, isCut))
  useCommands(add ? [add] : [])
  const isFiltered = filter.status !== 'all' || filter.search.trim() !== ''
  const plural = label.toLowerCase()

  return (
    <>
      {children}
      <Toolbar>
        <SearchField
          label={`Search ${plural}`}
          value={filter.search}
          onValueChange={(text) => setFilter((now) => ({ ...now, search: text }))}
        />
        <SegmentedControl
          label="Status"
          value={filter.status}
          options={[{ value: 'all', label: 'All' }, ...filters]}
          onValueChange={(status) => setFilter((now) => ({ ...now, status }))}
        />
        <div className="ml-auto flex flex-wrap gap-2">
          {(kind === 'invoice' || kind === 'bill') && companyId && (
            <DocumentFiles
              kind={kind}
              canImport={add !== undefined}
              read={() => readEveryDocument<'invoice' | 'bill'>(kind, companyId, wanted)}
            />
          )}
          {workbook && company && (
            <ExcelExportButton
              disabled={!query.data?.length}
              onExport={async () =>
                exportWorkbook({
                  ...workbook(await readEveryDocument(kind, company.id, wanted), filter.status),
                  company: company.legal_name || company.name,
                  currency: company.base_currency,
                })
              }
            />
          )}
          {add && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label={label}
        columns={columns}
        rows={query.data}
        query={query}
        onSort={setSort}
        rowId={({ id }) => id}
        onOpen={onOpen}
        rowCommands={rowCommands}
        fill
        empty={
          <NoRows
            icon={icon}
            name={plural}
            isFiltered={isFiltered}
            onShowAll={() => setFilter(everything)}
            description={description}
            command={add}
          />
        }
      />
      {isCut && count > listedDocuments && (
        <p className="flex shrink-0 items-center gap-2 text-muted-foreground text-xs">
          {`The first ${listedDocuments} of ${writeFigure(count)} are shown.`}
          <Button size="sm" variant="outline" onClick={() => setAll(true)}>
            Show all
          </Button>
        </p>
      )}
    </>
  )
}
