import {
  MATCH_CONFIDENCE,
  type MatchParty,
  stakeholderMatcher,
} from '#lib/compare/matchStakeholder.ts'
import { normalizeEntityName } from '#lib/compare/names.ts'
import type { ShareClass } from '../records/shareClasses.ts'
import type { Shareholder } from '../records/shareholders.ts'

type KnownHolding = Pick<Shareholder, 'id' | 'name' | 'email' | 'share_class_id' | 'archived_at'>

/** A line of a file that names a holder. */
export interface NamedHolding extends MatchParty {
  /** Null where it names no class of the company; nothing at all where the file doesn't say. */
  classId?: string | null
}

export type Sameness<Holding> =
  | { is: 'new' }
  /** People decide; `holding` is the likeliest one. */
  | { is: 'unsure'; holding: Holding; reason: string }
  | { is: 'same'; holding: Holding }

/**
 * The one rule for when a line and a stored holding are the same: the same person (the e-mail address
 * first, then the name) with the same share class, since people hold several.
 */
export function holdingFinder<Holding extends KnownHolding>(holdings: readonly Holding[]) {
  const find = stakeholderMatcher(holdings.filter(({ archived_at: archived }) => !archived))
  return ({ classId, ...party }: NamedHolding): Sameness<Holding> => {
    const peopleFrom = (minConfidence: number) =>
      find(party, { topN: 50, minConfidence }).alternatives
    const sure = peopleFrom(MATCH_CONFIDENCE.SAME)
    const ofClass = (matches: typeof sure) =>
      matches.filter(
        ({ candidate }) => classId === undefined || candidate.share_class_id === classId,
      )

    const [same, another] = ofClass(sure)
    if (same && another) {
      return { is: 'unsure', holding: same.candidate, reason: 'Has several holdings' }
    }
    if (same) return { is: 'same', holding: same.candidate }
    const unassigned = sure.find(({ candidate }) => !candidate.share_class_id)
    if (unassigned) {
      return { is: 'unsure', holding: unassigned.candidate, reason: 'Is listed without a class' }
    }
    // The person is known, with other classes: this is one more holding.
    if (sure.length > 0) return { is: 'new' }
    const [likely] = ofClass(peopleFrom(MATCH_CONFIDENCE.SUGGEST))
    return likely
      ? { is: 'unsure', holding: likely.candidate, reason: likely.reasons.at(-1) ?? '' }
      : { is: 'new' }
  }
}

/** Finds whoever was archived: people who left, mostly. */
const archivedFinder = (holdings: readonly KnownHolding[]) =>
  holdingFinder(
    holdings
      .filter(({ archived_at: archived }) => archived)
      .map((holding) => ({ ...holding, archived_at: null })),
  )

/**
 * The same for a list that may be older than the last changes. It names people who left since, and classes
 * by their former names: added as new, their shares would count twice.
 */
export function recordedHoldingFinder<Holding extends KnownHolding & { shares: unknown }>(
  holdings: readonly Holding[],
) {
  const find = holdingFinder(holdings)
  const findArchived = archivedFinder(holdings)
  const byId = new Map(holdings.map((holding) => [holding.id, holding]))
  const withShares = Map.groupBy(holdings, ({ shares }) => Number(shares))
  return (party: NamedHolding, shares: number): Sameness<Holding> => {
    const found = find(party)
    if (found.is !== 'new') return found
    const archived = findArchived(party)
    if (archived.is !== 'new') {
      return { is: 'unsure', holding: byId.get(archived.holding.id)!, reason: 'Was archived' }
    }
    const equal = shares > 0 && withShares.get(shares)
    const other = equal && holdingFinder(equal)({ name: party.name, email: party.email })
    return other && other.is !== 'new'
      ? { is: 'unsure', holding: other.holding, reason: 'Has as many of another class' }
      : found
  }
}

/** "Common Stock" and "common" are one class. */
const classKey = (name: string) =>
  normalizeEntityName(name)
    .split(' ')
    .filter((word) => !['stock', 'stocks', 'share', 'shares', 'class', 'the'].includes(word))
    .join(' ') || normalizeEntityName(name)

/** Finds the class that a text names. One that is still in use comes before an archived one. */
export function shareClassFinder(
  classes: readonly Pick<ShareClass, 'id' | 'name' | 'archived_at'>[],
) {
  const ids = new Map<string, string>()
  for (const { id, name, archived_at: archived } of classes) {
    if (!archived || !ids.has(classKey(name))) ids.set(classKey(name), id)
  }
  return (name: string | null | undefined) => (name?.trim() ? ids.get(classKey(name)) : undefined)
}
