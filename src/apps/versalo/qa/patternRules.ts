/*
 * Runs regular expressions kept as data over segments and returns findings. Both runners first
 * compile the enabled rules once, then try each on every segment. A rule either reports what it
 * finds, reports that it finds nothing, or compares the source's matches with the translation. The
 * compiled expressions are shared between segments, so the position a global or sticky one
 * remembers has to be reset before each search.
 */
import type { Severity } from './qaRules.ts'

interface PatternSegment {
  id: string
  segment_number: number
  source_text: string
  target_text: string
}

interface PatternRule {
  id: string
  name: string
  pattern: string
  flags: string
  type: 'must_match' | 'must_not_match'
  severity: Severity
  message: string
  enabled: boolean
}

export interface ScopedRule extends PatternRule {
  scope: 'source' | 'target' | 'both'
}

export interface CustomRule extends PatternRule {
  category: string
  /** None for every language. */
  languages: readonly string[]
  compareSource: boolean
  /**
   * A replacement as String.replace takes it, so $1 works. An empty one deletes the match;
   * undefined suggests nothing.
   */
  autoFix?: string
}

interface Finding {
  ruleId: string
  ruleName: string
  segmentId: string
  segmentNumber: number
  severity: Severity
  message: string
  matchedText?: string
}

export interface ScopedFinding extends Finding {
  field: 'source' | 'target'
}

export interface CustomFinding extends Finding {
  category: string
  position?: number
  suggestedFix?: string
}

/**
 * An expression that doesn't compile gives undefined, and prepared then drops the rule, so one bad
 * rule can't stop the others.
 */
function compiled({ pattern, flags }: PatternRule): RegExp | undefined {
  try {
    return new RegExp(pattern, flags)
  } catch {
    return undefined
  }
}

/** A search from the beginning, whatever the expression did before. */
function search(pattern: RegExp, text: string) {
  pattern.lastIndex = 0
  return pattern.exec(text)
}

/**
 * Without the g flag only the first match counts, so a comparison with the source then checks one
 * text at most.
 */
const allMatches = (pattern: RegExp, text: string): string[] =>
  pattern.global
    ? [...text.matchAll(pattern)].map(([found]) => found)
    : [search(pattern, text)?.[0] ?? ''].filter(Boolean)

const base = ({ id, name, severity, message }: PatternRule, segment: PatternSegment): Finding => ({
  ruleId: id,
  ruleName: name,
  segmentId: segment.id,
  segmentNumber: segment.segment_number,
  severity,
  message,
})

const prepared = <Rule extends PatternRule>(rules: readonly Rule[]) =>
  rules.flatMap((rule) => {
    const pattern = rule.enabled && compiled(rule)
    return pattern ? [{ rule, pattern }] : []
  })

/** What the source has and the translation lacks. */
const lost = (pattern: RegExp, { source_text, target_text }: PatternSegment) =>
  allMatches(pattern, source_text).filter((found) => !target_text.includes(found))

export function runScopedRegexRules(
  segments: readonly PatternSegment[],
  rules: readonly ScopedRule[],
): ScopedFinding[] {
  const all = prepared(rules)
  return segments.flatMap((segment) =>
    all.flatMap(({ rule, pattern }): ScopedFinding[] => {
      const found = base(rule, segment)
      // Here “both” means that whatever matches in the source must stand in the translation too.
      // The test is plain containment, so a "1" counts as present in "12". An empty translation
      // lacks every match, as this comes before the check for blank text.
      if (rule.scope === 'both' && rule.type === 'must_match') {
        return lost(pattern, segment).map((matchedText) => ({
          ...found,
          message: `${rule.message}: "${matchedText}"`,
          matchedText,
          field: 'target',
        }))
      }
      const fields = rule.scope === 'both' ? (['source', 'target'] as const) : [rule.scope]
      return fields.flatMap((field): ScopedFinding[] => {
        const text = segment[`${field}_text`]
        // A blank side is skipped, or must_match would report each segment not yet translated.
        if (!text.trim()) return []
        const match = search(pattern, text)
        if (rule.type === 'must_match') return match ? [] : [{ ...found, field }]
        return match ? [{ ...found, matchedText: match[0], field }] : []
      })
    }),
  )
}

export function runCustomQaRules(
  segments: readonly PatternSegment[],
  rules: readonly CustomRule[],
  language?: string,
): CustomFinding[] {
  // Without a language every rule runs, even one limited to certain languages.
  const all = prepared(rules).filter(
    ({ rule }) => !language || rule.languages.length === 0 || rule.languages.includes(language),
  )
  return segments
    .filter(({ target_text }) => target_text.trim())
    .flatMap((segment) =>
      all.flatMap(({ rule, pattern }): CustomFinding[] => {
        const found = { ...base(rule, segment), category: rule.category }
        if (rule.compareSource) {
          if (rule.type !== 'must_match') return []
          return lost(pattern, segment).map((matchedText) => ({
            ...found,
            message: `${rule.message}: "${matchedText}"`,
            matchedText,
          }))
        }
        const match = search(pattern, segment.target_text)
        if (rule.type === 'must_match') return match ? [] : [found]
        if (!match) return []
        // The search left a sticky expression behind its match, and replace would go on from
        // there. With g all matches are replaced, though position tells only the first.
        pattern.lastIndex = 0
        return [
          {
            ...found,
            matchedText: match[0],
            position: match.index,
            ...(rule.autoFix !== undefined && {
              suggestedFix: segment.target_text.replace(pattern, rule.autoFix),
            }),
          },
        ]
      }),
    )
}
