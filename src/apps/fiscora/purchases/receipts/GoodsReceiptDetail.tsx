import { Undo2 } from 'lucide-react'
import { Link } from 'react-router'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { Facts } from '../../kit/Facts.tsx'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { entryAddress } from '../../ledger/journal/useEntryPlace.ts'
import { usePaper } from '../../trade/papers/usePaper.tsx'
import { type GoodsReceipt, takeBackReceipt } from './goodsReceipts.ts'
import { ReceiptStatus } from './ReceiptStatus.tsx'

interface GoodsReceiptDetailProps {
  receipt: GoodsReceipt
  onClose: () => void
}

const figures = 'text-right tabular-nums'

export function GoodsReceiptDetail({ receipt, onClose }: GoodsReceiptDetailProps) {
  const formats = useFinanceFormats()
  const askToTakeBack = useTakeBack()
  const canPost = useMay('purchases.post')
  const { paperCommand, paperDialog } = usePaper('goods_receipt')
  const { id, grn_number, status, po_currency, journal_entry_id } = receipt
  const money = (amount: number) => formats.money(amount, po_currency ?? undefined)
  const link = (address: string, text: string | null) => (
    <Link to={address} className="text-primary hover:underline">
      {text}
    </Link>
  )
  const facts = [
    ['Vendor', receipt.vendor_name],
    ['Purchase order', link(`/fiscora/purchase-orders/${receipt.po_id}`, receipt.po_number)],
    ['Received', formats.day(receipt.receipt_date)],
    ['Warehouse', receipt.warehouse_name],
    ['Reference', receipt.reference],
    ['Ledger', journal_entry_id && link(entryAddress(journal_entry_id), 'Journal entry')],
    ['Notes', receipt.notes],
  ] as const
  return (
    <div className="flex flex-col gap-4">
      <RecordHead title={grn_number} status={<ReceiptStatus status={status} />} onBack={onClose}>
        <CommandButton size="sm" variant="ghost" command={paperCommand(id, grn_number)} />
        {canPost && status === 'posted' && (
          <CommandButton
            size="sm"
            variant="ghost"
            command={{
              id: 'goods-receipt.cancel',
              label: 'Take back',
              icon: Undo2,
              run: async () => {
                const agreed = await askToTakeBack(
                  {
                    title: `Take back ${grn_number}?`,
                    description: 'The goods leave stock again at the cost at which they came.',
                    confirmLabel: 'Take back',
                  },
                  journal_entry_id,
                )
                if (agreed) await takeBackReceipt(id, agreed)
              },
            }}
          />
        )}
      </RecordHead>
      <Facts facts={facts} />
      <ScrollArea className="shrink-0 rounded-lg border bg-card">
        <table className="w-full [&_td]:px-3 [&_td]:py-2 [&_th]:h-9 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
          <thead>
            <tr className="border-b text-left">
              <th>Item</th>
              <th>SKU</th>
              <th className={figures}>Ordered</th>
              <th className={figures}>Received</th>
              <th className={figures}>Unit cost</th>
              <th className={figures}>Value</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {receipt.lines.map((line) => (
              <tr key={line.id}>
                <td>{line.description || line.item_name}</td>
                <td className="text-muted-foreground">{line.item_sku}</td>
                <td className={figures}>{formats.figure(line.ordered_quantity)}</td>
                <td className={figures}>{formats.figure(line.received_quantity)}</td>
                <td className={figures}>
                  {line.unit_cost !== null && formats.price(line.unit_cost, po_currency)}
                </td>
                <td className={figures}>{money(line.received_quantity * (line.unit_cost ?? 0))}</td>
              </tr>
            ))}
          </tbody>
          <tfoot>
            <tr className="border-t font-semibold">
              <td colSpan={3}>Total</td>
              <td className={figures}>{formats.figure(receipt.total_received_qty)}</td>
              <td />
              <td className={figures}>{money(receipt.total_value)}</td>
            </tr>
          </tfoot>
        </table>
      </ScrollArea>
      {paperDialog}
    </div>
  )
}
