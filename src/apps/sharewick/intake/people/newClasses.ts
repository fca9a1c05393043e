import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { issuePrice } from '#lib/equity/series.ts'
import { toNumber } from '#lib/number.ts'
import { textOf } from '#lib/tables/cells.ts'
import type { ShareClass } from '../../records/shareClasses.ts'
import { shareClassFinder } from '../sameHolding.ts'
import { isTotalLine } from '../tableLimits.ts'
import { classTypeOf } from '../transfer/providerExports.ts'
import { numberIn, type RosterPreviewRow } from './previewRows.ts'
import type { RosterSource } from './rosterSource.ts'

/** A class that rows can belong to, whether it is stored already or comes with them. */
export type RosterClass = Pick<ShareClass, 'id' | 'name' | 'class_type' | 'archived_at'> & {
  /** What its shares were issued for, as typed or proposed; only of a class that comes along. */
  price?: string
}

/** A column with more different texts holds something else. */
const mostClasses = 12

/** The classes that the files name and the company doesn't have. */
export function findNewClasses(
  sources: readonly Pick<RosterSource, 'rows' | 'mapping'>[],
  known: readonly RosterClass[],
): RosterClass[] {
  const isKnown = shareClassFinder(known)
  const names = new Set(
    sources.flatMap(({ rows, mapping }) =>
      rows.flatMap((row) => {
        const holder = textOf(row[mapping.name ?? ''] ?? '')
        const name = textOf(row[mapping.share_class ?? ''] ?? '')
        const isNew = holder && !isTotalLine(holder) && /\p{L}/u.test(name) && !isKnown(name)
        return isNew ? [name] : []
      }),
    ),
  )
  if (names.size > mostClasses) return []
  const found: RosterClass[] = []
  for (const name of names) {
    // Two spellings are one class.
    if (shareClassFinder(found)(name)) continue
    const id = crypto.randomUUID()
    found.push({ id, name, class_type: classTypeOf(name), archived_at: null })
  }
  return found
}

/** The price that the largest investor of a class paid; nothing where no row says so. */
export function proposedPrice(
  classId: string,
  rows: readonly Pick<RosterPreviewRow, 'share_class_id' | 'shares' | 'invested'>[],
): string {
  const paid = rows
    .filter((row) => row.share_class_id === classId)
    .map((row) => ({ shares: numberIn(row.shares), amount: numberIn(row.invested) }))
    .filter(({ shares, amount }) => shares > 0 && amount > 0)
    .sort((a, b) => b.amount - a.amount)[0]
  return paid ? String(issuePrice(paid.amount, paid.shares)) : ''
}

/** Preferred shares are paid back what was paid for them, so their class can't do without a price. */
export const lacksPrice = ({ class_type: type, price }: RosterClass): boolean =>
  type === 'preferred' && !(toNumber(price) > 0)

export async function addClasses(
  companyId: string,
  classes: readonly RosterClass[],
): Promise<void> {
  if (classes.length === 0) return
  const rows = classes.map(({ id, name, class_type, price }) => {
    const paid = class_type === 'preferred' && toNumber(price) > 0 ? toNumber(price) : null
    const prices = { price_per_share: paid, original_issue_price: paid }
    return { id, name, class_type, company_id: companyId, ...prices }
  })
  // Those of an import that failed halfway are there already.
  dataOf(await supabase.from('sharewick_share_classes').upsert(rows, { ignoreDuplicates: true }))
}
