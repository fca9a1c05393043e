import { useQuery } from '@tanstack/react-query'
import { Ship, Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import type { FormErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { localToday } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { AccountPicker } from '../../ledger/accounts/AccountPicker.tsx'
import { EntryLink } from '../kit/EntryLink.tsx'
import { InventoryListHeader, InventoryLoadError } from '../kit/InventoryList.tsx'
import { StockReady } from '../kit/StockReady.tsx'
import { changeStock } from '../kit/stock.ts'
import { useDefaultAccounts } from '../kit/useDefaultAccounts.ts'

type LandedCost = Row<'ledgra_landed_costs'>

const landedCosts = defineRecords({
  table: 'ledgra_landed_costs',
  key: 'ledgra_landed_costs',
  scope: 'company_id',
  order: [['cost_date', 'desc']],
})

const postedReceipts = (companyId: string | null) =>
  tableQuery<Pick<Row<'ledgra_goods_receipts'>, 'id' | 'grn_number' | 'receipt_date'>[]>({
    key: ['fiscora-posted-receipts', companyId],
    tables: ['ledgra_goods_receipts'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_goods_receipts')
          .select('id, grn_number, receipt_date')
          .eq('company_id', companyId!)
          .eq('status', 'posted')
          .order('receipt_date', { ascending: false })
          .limit(500)
          .abortSignal(signal),
      ) ?? [],
  })

const shares = { value: 'What the goods are worth', quantity: 'How many they are' }

function LandedCostDialog({ onClose }: { onClose: () => void }) {
  const { companyId } = useCompanyContext()
  const formats = useFinanceFormats()
  const { accounts, defaultAccount } = useDefaultAccounts()
  const receipts = useQuery(postedReceipts(companyId)).data ?? []
  const [receipt, setReceipt] = useState<string | null>(null)
  const [day, setDay] = useState<string | null>(localToday())
  const [amount, setAmount] = useState('')
  const [description, setDescription] = useState('')
  const [method, setMethod] = useState<keyof typeof shares>('value')
  const [account, setAccount] = useState(() => defaultAccount('purchases'))
  const add = async (): Promise<FormErrors | undefined> => {
    if (!receipt) return { receipt: 'Choose the goods that it brought here.' }
    if (!(toNumber(amount) > 0)) return { amount: 'Enter an amount above 0.' }
    await changeStock(
      () =>
        callDatabase('ledgra_add_landed_cost', {
          p_company_id: companyId!,
          p_cost: {
            cost_date: day ?? localToday(),
            amount: toNumber(amount),
            goods_receipt_id: receipt,
            description: description.trim(),
            allocation_method: method,
            ...(account && { account_id: account }),
          },
        }),
      'Landed cost created',
    )
  }
  return (
    <FormDialog
      title="New landed cost"
      description="Freight, duty and the like become part of what the goods cost."
      submitLabel="Add landed cost"
      onSubmit={add}
      onClose={onClose}
    >
      <Field label="Goods receipt" name="receipt">
        <Select
          placeholder={receipts.length ? 'Select…' : 'No goods received yet'}
          options={receipts.map(({ id, grn_number, receipt_date }) => ({
            value: id,
            label: grn_number,
            detail: formats.day(receipt_date),
          }))}
          value={receipt}
          onValueChange={setReceipt}
        />
      </Field>
      <Field label="Amount" name="amount">
        <NumericInput
          value={amount}
          currency={formats.currency}
          prefix={formats.currency}
          onChange={setAmount}
        />
      </Field>
      <Field label="Description" optional>
        <Input value={description} placeholder="Sea freight" onValueChange={setDescription} />
      </Field>
      <Field label="Date">
        <DatePicker value={day} onValueChange={setDay} />
      </Field>
      <Field label="Shared out by">
        <Select
          options={Object.entries(shares).map(([value, label]) => ({
            value: value as keyof typeof shares,
            label,
          }))}
          value={method}
          onValueChange={setMethod}
        />
      </Field>
      <Field label="Account of its bill" help="The cost moves from here to the stock.">
        <AccountPicker
          aria-label="Account of its bill"
          accounts={accounts}
          value={account}
          onValueChange={setAccount}
        />
      </Field>
    </FormDialog>
  )
}

export default function LandedCosts() {
  const { companyId } = useCompanyContext()
  const { money, day } = useFinanceFormats()
  const canPost = useMay('purchases.post')
  const { query } = landedCosts.useList(companyId)
  const receipts = useQuery(postedReceipts(companyId)).data
  const askToTakeBack = useTakeBack()
  const takeBack = (row: LandedCost): Command => ({
    id: `landed-cost.take-back.${row.id}`,
    label: 'Take back',
    icon: Undo2,
    run: async () => {
      const agreed = await askToTakeBack(
        {
          title: `Take ${money(row.amount)} back?`,
          description:
            'The goods are worth that much less again, and its account has the cost back.',
          confirmLabel: 'Take back',
        },
        row.journal_entry_id,
      )
      if (!agreed) return
      await changeStock(
        () =>
          callDatabase('ledgra_take_back_landed_cost', {
            p_id: row.id,
            ...(agreed.date && { p_date: agreed.date }),
          }),
        'Landed cost taken back',
      )
    },
  })
  const [isAdding, setIsAdding] = useState(false)
  const columns = useMemo<Column<LandedCost>[]>(
    () => [
      {
        id: 'date',
        header: 'Date',
        width: 120,
        sort: (row) => row.cost_date,
        cell: (row) => day(row.cost_date),
      },
      {
        id: 'description',
        minWidth: 160,
        header: 'Description',
        cell: (row) => row.description || '—',
      },
      {
        id: 'receipt',
        header: 'Goods receipt',
        width: 140,
        cell: (row) => receipts?.find(({ id }) => id === row.goods_receipt_id)?.grn_number ?? '—',
      },
      {
        id: 'amount',
        header: 'Amount',
        width: 140,
        align: 'right',
        sort: (row) => row.amount,
        cell: (row) => money(row.amount),
      },
      {
        id: 'entry',
        spare: 1,
        header: 'Ledger',
        width: 110,
        cell: (row) => <EntryLink id={row.journal_entry_id} />,
      },
    ],
    [money, day, receipts],
  )
  return (
    <>
      <InventoryListHeader
        title="Landed Costs"
        subtitle="What it took to bring the goods here, added to their cost."
        newLabel="New landed cost"
        onNew={canPost ? () => setIsAdding(true) : undefined}
      />
      {query.error && !query.data ? (
        <InventoryLoadError message="Couldn't load landed costs." onRetry={query.refetch} />
      ) : (
        <DataTable
          label="Landed costs"
          fill
          columns={columns}
          rows={query.data}
          rowId={({ id }) => id}
          rowCommands={canPost ? (row) => [takeBack(row)] : undefined}
          empty={
            <EmptyState
              icon={Ship}
              title="No landed costs yet"
              description="Add freight or duty to a goods receipt, and its goods are worth what they really cost."
            />
          }
        />
      )}
      {isAdding && (
        <StockReady>
          <LandedCostDialog onClose={() => setIsAdding(false)} />
        </StockReady>
      )}
    </>
  )
}
