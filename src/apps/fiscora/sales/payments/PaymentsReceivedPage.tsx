import { useQuery } from '@tanstack/react-query'
import { ExternalLink, HandCoins, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { sum } from '#lib/number.ts'
import { matchesSearch, plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { usePhoneColumns } from '../../kit/usePhoneColumns.ts'
import { ExcelExportButton } from '../../reports/kit/exportButtons.tsx'
import { exportWorkbook } from '../../reports/kit/exportWorkbook.ts'
import { deleteDocumentPayment } from '../../trade/documents.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import {
  listedPayments,
  methodLabel,
  paymentStats,
  paymentsReceived,
  paymentsWorkbook,
  type ReceivedPayment,
} from './payments.ts'
import { ReceivePaymentDialog } from './ReceivePaymentDialog.tsx'

export default function PaymentsReceivedPage() {
  const { companyId } = useCompanyContext()
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const { open } = useFrame()
  const askToTakeBack = useTakeBack()
  const canPost = useMay('sales.post')
  const query = useQuery(paymentsReceived(companyId))
  const { data: stats = [], isPending: isCounting } = useQuery(paymentStats(companyId))
  const [search, setSearch] = useState('')
  const [method, setMethod] = useState('')
  const [isAdding, setIsAdding] = useState(false)
  const { paperCommand, paperDialog } = usePaper('receipt')
  const shown = query.data?.filter(
    (payment) =>
      (!method || (payment.payment_method?.toLowerCase() ?? 'other') === method) &&
      matchesSearch(search, [payment.invoice_number, payment.contact_name, payment.reference]),
  )
  const add: Command = {
    id: 'payment.add',
    label: 'Record Payment',
    icon: HandCoins,
    shortcut: 'n',
    available: canPost,
    run: () => setIsAdding(true),
  }
  useCommands([add])

  const allColumns = useMemo<Column<ReceivedPayment>[]>(
    () => [
      {
        id: 'date',
        header: 'Date',
        width: 120,
        sort: ({ payment_date }) => payment_date,
        cell: ({ payment_date }) => formats.day(payment_date),
      },
      {
        id: 'invoice',
        header: 'Invoice',
        width: 120,
        sort: ({ invoice_number }) => invoice_number,
        cell: ({ invoice_number }) => invoice_number,
      },
      {
        id: 'customer',
        minWidth: 160,
        header: 'Customer',
        sort: ({ contact_name }) => contact_name,
        cell: ({ contact_name }) => contact_name ?? '-',
      },
      {
        id: 'method',
        spare: 3,
        header: 'Method',
        width: 140,
        sort: ({ payment_method }) => payment_method,
        cell: ({ payment_method }) =>
          payment_method ? <Badge>{methodLabel(payment_method)}</Badge> : '-',
      },
      {
        id: 'reference',
        spare: 2,
        header: 'Reference',
        width: 140,
        cell: ({ reference }) => reference ?? '-',
      },
      {
        id: 'account',
        spare: 1,
        header: 'Account',
        cell: ({ account_name }) => account_name ?? '-',
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 130,
        align: 'right',
        sort: ({ amount }) => amount,
        cell: ({ amount, currency }) => formats.money(amount, currency),
      },
    ],
    [formats],
  )
  const columns = usePhoneColumns(allColumns, 'customer')
  const own = stats.filter(({ currency }) => currency === formats.currency)
  const others = [...new Set(stats.map(({ currency }) => currency))].filter(
    (currency) => currency !== formats.currency,
  )
  const figure = (label: string, key: 'total' | 'last30') => (
    <Figure
      label={label}
      value={formats.money(sum(own.map((stat) => stat[key])))}
      detail={others
        .map((currency) =>
          formats.money(
            sum(stats.filter((stat) => stat.currency === currency).map((stat) => stat[key])),
            currency,
          ),
        )
        .join(' · ')}
    />
  )
  const methods = [...new Set(stats.map((stat) => stat.method))].sort()

  return (
    <>
      {isCounting && <LoadingFigures count={3} />}
      {stats.length > 0 && (
        <FigureRow>
          {figure('Received', 'total')}
          {figure('Last 30 days', 'last30')}
          <Figure label="Payments" value={sum(stats.map(({ count }) => count))} />
        </FigureRow>
      )}
      <Toolbar>
        <SearchField label="Search payments" value={search} onValueChange={setSearch} />
        {methods.length > 0 && (
          <Select
            aria-label="Method"
            className="w-44"
            value={method}
            options={[
              { value: '', label: 'Any method' },
              ...methods.map((value) => ({ value, label: methodLabel(value) })),
            ]}
            onValueChange={setMethod}
          />
        )}
        <div className="ml-auto flex flex-wrap gap-2">
          <ExcelExportButton
            disabled={!shown?.length}
            onExport={() =>
              exportWorkbook(
                paymentsWorkbook(shown ?? [], {
                  method,
                  company: company?.legal_name || company?.name || '',
                  currency: formats.currency,
                }),
              )
            }
          />
          {canPost && <CommandButton command={add} size="sm" variant="default" />}
        </div>
      </Toolbar>
      <DataTable
        label="Payments received"
        columns={columns}
        rows={shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ invoice_id }) => open(`invoices/${invoice_id}`)}
        rowCommands={(payment) => [
          { ...paperCommand(payment.id, payment.invoice_number), label: 'Receipt' },
          {
            id: `payment.open.${payment.id}`,
            label: 'Open invoice',
            icon: ExternalLink,
            run: () => open(`invoices/${payment.invoice_id}`),
          },
          {
            id: `payment.delete.${payment.id}`,
            label: 'Delete',
            icon: Trash2,
            destructive: true,
            available: canPost,
            run: async () => {
              const agreed = await askToTakeBack(
                {
                  title: 'Delete this payment?',
                  description: 'Its entry is reversed, and the invoice owes the amount again.',
                  confirmLabel: 'Delete payment',
                },
                payment.journal_entry_id,
              )
              if (agreed) await deleteDocumentPayment('invoice', payment.id, agreed)
            },
          },
        ]}
        empty={
          query.data?.length ? (
            <EmptyState
              icon={HandCoins}
              title="No payments match your filters"
              actionLabel="Show all"
              onAction={() => {
                setSearch('')
                setMethod('')
              }}
            />
          ) : (
            <EmptyState
              icon={HandCoins}
              title="No payments recorded yet"
              description="Record a customer payment to apply it against an outstanding invoice and keep your books in sync."
              command={add}
            />
          )
        }
      />
      {query.data?.length === listedPayments && (
        <p className="shrink-0 text-muted-foreground text-xs">
          These are the latest {plural(listedPayments, 'payment')}.
        </p>
      )}
      {isAdding && <ReceivePaymentDialog onClose={() => setIsAdding(false)} />}
      {paperDialog}
    </>
  )
}
