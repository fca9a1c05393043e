import { total } from '#lib/reports/balances.ts'
import type { ReportPeriod } from '#lib/reports/period.ts'
import { useBreakdown } from '../breakdowns/breakdownQuery.ts'

/** The figures of all rows together. */
export const sumsOf = <Field extends string>(
  rows: readonly Record<Field, number>[],
  fields: readonly Field[],
) =>
  Object.fromEntries(
    fields.map((field) => [field, total(rows.map((row) => row[field]))]),
  ) as Record<Field, number>

export interface CommissionRow {
  salesperson_id: string | null
  name: string
  entries: number
  base_amount: number
  commission_amount: number
  pending: number
  approved: number
  paid: number
}

export const useCommissionSummary = (period: ReportPeriod) =>
  useBreakdown<CommissionRow[]>(
    'fiscora-rpt-commission-summary',
    'ledgra_commission_summary',
    ['ledgra_commission_entries', 'ledgra_salespersons'],
    period,
  )

export interface ReturnReasonRow {
  reason: string
  count: number
  refund_amount: number
  units_returned: number
  restocked_units: number
}

export const useReturnReasons = (period: ReportPeriod) =>
  useBreakdown<ReturnReasonRow[]>(
    'fiscora-rpt-rma-reasons',
    'ledgra_return_reasons',
    ['ledgra_sales_returns', 'ledgra_sales_return_lines'],
    period,
  )

export interface ShippingCostRow {
  /** Its order, or the package or shipment that has none. */
  key: string
  sales_order_id: string | null
  order_number: string
  customer_name: string
  packages: number
  shipments: number
  total_cost: number
  currency: string
  carriers: string[]
}

export const useShippingCostByOrder = (period: ReportPeriod) =>
  useBreakdown<ShippingCostRow[]>(
    'fiscora-rpt-shipping-cost',
    'ledgra_shipping_costs',
    ['ledgra_shipments', 'ledgra_packages', 'ledgra_sales_orders', 'ledgra_contacts'],
    period,
  )

export interface BackorderRow {
  item_id: string | null
  item_name: string
  open_lines: number
  units_pending: number
  upcoming: number
  due_soon: number
  late_0_30: number
  late_31_60: number
  late_60_plus: number
  no_promise: number
}

export const useBackorderAging = () =>
  useBreakdown<BackorderRow[]>('fiscora-rpt-backorder-aging', 'ledgra_backorder_aging', [
    'ledgra_sales_orders',
    'ledgra_sales_order_lines',
    'ledgra_items',
  ])

export interface SubCustomerRollup {
  rows: {
    parent_id: string
    parent_name: string
    sub_count: number
    combined_invoiced: number
    combined_paid: number
    combined_outstanding: number
  }[]
  /** Those without invoices too. */
  parentCount: number
}

export const useSubCustomerRollup = (period: ReportPeriod) =>
  useBreakdown<SubCustomerRollup>(
    'fiscora-rpt-sub-customers',
    'ledgra_sub_customers',
    ['ledgra_contacts', 'ledgra_invoices'],
    period,
  )
