import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Tone } from '#core/ui/Badge.tsx'
import type { Day } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { changeStock, signed } from '../kit/stock.ts'

export type StockCount = Row<'ledgra_stock_counts'>
export type StockCountLine = Row<'ledgra_stock_count_lines'>

export const countStatuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  in_progress: { label: 'In progress', tone: 'primary' },
  counted: { label: 'Counted', tone: 'warning' },
  approved: { label: 'Approved', tone: 'success' },
  posted: { label: 'Posted', tone: 'success' },
  cancelled: { label: 'Cancelled', tone: 'neutral' },
}

export const stockCounts = defineRecords({
  table: 'ledgra_stock_counts',
  key: 'fiscora-stock-counts',
  scope: 'company_id',
  order: [
    ['count_date', 'desc'],
    ['created_at', 'desc'],
  ],
})

export const useCountLines = (countId: string) =>
  useQuery(
    tableQuery<StockCountLine[]>({
      key: ['fiscora-stock-count-lines', countId],
      tables: ['ledgra_stock_count_lines'],
      read: (signal) =>
        readAll((from, to) =>
          supabase
            .from('ledgra_stock_count_lines')
            .select()
            .eq('count_id', countId)
            .order('position')
            .order('id')
            .range(from, to)
            .abortSignal(signal),
        ),
    }),
  )

interface CountHeader {
  warehouse_id: string
  count_date: string
  scope: string
  blind_count: boolean
  notes: string | null
}

export const createStockCount = (companyId: string, header: CountHeader, itemIds: string[]) =>
  changeStock(
    async () =>
      (await callDatabase('ledgra_create_stock_count', {
        p_company_id: companyId,
        p_header: { ...header },
        p_item_ids: itemIds,
      })) as unknown as StockCount,
    ({ count_number }) => `Stocktake ${count_number} created`,
  )

export const freezeStockCount = (countId: string) =>
  changeStock(
    () => callDatabase('ledgra_freeze_stock_count', { p_count_id: countId }),
    (lines) => `Expected snapshot frozen for ${plural(lines, 'item')}`,
  )

export interface CountEntry {
  line_id: string
  counted_quantity: number | null
  note: string | null
}

/** Lines that were counted on paper say on which day, and are compared with the stock of then. */
export const saveCountEntries = (countId: string, entries: CountEntry[], countedOn?: Day) =>
  changeStock(() =>
    callDatabase('ledgra_save_count_entries', {
      p_count_id: countId,
      p_entries: entries.map((entry) => ({ ...entry })),
      ...(countedOn && { p_counted_on: countedOn }),
    }),
  )

export const moveCountStatus = (countId: string, from: string, to: string) =>
  changeStock(
    () => callDatabase('ledgra_move_stock_count', { p_count_id: countId, p_from: from, p_to: to }),
    `Moved to ${to.replaceAll('_', ' ')}`,
  )

interface PostedCount {
  count_number: string
  movements: number
  total_value_delta: number
}

export const postStockCount = (countId: string, money: (amount: number) => string) =>
  changeStock(
    async () =>
      (await callDatabase('ledgra_post_stock_count', {
        p_count_id: countId,
      })) as unknown as PostedCount,
    ({ count_number, movements, total_value_delta }) =>
      `Stocktake ${count_number} posted — ${plural(movements, 'variance')}, net ${signed(total_value_delta, money)}`,
  )
