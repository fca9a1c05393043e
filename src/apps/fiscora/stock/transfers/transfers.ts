import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Day } from '#lib/day.ts'
import { changeStock } from '../kit/stock.ts'

export type StockTransfer = Row<'ledgra_stock_transfers'>

export const transfers = defineRecords({
  table: 'ledgra_stock_transfers',
  key: 'fiscora-stock-transfers',
  scope: 'company_id',
  order: [
    ['transfer_date', 'desc'],
    ['created_at', 'desc'],
  ],
})

export const useTransferLines = (transferId: string) =>
  useQuery(
    tableQuery<Row<'ledgra_stock_transfer_lines'>[]>({
      key: ['fiscora-stock-transfer-lines', transferId],
      tables: ['ledgra_stock_transfer_lines'],
      read: async (signal) =>
        dataOf(
          await supabase
            .from('ledgra_stock_transfer_lines')
            .select()
            .eq('transfer_id', transferId)
            .order('position')
            .abortSignal(signal),
        ) ?? [],
    }),
  )

interface TransferHeader {
  transfer_date: string
  from_warehouse_id: string
  to_warehouse_id: string
  notes: string | null
}

export const issueTransfer = (
  companyId: string,
  header: TransferHeader,
  lines: { item_id: string; quantity: number; description: string | null }[],
) =>
  changeStock(
    async () =>
      (await callDatabase('ledgra_issue_transfer', {
        p_company_id: companyId,
        p_header: { ...header },
        p_lines: lines,
      })) as unknown as StockTransfer,
    ({ transfer_number }) => `Transfer ${transfer_number} issued`,
  )

export const receiveTransfer = (
  transferId: string,
  lines: { line_id: string; quantity_received: number }[],
  date: Day,
) =>
  changeStock(
    async () =>
      (await callDatabase('ledgra_receive_transfer', {
        p_transfer_id: transferId,
        p_lines: lines,
        p_date: date,
      })) as unknown as StockTransfer,
    ({ transfer_number }) => `Transfer ${transfer_number} received`,
  )
