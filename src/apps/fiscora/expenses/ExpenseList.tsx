import { Camera, Check, FilePlus2, Landmark, Receipt, X } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useMediaQuery } from '#core/ui/useMediaQuery.ts'
import {
  type ByCurrency,
  type FinanceExpense,
  shownStatus,
  sourceLabels,
  statusLabels,
} from '#lib/expenses/expenses.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { NoRows } from '../kit/NoRows.tsx'
import { usePhoneColumns } from '../kit/usePhoneColumns.ts'
import { ExcelExportButton } from '../reports/kit/exportButtons.tsx'
import { useDocumentSearch } from '../trade/useDocumentSearch.ts'
import { ExpenseCards } from './ExpenseCards.tsx'
import { ExpenseStatus } from './ExpenseStatus.tsx'
import { ExpenseTitle } from './ExpenseTitle.tsx'
import { listedExpenses, readEveryExpense } from './expenseRecords.ts'
import { exportExpenseList } from './exportExpenseList.ts'
import { PayoutAccountDialog } from './PayoutAccountDialog.tsx'
import { ReceiptDrop } from './ReceiptDrop.tsx'
import { RejectExpensesDialog } from './RejectExpensesDialog.tsx'
import { receiptTypes } from './receiptFiles.ts'
import { decideExpenses, useExpenses } from './useExpenses.ts'

const everything = { status: 'all', search: '', whose: 'all' }
const statusOptions = [
  { value: 'all', label: 'Any status' },
  ...['pending', 'approved', 'reimbursed', 'rejected'].map((value) => ({
    value,
    label: statusLabels[value]!,
  })),
]

interface ExpenseListProps {
  onOpen: (place: string) => void
  /** Where the caller may hand in expenses. */
  onReceipts?: (files: File[]) => void
}

export function ExpenseList({ onOpen, onReceipts }: ExpenseListProps) {
  const company = useActiveCompany()
  const { user } = useAuth()
  const formats = useFinanceFormats()
  const canApprove = useMay('expenses.approve')
  const seesBooks = useMay('purchases.view')
  const seesAll = seesBooks || canApprove
  const isPhone = useMediaQuery('(max-width: 640px)')
  const [filter, setFilter] = useState(everything)
  const [rejected, setRejected] = useState<readonly FinanceExpense[]>()
  const [isAccountOpen, setIsAccountOpen] = useState(false)
  const files = useRef<HTMLInputElement>(null)

  const { search, contactIds: named } = useDocumentSearch(filter.search)
  const [sort, setSort] = useState<Sort>()
  const wanted = {
    status: filter.status,
    search,
    sort,
    ...(filter.whose === 'mine' && { submittedBy: user?.id }),
  }
  const { expenses, query, stats } = useExpenses(wanted, named)
  const personOf = usePeople(seesAll ? expenses.map((expense) => expense.submitted_by) : [])

  const scan: Command = {
    id: 'expense.scan',
    label: 'Add receipt',
    icon: Camera,
    shortcut: 'r',
    available: onReceipts !== undefined,
    run: () => files.current?.click(),
  }
  const add: Command = {
    id: 'expense.add',
    label: 'New expense',
    icon: FilePlus2,
    shortcut: 'n',
    available: onReceipts !== undefined,
    run: () => onOpen('new'),
  }
  const account: Command = {
    id: 'expense.account',
    label: 'Where I am repaid',
    icon: Landmark,
    available: onReceipts !== undefined,
    run: () => setIsAccountOpen(true),
  }
  useCommands([scan, add, account])

  const allColumns = useMemo<Column<FinanceExpense>[]>(
    () => [
      {
        id: 'description',
        header: 'Description',
        sort: ({ description }) => description,
        cell: (expense) => <ExpenseTitle expense={expense} />,
      },
      {
        id: 'date',
        header: 'Date',
        width: 104,
        spare: 3,
        sort: ({ date }) => date,
        cell: ({ date }) => formats.day(date),
      },
      {
        id: 'contact_name',
        header: 'Vendor',
        width: 150,
        spare: 1,
        hidden: !seesBooks,
        sort: ({ contact_name }) => contact_name,
        cell: ({ contact_name }) => contact_name ?? '—',
      },
      {
        id: 'category_name',
        header: 'Category',
        width: 150,
        spare: 2,
        sort: ({ category_name }) => category_name,
        cell: ({ category_name }) =>
          category_name ?? <span className="text-muted-foreground">Uncategorized</span>,
      },
      ...(seesAll
        ? [
            {
              id: 'submitted_by',
              header: 'Employee',
              width: 110,
              sort: ({ submitted_by }: FinanceExpense) => personOf(submitted_by).name,
              cell: ({ submitted_by }: FinanceExpense) => personOf(submitted_by).name,
            },
          ]
        : []),
      {
        id: 'payment_source',
        header: 'Paid with',
        width: 122,
        hidden: true,
        sort: ({ payment_source }) => payment_source,
        cell: ({ payment_source }) => sourceLabels[payment_source],
      },
      {
        id: 'status',
        header: 'Status',
        width: 116,
        sort: shownStatus,
        cell: (expense) => <ExpenseStatus expense={expense} />,
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 136,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: ({ amount, currency }) => formats.money(amount, currency),
      },
    ],
    [formats, personOf, seesAll, seesBooks],
  )
  const columns = usePhoneColumns(allColumns, 'description')

  const inOwn = (sums: ByCurrency = {}) => formats.money(sums[formats.currency] ?? 0)
  const inOthers = (sums: ByCurrency = {}) =>
    Object.entries(sums)
      .filter(([currency]) => currency !== formats.currency)
      .map(([currency, amount]) => formats.money(amount, currency))
      .join(' · ')
  const isFiltered =
    filter.status !== 'all' || filter.search.trim() !== '' || filter.whose !== 'all'
  const canDecide = (expense: FinanceExpense) =>
    canApprove && shownStatus(expense) === 'pending' && expense.submitted_by !== user?.id

  const empty = (
    <NoRows
      icon={Receipt}
      name="expenses"
      isFiltered={isFiltered}
      onShowAll={() => setFilter(everything)}
      description="Photograph a receipt or drop it here. Once approved, what you paid yourself is repaid."
      command={scan}
    />
  )

  return (
    <ReceiptDrop onFiles={onReceipts}>
      {stats && stats.total > 0 && !isPhone && (
        <FigureRow>
          <Figure
            label="Waiting for approval"
            value={inOwn(stats.pendingByCurrency)}
            detail={[plural(stats.pending, 'expense'), inOthers(stats.pendingByCurrency)]
              .filter(Boolean)
              .join(' · ')}
          />
          <Figure
            label="This month"
            value={inOwn(stats.thisMonthByCurrency)}
            detail={inOthers(stats.thisMonthByCurrency)}
          />
          <Figure label="Approved" value={stats.approved} />
          <Figure label="Outside the policy" value={stats.flagged} />
        </FigureRow>
      )}
      <Toolbar>
        <SearchField
          label="Search expenses"
          value={filter.search}
          className="max-sm:w-0 max-sm:min-w-40 max-sm:flex-1"
          onValueChange={(text) => setFilter((now) => ({ ...now, search: text }))}
        />
        <Select
          aria-label="Status"
          className="w-32"
          value={filter.status}
          options={statusOptions}
          onValueChange={(status) => setFilter((now) => ({ ...now, status }))}
        />
        {seesAll && (
          <Select
            aria-label="Whose"
            className="w-32"
            value={filter.whose}
            options={[
              { value: 'all', label: 'Everyone' },
              { value: 'mine', label: 'Only mine' },
            ]}
            onValueChange={(whose) => setFilter((now) => ({ ...now, whose }))}
          />
        )}
        <div className="ml-auto flex flex-wrap justify-end gap-2">
          {company && !isPhone && (
            <ExcelExportButton
              disabled={expenses.length === 0}
              onExport={async () =>
                exportExpenseList(await readEveryExpense(company.id, wanted, named), {
                  status: filter.status,
                  company: company.legal_name || company.name,
                  currency: company.base_currency,
                })
              }
            />
          )}
          {onReceipts && (
            <>
              <IconButton
                icon={Landmark}
                label={account.label}
                size="icon-sm"
                onClick={account.run}
              />
              <CommandButton command={add} size="sm" />
              <CommandButton command={scan} size="sm" variant="default" />
            </>
          )}
        </div>
        <input
          ref={files}
          type="file"
          hidden
          multiple
          accept={receiptTypes}
          onChange={({ target }) => {
            onReceipts?.([...(target.files ?? [])])
            // The same file may be chosen again.
            target.value = ''
          }}
        />
      </Toolbar>
      {isPhone ? (
        <QueryView query={query} failure="Expenses could not be loaded." empty={empty}>
          {(rows) => (
            <ExpenseCards
              expenses={rows}
              nameOf={seesAll ? (id) => personOf(id).name : undefined}
              onOpen={onOpen}
            />
          )}
        </QueryView>
      ) : (
        <DataTable
          label="Expenses"
          columns={columns}
          rows={query.data}
          query={query}
          onSort={setSort}
          rowId={({ id }) => id}
          onOpen={({ id }) => onOpen(id)}
          selectionCommands={
            canApprove
              ? (rows) => {
                  const waiting = rows.filter(canDecide)
                  return [
                    {
                      id: 'expenses.approve',
                      label: waiting.length > 0 ? `Approve ${waiting.length}` : 'Approve',
                      icon: Check,
                      available: waiting.length > 0,
                      run: () => decideExpenses(waiting),
                    },
                    {
                      id: 'expenses.reject',
                      label: 'Reject',
                      icon: X,
                      destructive: true,
                      available: waiting.length > 0,
                      run: () => setRejected(waiting),
                    },
                  ]
                }
              : undefined
          }
          fill
          empty={empty}
        />
      )}
      {query.data?.length === listedExpenses && (
        <p className="shrink-0 text-muted-foreground text-xs">
          These are the first {listedExpenses}. Search or choose a status to see others.
        </p>
      )}
      {rejected && (
        <RejectExpensesDialog expenses={rejected} onClose={() => setRejected(undefined)} />
      )}
      {isAccountOpen && (
        <PayoutAccountDialog userId={user!.id} onClose={() => setIsAccountOpen(false)} />
      )}
    </ReceiptDrop>
  )
}
