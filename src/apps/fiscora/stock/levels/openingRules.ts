import { readDay } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'
import { applyStockMovement, stockBalanceKey } from '#lib/trade/applyStockMovement.ts'
import { type PostingLine, postingLines, sumByAccount } from '../kit/postingLines.ts'

export interface OpeningLine {
  id: string
  item_id: string | null
  warehouse_id: string | null
  quantity: number
  unit_cost: number
}

export interface OpeningBalance {
  company_id: string | null
  posting_date: string | null
  reference?: string | null
  default_inventory_account_id: string | null
  opening_equity_account_id: string | null
  itemInventoryAccounts: Readonly<Record<string, string | null | undefined>>
  lines: readonly OpeningLine[]
}

const holds = ({ quantity }: OpeningLine) => Number.isFinite(quantity) && quantity > 0
const isCounted = (line: OpeningLine) =>
  holds(line) && Number.isFinite(line.unit_cost) && line.unit_cost >= 0
const worth = ({ quantity, unit_cost }: OpeningLine) => roundTo(quantity * unit_cost, 2)

/** Everything that keeps an opening balance from being posted, in the order of the screen. */
export function validateOpeningBalance(opening: OpeningBalance) {
  const issues: { code: string; message: string; line_id?: string }[] = []
  const refuse = (isWrong: boolean, code: string, message: string, line_id?: string) =>
    isWrong && issues.push({ code, message, ...(line_id && { line_id }) })
  const { posting_date, lines } = opening
  const inventory = opening.default_inventory_account_id
  const equity = opening.opening_equity_account_id
  refuse(!opening.company_id, 'missing_company', 'company_id is required')
  refuse(
    !/^\d{4}-\d{2}-\d{2}$/.test(posting_date ?? '') || readDay(posting_date) === undefined,
    'bad_posting_date',
    'posting_date must be YYYY-MM-DD',
  )
  refuse(!inventory, 'missing_inventory_account', 'Default inventory account is required')
  refuse(!equity, 'missing_equity_account', 'Opening Balance Equity account is required')
  refuse(
    Boolean(inventory) && inventory === equity,
    'same_inventory_equity',
    'Inventory and Opening Equity accounts must be different',
  )
  refuse(!lines.some(holds), 'no_lines', 'Enter at least one line with a positive quantity')
  const seen = new Set<string>()
  for (const line of lines) {
    const { id, item_id, warehouse_id, quantity, unit_cost } = line
    if (!id) {
      refuse(true, 'missing_line_id', 'Line id required')
      continue
    }
    refuse(!item_id, 'missing_item', 'Pick an item', id)
    refuse(!warehouse_id, 'missing_warehouse', 'Pick a warehouse', id)
    refuse(
      !(Number.isFinite(quantity) && quantity >= 0),
      'bad_quantity',
      'Quantity must be ≥ 0',
      id,
    )
    refuse(
      !(Number.isFinite(unit_cost) && unit_cost >= 0),
      'bad_unit_cost',
      'Unit cost must be ≥ 0',
      id,
    )
    refuse(
      quantity > 0 && !(Number.isFinite(unit_cost) && unit_cost !== 0),
      'zero_cost_with_qty',
      'Unit cost must be > 0 when quantity > 0',
      id,
    )
    if (!item_id || !warehouse_id || !(quantity > 0)) continue
    const key = stockBalanceKey(item_id, warehouse_id)
    refuse(
      seen.has(key),
      'duplicate_item_warehouse',
      'Same item & warehouse already appears on this opening balance',
      id,
    )
    seen.add(key)
  }
  return issues
}

export function buildOpeningBalancePosting(opening: OpeningBalance) {
  const reference = opening.reference?.trim() || null
  const description = ['Inventory opening balance', reference].filter(Boolean).join(' — ')
  const counted = opening.lines.filter(isCounted)
  const total = roundTo(
    counted.reduce((sum, line) => sum + worth(line), 0),
    2,
  )
  const debits = sumByAccount(
    counted.flatMap((line): [string, number][] => {
      const account =
        opening.itemInventoryAccounts[line.item_id ?? ''] || opening.default_inventory_account_id
      return account ? [[account, worth(line)]] : []
    }),
  )
  const inOrder = new Map([...debits].sort(([a], [b]) => (a < b ? -1 : 1)))
  const equity = opening.opening_equity_account_id
  const lines: PostingLine[] =
    total > 0
      ? [
          ...postingLines('debit', inOrder, description),
          ...(equity ? postingLines('credit', new Map([[equity, total]]), description) : []),
        ]
      : []
  const rest = lines.reduce((sum, { debit, credit }) => sum + debit - credit, 0)
  const balanced = Math.abs(rest) < 0.005
  return { date: opening.posting_date, reference, description, lines, balanced, total }
}

type HeldBalances = ReadonlyMap<string, { quantity_on_hand: number; avg_cost: number }>

/** What each location would hold afterwards. Lines don't see each other, since no place may stand twice. */
export const previewOpeningBalanceImpact = (
  { lines }: Pick<OpeningBalance, 'lines'>,
  balances: HeldBalances,
) =>
  lines.flatMap((line) => {
    const { item_id, warehouse_id, quantity, unit_cost } = line
    if (!item_id || !warehouse_id || !isCounted(line)) return []
    const held = balances.get(stockBalanceKey(item_id, warehouse_id))
    const prior = { quantity: held?.quantity_on_hand ?? 0, avg_cost: held?.avg_cost ?? 0 }
    const { next, movement } = applyStockMovement(prior, {
      item_id,
      warehouse_id,
      source_type: 'opening',
      quantity_delta: quantity,
      unit_cost,
    })
    return [
      {
        item_id,
        warehouse_id,
        prior_quantity: prior.quantity,
        prior_avg_cost: prior.avg_cost,
        new_quantity: next.quantity,
        new_avg_cost: next.avg_cost,
        added_value: movement.value_delta,
      },
    ]
  })
