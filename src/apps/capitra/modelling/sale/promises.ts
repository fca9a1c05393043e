/*
 * Collects what preferred shares promise their holders in a sale. Share classes are turned into
 * waterfall classes first; each holding is then matched with its class, and its promise joins the
 * list of the person.
 */
import type { Capital } from '#lib/equity/capital.ts'
import { preferencePerShare, toWaterfallClass } from '#lib/equity/waterfall/waterfall.ts'
import { toNumber } from '#lib/number.ts'

/** What a class of shares is promised in a sale, for one of its holders. */
export interface SalePromise {
  className: string
  /** Times the money. */
  multiple: number
  amount: number
  participation: string
  isParticipating: boolean
}

/** By the people's ids. */
export function promisesIn({
  table,
  shareholders,
  shareClasses,
}: Capital): Map<string, SalePromise[]> {
  const classes = new Map(shareClasses.map((row) => [row.id, toWaterfallClass(row)]))
  const promises = new Map<string, SalePromise[]>()
  for (const { id, shares, share_class_id, archived_at } of shareholders) {
    const held = classes.get(share_class_id ?? '')
    // Leaves out holdings of an unknown class, archived ones, classes that aren't preferred and
    // empty holdings. The negated comparison turns down NaN too.
    if (!held || archived_at || held.classType !== 'preferred' || !(toNumber(shares) > 0)) continue
    // Brings the holdings of one person under one id; a holding that the table doesn't know keeps
    // its own.
    const person = table.rowIdOf(id) ?? id
    const { participationCap: cap, isParticipating } = held
    promises.set(person, [
      ...(promises.get(person) ?? []),
      {
        className: held.name,
        multiple: held.liquidationPreference,
        amount: preferencePerShare(held) * toNumber(shares),
        participation: !isParticipating ? 'None' : cap ? `Capped ${cap}x` : 'Uncapped',
        isParticipating,
      },
    ])
  }
  return promises
}
