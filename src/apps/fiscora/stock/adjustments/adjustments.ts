import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import type { Json } from '#lib/database.generated.ts'
import { plural } from '#lib/text.ts'
import { changeStock, signed } from '../kit/stock.ts'

export type InventoryAdjustment = Row<'ledgra_inventory_adjustments'>

export const adjustments = defineRecords({
  table: 'ledgra_inventory_adjustments',
  key: 'fiscora-stock-adjustments',
  scope: 'company_id',
  order: [
    ['adjustment_date', 'desc'],
    ['created_at', 'desc'],
  ],
})

export interface AdjustmentEntry {
  header: {
    adjustment_date: string
    adjustment_number?: string
    description: string | null
    notes: string | null
  }
  lines: {
    item_id: string
    warehouse_id: string
    quantity_delta: number
    value_delta: number | null
    unit_cost_override: number | null
    reason: string
    description: string | null
  }[]
  allow_negative_stock: boolean
}

type Posted = InventoryAdjustment & { movements: number }

export const postAdjustment = (
  companyId: string,
  { header, lines, allow_negative_stock }: AdjustmentEntry,
  money: (amount: number) => string,
) =>
  changeStock(
    async () =>
      (await callDatabase('ledgra_post_adjustment', {
        p_company_id: companyId,
        p_header: header as Json,
        p_lines: lines as unknown as Json,
        p_allow_negative_stock: allow_negative_stock,
      })) as unknown as Posted,
    ({ adjustment_number, movements, total_value_delta }) =>
      `Adjustment ${adjustment_number} posted — ${plural(movements, 'movement')}, net value ${signed(total_value_delta, money)}`,
  )
