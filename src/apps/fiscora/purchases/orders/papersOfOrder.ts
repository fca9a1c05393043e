import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'

/** The receipts and bills of an order, as they came. */
export const papersOfOrder = (orderId: string) =>
  tableQuery({
    key: ['fiscora-purchase-order-papers', orderId],
    tables: ['ledgra_goods_receipts', 'ledgra_bills'],
    read: async (signal) => {
      const [receipts, bills] = await Promise.all([
        supabase
          .from('ledgra_goods_receipts')
          .select('id, number:grn_number, receipt_date, status')
          .eq('po_id', orderId)
          .order('created_at')
          .abortSignal(signal),
        supabase
          .from('ledgra_bills')
          .select('id, number:bill_number, issue_date, status')
          .eq('purchase_order_id', orderId)
          .order('created_at')
          .abortSignal(signal),
      ])
      return { receipts: dataOf(receipts) ?? [], bills: dataOf(bills) ?? [] }
    },
  })
