import { MATCH_CONFIDENCE, stakeholderMatcher } from '../compare/matchStakeholder.ts'
import { normalizeEntityName, stripLegalSuffix } from '../compare/names.ts'

/** A party whose name is new. */
export interface FreshParty {
  id: string
  name: string
  company?: string | null
  email?: string | null
  role: string
}

/** Who takes part in matters under one spelling: in which role, and whether one of them is still open. */
export interface KnownParty extends Omit<FreshParty, 'id'> {
  isOpen: boolean
  ids: readonly string[]
}

export interface FoundConflict {
  party_id: string
  other_id: string
  severity: 'conflict' | 'potential'
  reason: string
}

/** What somebody is in a matter, as the reason of a conflict says it. */
const parts: Record<string, string> = {
  client: 'our client',
  opposing: 'on the other side',
  witness: 'a witness',
  related: 'related to the case',
}

/** Our clients against everybody else: two clients, or two opponents, are no conflict by themselves. */
const areOpposed = (a: string, b: string) =>
  a !== b && (a === 'client' || b === 'client') && a in parts && b in parts

const letters: Record<string, string> = { ä: 'ae', ö: 'oe', ü: 'ue', ø: 'oe', å: 'aa' }

/** A name as it is typed where a keyboard lacks its letters: "Bäcker & Söhne AG" is "baecker and soehne". */
const writtenOut = (name: string) =>
  stripLegalSuffix(
    normalizeEntityName(
      name
        .normalize('NFC')
        .replace(/[äöüøå]/gi, (letter) => letters[letter.toLowerCase()]!)
        .replace(/ (und|et|y|och|og|en) /gi, ' & '),
    ),
  )

const namesOf = ({ name, company, email }: Omit<FreshParty, 'id' | 'role'>) => [
  { name, email },
  ...(company?.trim() ? [{ name: company, email: null }] : []),
]

/**
 * Who of the new parties was in a conflicting part before, also under another spelling of the name or the company.
 * What is certain and still open is a conflict; the rest somebody has to judge.
 */
export function findConflicts(
  fresh: readonly FreshParty[],
  known: readonly KnownParty[],
): FoundConflict[] {
  const candidates = known.flatMap((party) => namesOf(party).map((names) => ({ ...names, party })))
  const find = stakeholderMatcher(candidates)
  const sameLetters = Map.groupBy(candidates, ({ name }) => writtenOut(name))
  const found = new Map<string, FoundConflict>()
  /** Of two that are both new, the later one is in conflict with the earlier. */
  const places = new Map(fresh.map(({ id }, n) => [id, n]))
  for (const party of fresh) {
    const options = { topN: 50, minConfidence: MATCH_CONFIDENCE.SUGGEST }
    const matches = namesOf(party)
      .flatMap((names) => [
        ...find(names, options).alternatives,
        ...(sameLetters.get(writtenOut(names.name)) ?? []).map((candidate) => ({
          candidate,
          confidence:
            names.email && candidate.email && names.email !== candidate.email
              ? MATCH_CONFIDENCE.SUGGEST
              : MATCH_CONFIDENCE.SAME,
          reasons: ['Name matches in other letters'],
        })),
      ])
      .sort((a, b) => b.confidence - a.confidence)
    for (const { candidate, confidence, reasons } of matches) {
      const other = candidate.party
      if (!areOpposed(party.role, other.role)) continue
      const isCertain = confidence >= MATCH_CONFIDENCE.SAME
      const isSide = [party.role, other.role].includes('opposing')
      const severity = isCertain && isSide && other.isOpen ? 'conflict' : 'potential'
      const was = other.isOpen ? 'is' : 'was'
      const spelling = candidate.name === party.name ? '' : ` (as “${candidate.name}”)`
      const reason = `${party.name} is ${parts[party.role]} here, and ${was} ${parts[other.role]} in another matter${spelling}. ${reasons.join('. ')}.`
      for (const id of other.ids) {
        const key = [party.id, id].sort().join()
        // The first is the surest.
        const isLater = (places.get(id) ?? -1) >= places.get(party.id)!
        if (!isLater && !found.has(key))
          found.set(key, { party_id: party.id, other_id: id, severity, reason })
      }
    }
  }
  return [...found.values()]
}
