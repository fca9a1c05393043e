import { useQuery } from '@tanstack/react-query'
import { Ban, FileInput, HandCoins, Plus, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { NoRows } from '../../kit/NoRows.tsx'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { usePhoneColumns } from '../../kit/usePhoneColumns.ts'
import { ExcelExportButton } from '../../reports/kit/exportButtons.tsx'
import { exportWorkbook } from '../../reports/kit/exportWorkbook.ts'
import { RefundCreditDialog } from '../../sales/credits/RefundCreditDialog.tsx'
import { DocumentStatus } from '../../trade/DocumentStatus.tsx'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { ApplyVendorCreditDialog } from './ApplyVendorCreditDialog.tsx'
import { NewVendorCreditDialog } from './NewVendorCreditDialog.tsx'
import { VendorCreditDialog } from './VendorCreditDialog.tsx'
import {
  applyVendorCredit,
  createVendorCredit,
  type VendorCredit,
  vendorCredits,
  voidVendorCredit,
} from './vendorCredits.ts'

/** What a credit is called once nothing of it is left. */
const label = (status: string) => (status === 'closed' ? 'Used up' : undefined)

const exportCredits = (
  credits: readonly VendorCredit[],
  company: { name: string; legal_name: string | null },
  currency: string,
) =>
  exportWorkbook({
    filename: 'vendor-credits',
    title: 'Vendor Credits',
    company: company.legal_name || company.name,
    currency,
    sheets: [
      {
        name: 'Vendor Credits',
        columns: [
          { header: 'Credit #', width: 16 },
          { header: 'Vendor', width: 28 },
          { header: 'Date', kind: 'date' },
          { header: 'Status', width: 12 },
          { header: 'Amount', kind: 'money' },
          { header: 'Remaining', kind: 'money' },
        ],
        rows: [
          ...credits.map((credit) => ({
            kind: 'data' as const,
            cells: [
              credit.credit_number,
              credit.contact_name ?? '—',
              credit.issue_date,
              credit.status,
              credit.amount,
              credit.amount_remaining ?? 0,
            ],
          })),
          // Different currencies are never added.
          ...(new Set(credits.map((credit) => credit.currency)).size === 1
            ? [{ kind: 'total' as const, cells: ['Total'], autoSum: true }]
            : []),
        ],
      },
    ],
  })

export default function VendorCreditsPage() {
  const { companyId } = useCompanyContext()
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const askToTakeBack = useTakeBack()
  const canPost = useMay('purchases.post')
  const query = useQuery(vendorCredits(companyId))
  const [search, setSearch] = useState('')
  const [isAdding, setIsAdding] = useState(false)
  const [applied, setApplied] = useState<VendorCredit>()
  const [refunded, setRefunded] = useState<VendorCredit>()
  const [shownId, setShownId] = useState<string>()
  const shown = query.data?.find(({ id }) => id === shownId)
  const rows = query.data?.filter((credit) =>
    matchesSearch(search, [credit.credit_number, credit.contact_name, credit.reason]),
  )
  const add: Command = {
    id: 'vendor-credit.add',
    label: 'New vendor credit',
    icon: Plus,
    shortcut: 'n',
    available: canPost,
    run: () => setIsAdding(true),
  }
  useCommands([add])
  const allColumns = useMemo<Column<VendorCredit>[]>(
    () => [
      {
        id: 'number',
        header: 'Number',
        width: 110,
        sort: (credit) => credit.credit_number,
        cell: (credit) => credit.credit_number,
      },
      {
        id: 'vendor',
        minWidth: 160,
        header: 'Vendor',
        sort: (credit) => credit.contact_name,
        cell: (credit) => credit.contact_name ?? '—',
      },
      {
        id: 'date',
        spare: 1,
        header: 'Issued',
        width: 110,
        sort: (credit) => credit.issue_date,
        cell: (credit) => formats.day(credit.issue_date),
      },
      {
        id: 'status',
        header: 'Status',
        width: 100,
        sort: (credit) => credit.status,
        cell: ({ status }) => <DocumentStatus status={status} label={label(status)} />,
      },
      {
        id: 'amount',
        spare: 2,
        header: 'Amount',
        width: 110,
        align: 'right',
        sort: (credit) => credit.amount,
        cell: (credit) => formats.money(credit.amount, credit.currency),
      },
      {
        id: 'remaining',
        header: 'Remaining',
        width: 110,
        align: 'right',
        sort: (credit) => credit.amount_remaining,
        cell: (credit) => formats.money(credit.amount_remaining ?? 0, credit.currency),
      },
    ],
    [formats],
  )
  const columns = usePhoneColumns(allColumns, 'vendor')
  const { paperCommand, paperDialog } = usePaper('vendor_credit')
  const commandsOf = (credit: VendorCredit): Command[] => [
    paperCommand(credit.id, credit.credit_number),
    {
      id: `vendor-credit.apply.${credit.id}`,
      label: 'Apply to a bill',
      icon: HandCoins,
      available: canPost && credit.status === 'open',
      run: () => setApplied(credit),
    },
    {
      id: `vendor-credit.refund.${credit.id}`,
      label: 'Paid back in money',
      icon: Undo2,
      available: canPost && credit.status === 'open',
      run: () => setRefunded(credit),
    },
    {
      id: `vendor-credit.void.${credit.id}`,
      label: 'Void',
      icon: Ban,
      destructive: true,
      available: canPost && credit.status === 'open' && credit.amount_applied === 0,
      run: async () => {
        const agreed = await askToTakeBack(
          {
            title: `Void ${credit.credit_number}?`,
            description: 'Its entry in the ledger is reversed.',
            confirmLabel: 'Void credit',
          },
          credit.journal_entry_id,
        )
        if (agreed) await voidVendorCredit(credit.id, agreed)
      },
    },
  ]
  return (
    <>
      <Toolbar>
        <SearchField label="Search vendor credits" value={search} onValueChange={setSearch} />
        <div className="ml-auto flex flex-wrap gap-2">
          {company && (
            <ExcelExportButton
              disabled={!rows?.length}
              onExport={() => exportCredits(rows ?? [], company, formats.currency)}
            />
          )}
          {canPost && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Vendor credits"
        columns={columns}
        rows={rows}
        query={query}
        rowId={({ id }) => id}
        onOpen={({ id }) => setShownId(id)}
        rowCommands={commandsOf}
        fill
        empty={
          <NoRows
            icon={FileInput}
            name="vendor credits"
            isFiltered={search !== ''}
            onShowAll={() => setSearch('')}
            description="What a vendor credits you, until it is used on their bills."
            command={add}
          />
        }
      />
      {paperDialog}
      {isAdding && (
        <NewVendorCreditDialog
          onCreate={(credit) => createVendorCredit(companyId, credit)}
          onClose={() => setIsAdding(false)}
        />
      )}
      {refunded && (
        <RefundCreditDialog
          credit={{
            ...refunded,
            kind: 'vendor_credit',
            number: refunded.credit_number,
            amount_remaining: refunded.amount_remaining ?? 0,
          }}
          onClose={() => setRefunded(undefined)}
        />
      )}
      {applied && (
        <ApplyVendorCreditDialog
          credit={applied}
          onApply={(use) => applyVendorCredit(applied, use)}
          onClose={() => setApplied(undefined)}
        />
      )}
      {shown && (
        <VendorCreditDialog
          credit={shown}
          canPost={canPost}
          onClose={() => setShownId(undefined)}
        />
      )}
    </>
  )
}
