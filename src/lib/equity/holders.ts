import { normalizeEmail } from '#lib/email.ts'
import { toNumber } from '#lib/number.ts'
import { nameKey } from '#lib/text.ts'
import type { Shareholder } from './records.ts'

/** The types of holders: their name, the group they are listed in and the role they imply. */
const holderTypes: Record<string, { label: string; group: string; role?: string }> = {
  founder: { label: 'Founder', group: 'founders', role: 'founder' },
  angel: { label: 'Angel', group: 'investors', role: 'investor' },
  vc: { label: 'VC', group: 'investors', role: 'investor' },
  investor: { label: 'Investor', group: 'investors', role: 'investor' },
  fund: { label: 'Fund', group: 'investors', role: 'investor' },
  employee: { label: 'Employee', group: 'employees', role: 'employee' },
  advisor: { label: 'Advisor', group: 'advisors', role: 'advisor' },
  entity: { label: 'Entity', group: 'entities' },
}

export const holderType = (type: string) => holderTypes[type.toLowerCase()]

export type HolderSegment =
  'shareholders' | 'investors' | 'founders' | 'employees' | 'advisors' | 'board' | 'entities'

/** The segments that a holder belongs to; the profile is the one kept in the holder's notes. */
export function holderSegments(
  holder: Pick<Shareholder, 'type' | 'shares'>,
  profile?: { kind: string; roles?: readonly string[] },
): Set<HolderSegment> {
  const type = holderType(holder.type)
  const roles = new Set([type?.role, ...(profile?.roles ?? [])])
  const has = (...names: string[]) => names.some((name) => roles.has(name))
  const belongs: Record<HolderSegment, boolean> = {
    shareholders: toNumber(holder.shares) > 0,
    investors: has('investor'),
    founders: has('founder'),
    employees: has('employee'),
    advisors: has('advisor', 'consultant'),
    board: has('board_director', 'board_observer'),
    entities: type?.group === 'entities' || profile?.kind === 'entity',
  }
  return new Set((Object.keys(belongs) as HolderSegment[]).filter((segment) => belongs[segment]))
}

export interface Person {
  name: string
  email?: string | null
}

/**
 * Finds the rows of one person. Holdings, SAFEs, grants and warrants name people in their own
 * columns: the same name is the same person, unless both have an address and these differ.
 */
export class PeopleIndex<Row extends Person> {
  readonly #rows = new Map<string, Row[]>()

  constructor(rows: Iterable<Row> = []) {
    for (const row of rows) this.add(row)
  }

  add(row: Row): void {
    const key = nameKey(row.name)
    const same = this.#rows.get(key)
    if (same) same.push(row)
    else this.#rows.set(key, [row])
  }

  find(person: Person): Row[] {
    return this.#rows.get(nameKey(person.name))?.filter((row) => mayBeSame(row, person)) ?? []
  }

  first(person: Person): Row | undefined {
    return this.#rows.get(nameKey(person.name))?.find((row) => mayBeSame(row, person))
  }
}

const mayBeSame = (a: Person, b: Person): boolean => {
  const [one, other] = [normalizeEmail(a.email), normalizeEmail(b.email)]
  return !one || !other || one === other
}

/**
 * People have a row for each class that they hold. One that a sale has emptied, or that was taken back,
 * stays on record for the ledger's sake, and says nothing while they hold another.
 */
export function withoutEmptied<
  Row extends Pick<Shareholder, 'name' | 'email' | 'shares' | 'archived_at'>,
>(rows: readonly Row[]): Row[] {
  const holding = new PeopleIndex(
    rows.filter((row) => !row.archived_at && toNumber(row.shares) > 0),
  )
  return rows.filter((row) => row.archived_at || toNumber(row.shares) > 0 || !holding.first(row))
}
