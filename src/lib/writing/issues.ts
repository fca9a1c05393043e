export const checkTypes = ['grammar', 'spelling', 'punctuation', 'style'] as const
export type CheckType = (typeof checkTypes)[number]

/** A mistake as whoever checks a text names it, without saying where it stands. */
export interface Finding {
  type: CheckType
  /** The wrong passage, exactly as the text has it. */
  original: string
  /** What stands right before it, to tell it from the same words elsewhere. */
  before?: string
  correction: string
  /** Why, in one sentence. */
  reason: string
  /** Other words that would do, too. */
  others?: string[]
}

export interface CheckIssue extends Omit<Finding, 'before'> {
  id: string
  startIndex: number
  /** The first place after it. */
  endIndex: number
}

/** These are written without spaces, or join particles to their words. */
const unspaced =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\p{Script=Thai}]/u

const isLetter = (text: string | undefined) =>
  text !== undefined && /[\p{L}\p{N}]/u.test(text) && !unspaced.test(text)

/** As people type it: models rarely copy the signs and spaces that a word processor puts in. */
const typed = (text: string) =>
  text
    .replace(/[\u00a0\u202f]/g, ' ')
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')

/** Every place where the words stand by themselves, not within a longer word. */
function placesOf(text: string, original: string): number[] {
  const places: number[] = []
  const begins = isLetter(original[0])
  const ends = isLetter(original.at(-1))
  for (let at = text.indexOf(original); at >= 0; at = text.indexOf(original, at + 1)) {
    const isWithin =
      (begins && isLetter(text[at - 1])) || (ends && isLetter(text[at + original.length]))
    if (!isWithin) places.push(at)
  }
  return places
}

/**
 * Finds where the mistakes stand. What the text doesn't hold, what would change nothing and what overlaps
 * an earlier finding is left out.
 */
export function placeFindings(text: string, findings: readonly Finding[]): CheckIssue[] {
  const issues: CheckIssue[] = []
  let reached = 0
  for (const { before, ...finding } of findings) {
    const { original, correction } = finding
    if (!original.trim() || original === correction) continue
    const exact = placesOf(text, original)
    const places = exact.length > 0 ? exact : placesOf(typed(text), typed(original))
    const free = places.filter((at) =>
      issues.every((issue) => issue.endIndex <= at || issue.startIndex >= at + original.length),
    )
    const context = before && typed(before).trim()
    const startIndex =
      (context && free.find((at) => typed(text.slice(0, at)).trimEnd().endsWith(context))) ||
      (free.find((at) => at >= reached) ?? free[0])
    if (startIndex === undefined) continue
    const endIndex = startIndex + original.length
    reached = endIndex
    issues.push({
      ...finding,
      original: text.slice(startIndex, endIndex),
      id: `${startIndex}-${finding.type}`,
      startIndex,
      endIndex,
    })
  }
  return issues.sort((a, b) => a.startIndex - b.startIndex)
}

interface Corrected {
  text: string
  issues: CheckIssue[]
}

/** Puts a correction into the text. The other findings move along; one that it touches is gone. */
export function applyFix(
  text: string,
  issues: readonly CheckIssue[],
  fixed: CheckIssue,
  correction = fixed.correction,
): Corrected {
  const { startIndex, endIndex, original } = fixed
  if (text.slice(startIndex, endIndex) !== original) {
    return { text, issues: issues.filter(({ id }) => id !== fixed.id) }
  }
  const shift = correction.length - original.length
  return {
    text: text.slice(0, startIndex) + correction + text.slice(endIndex),
    issues: issues.flatMap((issue) => {
      if (issue.endIndex <= startIndex) return [issue]
      if (issue.startIndex < endIndex) return []
      const moved = { startIndex: issue.startIndex + shift, endIndex: issue.endIndex + shift }
      return [{ ...issue, ...moved }]
    }),
  }
}

/** From the end on, so that no place moves before its turn. */
export const applyAllFixes = (text: string, issues: readonly CheckIssue[]): string =>
  [...issues]
    .sort((a, b) => b.startIndex - a.startIndex)
    .reduce((corrected, issue) => applyFix(corrected, [], issue).text, text)
