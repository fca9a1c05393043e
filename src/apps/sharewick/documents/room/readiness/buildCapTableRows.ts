import { conversionTerms } from '#lib/equity/antiDilution.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import type { OptionGrant } from '../../../records/grants.ts'
import type { ShareClass } from '../../../records/shareClasses.ts'
import type { Shareholder } from '../../../records/shareholders.ts'
import type { Warrant } from '../../../records/warrants.ts'

export type CapTableMode = 'issued' | 'as_converted' | 'fully_diluted'

export interface CapTableRow {
  name: string
  type: string
  shareClass: string
  shares: number
  invested: number
  /** From 0 to 100. */
  percentage: number
}

interface CapTableRecords {
  shareClasses: readonly ShareClass[]
  shareholders: readonly Shareholder[]
  grants: readonly OptionGrant[]
  warrants: readonly Warrant[]
}

const liveGrants = ['accepted', 'vesting', 'fully_vested', 'exercised']
const liveWarrants = ['outstanding', 'partially_exercised']

/** Who holds what, in the short form that stands beside a company's papers. */
export function buildCapTableRows(
  { shareClasses, shareholders, grants, warrants }: CapTableRecords,
  mode: CapTableMode,
): { rows: CapTableRow[]; totalShares: number } {
  const classes = new Map(shareClasses.map((each) => [each.id, each]))
  const ratioOf = (shareClass: ShareClass | undefined) =>
    mode === 'as_converted' && shareClass?.class_type === 'preferred'
      ? conversionTerms(shareClass).conversionRatio
      : 1

  const rows = shareholders
    .filter(({ archived_at }) => !archived_at)
    .map((holder) => {
      const shareClass = classes.get(holder.share_class_id ?? '')
      return {
        name: holder.name,
        type: holder.type as string,
        shareClass: shareClass?.name ?? '—',
        shares: Math.round(toNumber(holder.shares) * ratioOf(shareClass)),
        invested: toNumber(holder.invested_amount),
      }
    })
  if (mode === 'fully_diluted') {
    for (const grant of grants) {
      const shares = toNumber(grant.shares_granted) - toNumber(grant.shares_exercised)
      if (!liveGrants.includes(grant.status) || shares <= 0) continue
      const name = grant.recipient_name
      rows.push({ name, type: 'option', shareClass: 'Option Pool', shares, invested: 0 })
    }
    for (const warrant of warrants) {
      const shares = toNumber(warrant.shares) - toNumber(warrant.shares_exercised)
      if (!liveWarrants.includes(warrant.status) || shares <= 0) continue
      const shareClass = classes.get(warrant.share_class_id ?? '')?.name ?? 'Warrant'
      rows.push({ name: warrant.holder_name, type: 'warrant', shareClass, shares, invested: 0 })
    }
  }
  const totalShares = sum(rows.map(({ shares }) => shares))
  return {
    totalShares,
    rows: rows
      .map((row) => ({
        ...row,
        percentage: percentOfWhole(row.shares, totalShares),
      }))
      .sort((a, b) => b.shares - a.shares),
  }
}
