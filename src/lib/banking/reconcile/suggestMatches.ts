import {
  type ComparedLine,
  type MatchOptions,
  type MatchSuggestion,
  scoreBankMatch,
} from './scoreBankMatch.ts'

interface LineSuggestion {
  bankLineId: string
  best?: MatchSuggestion
  runnerUp?: MatchSuggestion
}

interface AutoMatch {
  bankLineId: string
  candidateId: string
  score: number
}

/**
 * The two best candidates of every line. Candidates are looked up by direction and amount, so that 5,000 lines
 * beside 5,000 candidates take no time.
 */
export function suggestMatches(
  lines: readonly ComparedLine[],
  candidates: readonly ComparedLine[],
  options: MatchOptions = {},
): LineSuggestion[] {
  const tolerance = options.amountTolerance ?? 0.005
  // No two amounts in neighbouring steps are missed, since a step is as wide as the tolerance at least.
  const step = Math.max(0.01, tolerance)
  const stepOf = (line: ComparedLine) => Math.round(Number(line.amount) / step)
  const byAmount = Map.groupBy(candidates, (line) => `${line.txn_type} ${stepOf(line)}`)

  return lines.map((line) => {
    const near = [-1, 0, 1].flatMap(
      (away) => byAmount.get(`${line.txn_type} ${stepOf(line) + away}`) ?? [],
    )
    const [best, runnerUp] = near
      .map((candidate) => scoreBankMatch(line, candidate, options))
      .filter(({ kind }) => kind !== 'none')
      .sort((a, b) => b.score - a.score)
    return { bankLineId: line.id, best, runnerUp }
  })
}

/** The pairs that need nobody's eye: well scored, well ahead of the next candidate, each candidate once. */
export function pickAutoMatches(
  entries: readonly LineSuggestion[],
  threshold = 0.9,
  requiredLead = 0.2,
): AutoMatch[] {
  const taken = new Set<string>()
  const pairs: AutoMatch[] = []
  const scored = entries.flatMap(({ bankLineId, best, runnerUp }) =>
    best && best.score >= threshold ? [{ bankLineId, best, runnerUp }] : [],
  )
  for (const { bankLineId, best, runnerUp } of scored.sort((a, b) => b.best.score - a.best.score)) {
    if (taken.has(best.candidateId)) continue
    if (runnerUp && best.score - runnerUp.score < requiredLead) continue
    taken.add(best.candidateId)
    pairs.push({ bankLineId, candidateId: best.candidateId, score: best.score })
  }
  return pairs
}
