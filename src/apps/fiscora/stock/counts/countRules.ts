import { roundTo } from '#lib/number.ts'
import { roundQuantity } from '#lib/trade/applyStockMovement.ts'

export interface CountedLine {
  line_id: string
  item_id: string | null
  expected_quantity: number
  expected_unit_cost: number
  /** Null until someone counted. */
  counted_quantity: number | null
}

interface CountCheck {
  forPosting?: boolean
  requireFrozen?: boolean
  frozen?: boolean
}

const roundMoney = (amount: number) => roundTo(amount, 2)
const isAmount = (value: number) => Number.isFinite(value) && value >= 0

/** What keeps a count from being kept, or from being posted. */
export function validateStockCount(
  header: { warehouse_id: string | null; count_date: string | null },
  lines: readonly CountedLine[],
  { forPosting = false, requireFrozen = false, frozen = false }: CountCheck = {},
) {
  const issues: { code: string; message: string; line_id?: string }[] = []
  const refuse = (code: string, message: string, line_id?: string) =>
    issues.push({ code, message, ...(line_id && { line_id }) })
  if (!header.warehouse_id) refuse('missing_warehouse', 'Pick a warehouse for the count.')
  if (!header.count_date?.trim()) refuse('missing_count_date', 'Set a count date.')
  if (lines.length === 0) {
    refuse('no_lines', 'Add at least one item line.')
    return issues
  }
  const seen = new Set<string>()
  for (const { line_id, item_id, counted_quantity, ...expected } of lines) {
    if (!item_id) {
      refuse('missing_item', 'Line is missing an item.', line_id)
      continue
    }
    if (seen.has(item_id)) refuse('duplicate_item', 'Item appears on more than one line.', line_id)
    seen.add(item_id)
    if (!isAmount(expected.expected_quantity))
      refuse('negative_expected', 'Expected quantity must be ≥ 0.', line_id)
    if (!isAmount(expected.expected_unit_cost))
      refuse('bad_number', 'Expected unit cost must be ≥ 0.', line_id)
    if (counted_quantity === null) continue
    if (!Number.isFinite(counted_quantity))
      refuse('bad_number', 'Counted quantity must be a number.', line_id)
    else if (counted_quantity < 0)
      refuse('negative_counted', "Counted quantity can't be negative.", line_id)
  }
  if (!forPosting) return issues
  if (requireFrozen && !frozen)
    refuse('not_frozen', 'Freeze the expected snapshot before posting the count.')
  const variances = computeCountVariances(lines)
  const left = variances.filter(({ is_counted }) => !is_counted).length
  if (left > 0)
    refuse('uncounted_lines', `${left} line${left === 1 ? '' : 's'} still need to be counted.`)
  else if (variances.every(({ variance_quantity }) => variance_quantity === 0)) {
    refuse(
      'no_variance',
      'No variances to post — every counted quantity matches the expected snapshot.',
    )
  }
  return issues
}

export const computeCountVariances = (lines: readonly CountedLine[]) =>
  lines
    .filter(({ item_id }) => item_id)
    .map((line) => {
      const expected_quantity = roundQuantity(Math.max(line.expected_quantity, 0))
      const expected_unit_cost = roundQuantity(Math.max(line.expected_unit_cost, 0))
      const is_counted = line.counted_quantity !== null
      const counted_quantity = is_counted ? roundQuantity(line.counted_quantity!) : null
      const variance_quantity = is_counted
        ? roundQuantity(counted_quantity! - expected_quantity) + 0
        : 0
      return {
        line_id: line.line_id,
        item_id: line.item_id,
        expected_quantity,
        expected_unit_cost,
        counted_quantity,
        variance_quantity,
        variance_value: roundMoney(variance_quantity * expected_unit_cost) + 0,
        is_counted,
      }
    })

type VarianceLine = ReturnType<typeof computeCountVariances>[number]

export function summariseCount(lines: readonly VarianceLine[]) {
  const counted = lines.filter(({ is_counted }) => is_counted)
  const gains = counted.filter(({ variance_value }) => variance_value > 0)
  const losses = counted.filter(({ variance_value }) => variance_value < 0)
  const total = (
    of: readonly VarianceLine[],
    key: 'expected_quantity' | 'counted_quantity' | 'variance_quantity' | 'variance_value',
    round = roundQuantity,
  ) => of.reduce((sum, line) => round(sum + (line[key] ?? 0)), 0)
  const total_loss_value = total(losses, 'variance_value', roundMoney)
  const total_gain_value = total(gains, 'variance_value', roundMoney)
  return {
    total_lines: lines.length,
    counted_lines: counted.length,
    uncounted_lines: lines.length - counted.length,
    matching_lines: counted.filter(
      ({ variance_value, variance_quantity }) => variance_value === 0 && variance_quantity === 0,
    ).length,
    loss_lines: losses.length,
    gain_lines: gains.length,
    total_expected_qty: total(lines, 'expected_quantity'),
    total_counted_qty: total(counted, 'counted_quantity'),
    total_variance_qty: total(counted, 'variance_quantity'),
    total_variance_value: total(counted, 'variance_value', roundMoney),
    total_loss_value,
    total_gain_value,
    abs_variance_value: roundMoney(total_gain_value - total_loss_value),
  }
}
