import { useQuery } from '@tanstack/react-query'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { documentOf } from '../../trade/documents.ts'
import { type BilledLine, useThreeWayMatch } from './useThreeWayMatch.ts'

interface MatchPanelProps {
  billId: string
  purchaseOrderId: string
  /** The bill's lines while they are typed. */
  typed?: readonly BilledLine[]
  /** What differs alone, without the figures. */
  isShort?: boolean
}

const figures = 'text-right tabular-nums'

/** Whether a bill agrees with what was ordered and what came. */
export function MatchPanel({ billId, purchaseOrderId, typed, isShort }: MatchPanelProps) {
  const formats = useFinanceFormats()
  const order = useQuery(documentOf('purchase_order', purchaseOrderId)).data
  const { summary } = useThreeWayMatch({ billId, purchaseOrderId, typed })
  if (!summary) return null
  const { matched, discrepancies, lines } = summary
  const money = (amount: number) => formats.money(amount, order?.document.currency)
  return (
    <section className="col-span-full shrink-0 rounded-lg border bg-card">
      <header className="flex min-h-10 items-center gap-3 px-3">
        <h3 className="font-semibold">Order, receipts and bill</h3>
        <StatusBadge tone={matched ? 'success' : 'warning'}>
          {matched ? 'Matched' : plural(discrepancies.length, 'difference')}
        </StatusBadge>
      </header>
      {!matched && (
        <ul className="grid gap-1 px-3 pb-3 text-muted-foreground">
          {discrepancies.map(({ code, message }) => (
            <li key={code + message}>{message}</li>
          ))}
        </ul>
      )}
      {!isShort && (
        <ScrollArea className="border-t">
          <table className="w-full [&_td]:px-3 [&_td]:py-2 [&_th]:h-9 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
            <thead>
              <tr className="border-b text-left">
                <th>Order line</th>
                <th className={figures}>To bill</th>
                <th className={figures}>Received</th>
                <th className={figures}>Billed</th>
                <th className={figures}>Order price</th>
                <th className={figures}>Bill price</th>
                <th className={figures}>Difference</th>
              </tr>
            </thead>
            <tbody className="divide-y">
              {lines.map((line) => (
                <tr key={line.po_line_id}>
                  <td>{order?.lines.find(({ id }) => id === line.po_line_id)?.description}</td>
                  <td className={figures}>{formats.figure(line.ordered_quantity)}</td>
                  <td className={figures}>{formats.figure(line.received_quantity)}</td>
                  <td className={figures}>{formats.figure(line.billed_quantity)}</td>
                  <td className={figures}>
                    {formats.price(line.po_unit_price, order?.document.currency)}
                  </td>
                  <td className={figures}>
                    {formats.price(line.bill_unit_price, order?.document.currency)}
                  </td>
                  <td className={cn(figures, line.variance_amount !== 0 && 'text-warning')}>
                    {money(line.variance_amount)}
                  </td>
                </tr>
              ))}
            </tbody>
          </table>
        </ScrollArea>
      )}
    </section>
  )
}
