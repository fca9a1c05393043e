import { expect, it } from 'vitest'
import {
  adjustmentPostingMessage,
  buildAdjustmentPosting,
  resolveAdjustmentAccount,
} from './adjustments/adjustmentRules.ts'
import { computeCountVariances, summariseCount, validateStockCount } from './counts/countRules.ts'
import { normalizeItem, validateItem } from './items/itemRules.ts'
import {
  buildOpeningBalancePosting,
  previewOpeningBalanceImpact,
  validateOpeningBalance,
} from './levels/openingRules.ts'
import { filterStockMovements } from './levels/stockMovements.ts'
import { validateShipment } from './packages/shipmentRules.ts'
import { planTransferIssue } from './transfers/transferRules.ts'

it('says what an item lacks, by its type', () => {
  const accounts = { income_account_id: 'i', inventory_account_id: 's', cogs_account_id: 'c' }
  for (const [values, fields] of [
    [{ name: 'Lamp' }, ['income_account_id', 'inventory_account_id', 'cogs_account_id']],
    [{ name: ' ', ...accounts }, ['name']],
    [{ name: 'Lamp', ...accounts, unit_price: 10, cost_price: 12 }, ['cost_price']],
    [{ name: 'Lamp', ...accounts, unit_price: 0, cost_price: 10 }, []],
    [{ name: 'Lamp', ...accounts, reorder_point: -1 }, ['reorder_point']],
    [{ name: 'Advice', item_type: 'service', income_account_id: 'i', reorder_point: -1 }, []],
    [{ name: 'Fuel', item_type: 'non_inventory', income_account_id: 'i' }, ['expense_account_id']],
  ] as const)
    expect(
      validateItem(values).map(({ field }) => field),
      JSON.stringify(values),
    ).toEqual(fields)
  expect(
    normalizeItem({ name: 'Lamp', track_inventory: false, reorder_point: 3, sku: ' ' }),
  ).toMatchObject({ track_inventory: false, reorder_point: null, sku: null })
})

it('finds the other side of an adjustment', () => {
  const defaults = (role: string) => (role === 'write_off' ? null : role)
  for (const [reason, quantity, role, account] of [
    ['shrinkage', -2, 'shrinkage', 'shrinkage'],
    ['damage', -2, 'write_off', 'shrinkage'],
    ['damage', 2, 'gain', 'gain'],
    ['found_stock', -2, 'gain', 'gain'],
    ['cycle_count', -3, 'shrinkage', 'shrinkage'],
    ['cycle_count', 3, 'gain', 'gain'],
    ['revaluation', 0, 'revaluation', 'revaluation'],
  ] as const)
    expect(resolveAdjustmentAccount(reason, quantity, {}, defaults), reason).toEqual({
      role,
      account_id: account,
    })
  const impact = {
    item_id: '1',
    item_name: 'Lamp',
    reason: 'damage',
    quantity_delta: -2,
    inventory_account_id: 's',
  }
  const posting = buildAdjustmentPosting({
    impacts: [
      { ...impact, value_delta: -10, counter_account_id: 'w' },
      { ...impact, value_delta: 4, counter_account_id: 'g' },
    ],
  })
  expect(
    posting.ok && posting.lines.map(({ account_id, debit, credit }) => [account_id, debit, credit]),
  ).toEqual([
    ['w', 10, 0],
    ['s', 4, 0],
    ['s', 0, 10],
    ['g', 0, 4],
  ])
  const failed = buildAdjustmentPosting({
    impacts: [{ ...impact, value_delta: -1, counter_account_id: null }],
  })
  expect(!failed.ok && adjustmentPostingMessage(failed)).toBe(
    'Item "Lamp" needs a "write_off" account — set it on the adjustment or in Default Accounts.',
  )
})

it('plans a transfer against what its source holds', () => {
  const items = new Map([['a', { name: 'Lamp', track_inventory: true, inventory_account_id: 's' }]])
  const balances = new Map([['a::w', { quantity: 2, avg_cost: 2.5 }]])
  const plan = (to: string, quantities: number[], allowNegativeStock = false) => {
    const lines = quantities.map((quantity, i) => ({ line_id: String(i), item_id: 'a', quantity }))
    const route = { from_warehouse_id: 'w', to_warehouse_id: to }
    const { validations, totalValue } = planTransferIssue(
      route,
      lines,
      items,
      balances,
      { inventory: null },
      { allowNegativeStock },
    )
    return [totalValue, ...validations.map(({ code }) => code)]
  }
  expect(plan('x', [2])).toEqual([5])
  expect(plan('w', [2])).toEqual([5, 'same_warehouse'])
  expect(plan('x', [3, 1])).toEqual([0, 'insufficient_stock', 'duplicate_line_item'])
  expect(plan('x', [3], true)).toEqual([7.5])
  expect(plan('x', [])).toEqual([0, 'no_lines'])
})

it('works out what a count found', () => {
  const line = (expected: number, cost: number, counted: number | null) => ({
    line_id: `${expected}${cost}${counted}`,
    item_id: `${expected}${cost}${counted}`,
    expected_quantity: expected,
    expected_unit_cost: cost,
    counted_quantity: counted,
  })
  const lines = [
    line(10, 2.5, 8),
    line(10, 0, 12),
    line(5, 1.333, 6),
    line(5, 1.333, 4),
    line(3, 9, 3),
  ]
  const variances = computeCountVariances(lines)
  expect(variances.map(({ variance_value }) => variance_value)).toEqual([-5, 0, 1.33, -1.33, 0])
  expect(summariseCount(variances)).toMatchObject({
    loss_lines: 2,
    gain_lines: 1,
    matching_lines: 1,
    total_variance_value: -5,
    abs_variance_value: 7.66,
  })
  const header = { warehouse_id: 'w', count_date: '2026-08-30' }
  const codes = (of: typeof lines) =>
    validateStockCount(header, of, { forPosting: true }).map(({ code }) => code)
  expect(codes(lines)).toEqual([])
  expect(codes([line(1, 1, null)])).toEqual(['uncounted_lines'])
  expect(codes([line(1, 1, 1)])).toEqual(['no_variance'])
})

it('checks and posts what was there before', () => {
  const line = { id: '1', item_id: 'a', warehouse_id: 'w', quantity: 10, unit_cost: 4 }
  const opening = {
    company_id: 'c',
    posting_date: '2026-08-01',
    reference: ' FY24 ',
    default_inventory_account_id: 's',
    opening_equity_account_id: 'e',
    itemInventoryAccounts: { b: 'r' },
    lines: [line, { ...line, id: '2', item_id: 'b' }],
  }
  const codes = (changes: object) =>
    validateOpeningBalance({ ...opening, ...changes }).map(({ code }) => code)
  expect(codes({})).toEqual([])
  expect(codes({ posting_date: '2026-02-30' })).toEqual(['bad_posting_date'])
  expect(codes({ opening_equity_account_id: 's' })).toEqual(['same_inventory_equity'])
  expect(codes({ lines: [line, { ...line, id: '2' }] })).toEqual(['duplicate_item_warehouse'])
  expect(codes({ lines: [{ ...line, unit_cost: 0 }] })).toEqual(['zero_cost_with_qty'])
  const posting = buildOpeningBalancePosting(opening)
  expect(posting).toMatchObject({
    description: 'Inventory opening balance — FY24',
    balanced: true,
    total: 80,
  })
  expect(
    posting.lines.map(({ account_id, debit, credit }) => [account_id, debit - credit]),
  ).toEqual([
    ['r', 40],
    ['s', 40],
    ['e', -80],
  ])
  const held = new Map([['a::w', { quantity_on_hand: 10, avg_cost: 2 }]])
  expect(previewOpeningBalanceImpact(opening, held)[0]).toMatchObject({
    new_quantity: 20,
    new_avg_cost: 3,
  })
})

it('finds movements up to the end of a day', () => {
  const at = (movement_date: string) => ({
    movement_date,
    item_id: 'a',
    warehouse_id: 'w',
    source_type: 'grn',
    description: null,
    reference: 'GRN-7',
  })
  const all = [at('2026-08-02T00:00:01+00:00'), at('2026-08-01T23:59:59+00:00')]
  expect(filterStockMovements(all, { to: '2026-08-01', search: ' grn-7 ' })).toEqual([all[1]])
  expect(filterStockMovements(all, { source_type: 'all' })).toHaveLength(2)
})

it('takes only web addresses for tracking', () => {
  const fields = (tracking_url: string) =>
    validateShipment('c', 'p', { carrier: 'Swift', tracking_url }).map(({ field }) => field)
  expect(fields(' HTTPS://track.example/1 ')).toEqual([])
  expect(fields('ftp://track.example/1')).toEqual(['tracking_url'])
  expect(fields('  ')).toEqual(['tracking_url'])
})
