import type { Tone } from '#core/ui/Badge.tsx'
import { roundTo } from '#lib/number.ts'
import { type PostingLine, postingLines, sumByAccount } from '../kit/postingLines.ts'

export type AdjustmentRole = 'shrinkage' | 'write_off' | 'gain' | 'revaluation'

interface Reason {
  label: string
  role: AdjustmentRole
  tone: Tone
}

/** In the order in which they are offered. */
export const adjustmentReasons: Record<string, Reason> = {
  shrinkage: { label: 'Shrinkage', role: 'shrinkage', tone: 'warning' },
  theft: { label: 'Theft', role: 'shrinkage', tone: 'destructive' },
  damage: { label: 'Damage', role: 'write_off', tone: 'destructive' },
  expired: { label: 'Expired', role: 'write_off', tone: 'warning' },
  write_off: { label: 'Write-off', role: 'write_off', tone: 'destructive' },
  found_stock: { label: 'Found stock', role: 'gain', tone: 'success' },
  cycle_count: { label: 'Cycle count', role: 'shrinkage', tone: 'primary' },
  revaluation: { label: 'Revaluation', role: 'revaluation', tone: 'primary' },
  other: { label: 'Other', role: 'shrinkage', tone: 'neutral' },
}

type Accounts = Partial<Record<`${AdjustmentRole}_account_id`, string | null>>

/** Which account takes the other side of a change; `app.adjustment_role` says the same in the database. */
export function resolveAdjustmentAccount(
  reason: string,
  quantityDelta: number,
  own: Accounts,
  defaultAccount: (role: AdjustmentRole) => string | null,
): { role: AdjustmentRole; account_id: string | null } {
  const role =
    quantityDelta > 0 && reason !== 'revaluation' && reason !== 'found_stock'
      ? 'gain'
      : (adjustmentReasons[reason]?.role ?? 'shrinkage')
  const account_id =
    own[`${role}_account_id`] ||
    defaultAccount(role) ||
    (role === 'write_off' ? defaultAccount('shrinkage') : null)
  return { role, account_id }
}

export interface AdjustmentImpact {
  item_id: string
  item_name: string
  reason: string
  quantity_delta: number
  value_delta: number
  inventory_account_id: string | null
  counter_account_id: string | null
}

type AdjustmentPosting =
  | { ok: true; lines: PostingLine[]; total: number }
  | {
      ok: false
      reason: 'no_postable_lines' | 'missing_inventory_account' | 'missing_counter_account'
      item_id?: string
      item_name?: string
      role?: AdjustmentRole
    }

export function buildAdjustmentPosting({
  impacts,
}: {
  impacts: readonly AdjustmentImpact[]
}): AdjustmentPosting {
  const kept = impacts.filter(({ value_delta }) => value_delta !== 0)
  if (kept.length === 0) return { ok: false, reason: 'no_postable_lines' }
  const debits: [string, number][] = []
  const credits: [string, number][] = []
  for (const impact of kept) {
    const { item_id, item_name, inventory_account_id, counter_account_id, value_delta } = impact
    if (!inventory_account_id)
      return { ok: false, reason: 'missing_inventory_account', item_id, item_name }
    if (!counter_account_id) {
      const { quantity_delta, reason } = impact
      const role =
        quantity_delta > 0 && reason !== 'revaluation'
          ? 'gain'
          : (adjustmentReasons[reason]?.role ?? 'shrinkage')
      return { ok: false, reason: 'missing_counter_account', item_id, item_name, role }
    }
    const amount = roundTo(Math.abs(value_delta), 2)
    const isGain = value_delta > 0
    debits.push([isGain ? inventory_account_id : counter_account_id, amount])
    credits.push([isGain ? counter_account_id : inventory_account_id, amount])
  }
  const lines = [
    ...postingLines('debit', sumByAccount(debits), 'Inventory adjustment'),
    ...postingLines('credit', sumByAccount(credits), 'Inventory adjustment'),
  ]
  return {
    ok: true,
    lines,
    total: roundTo(
      lines.reduce((sum, { debit }) => sum + debit, 0),
      2,
    ),
  }
}

export function adjustmentPostingMessage(
  failed: Extract<AdjustmentPosting, { ok: false }>,
): string {
  switch (failed.reason) {
    case 'no_postable_lines':
      return 'Nothing to post: no value-changing lines on this adjustment.'
    case 'missing_inventory_account':
      return `Item "${failed.item_name}" has no inventory account and no company default is set.`
    case 'missing_counter_account':
      return `Item "${failed.item_name}" needs a "${failed.role}" account — set it on the adjustment or in Default Accounts.`
  }
}
