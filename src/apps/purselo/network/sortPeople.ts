import { warmths } from '../records/choices.ts'
import type { FundContact } from '../records/records.ts'

const ranks = new Map(Object.keys(warmths).map((warmth, rank) => [warmth, rank]))
const rankOf = ({ warmth }: FundContact) => ranks.get(warmth) ?? 3
const timeOf = ({ lastContacted }: FundContact) => (lastContacted ? Date.parse(lastContacted) : 0)

// Made once: with thousands of people, `localeCompare` would take a second.
const { compare } = new Intl.Collator()

const orders: Record<string, (a: FundContact, b: FundContact) => number> = {
  name: (a, b) => compare(a.name, b.name),
  relationship: (a, b) => b.relationshipScore - a.relationshipScore,
  warmth: (a, b) => rankOf(a) - rankOf(b),
  lastContacted: (a, b) => timeOf(b) - timeOf(a),
}

/** Another list in the order of the key: A to Z, the closest, warmest or latest first; or all of it the other way. */
export function sortPeople(
  people: readonly FundContact[],
  key: string,
  isForward: boolean,
): FundContact[] {
  const order = orders[key]
  const sorted = order ? people.toSorted(order) : [...people]
  return isForward ? sorted : sorted.reverse()
}
